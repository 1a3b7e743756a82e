import {
  BufferAttribute,
  BufferGeometry,
  Color,
  type Group,
  InstancedMesh,
  MeshBasicMaterial,
  Object3D,
  Points,
  PointsMaterial,
} from 'three';
import { set } from '../../engine/core/set';
import { patchShader } from '../../engine/core/shaders';
import { discGeo } from '../../engine/core/shapes';
import { glowSettings } from '../../engine/models/lamp';

// Fake light for hundreds of glowing things, with only two draw calls.

/** A source of light, in the place's coordinates. */
export interface Glow {
  x: number;
  y: number;
  z: number;
  color: number;
  /** diameter of its halo, in metres */
  size: number;
  /** radius of its light on the ground, in metres; none if absent */
  pool?: number;
}

const tone = new Color();
const disc = new Object3D();

/** Draws halos and pools of light. The returned functions move and dim a source by its index in `list`. */
export function makeGlows(group: Group, list: readonly Glow[]) {
  const part = (size: number) => new BufferAttribute(new Float32Array(size * list.length), size);
  const at = part(3);
  const tint = part(3);
  const widths = part(1);
  const shape = new BufferGeometry();
  set(shape.attributes, { position: at, color: tint, wide: widths });
  const paint = new PointsMaterial({ ...glowSettings(), size: 1, vertexColors: true });
  paint.onBeforeCompile = (shader) => {
    const vertices = patchShader(
      shader.vertexShader,
      'gl_PointSize = size;',
      'gl_PointSize = size * wide;',
    );
    shader.vertexShader = `attribute float wide;\n${vertices}`;
  };
  const halos = new Points(shape, paint);

  const thrown = list.flatMap(({ pool }, i) => (pool ? [i] : []));
  const pools = new InstancedMesh(discGeo(), new MeshBasicMaterial(glowSettings()), thrown.length);
  const poolOf = new Map(thrown.map((i, n) => [i, n]));

  const move = (i: number, x: number, y: number, z: number) => void at.setXYZ(i, x, y, z);
  /** Sets the brightness: 0 is dark, 1 the original colour. */
  const shine = (i: number, k: number) => {
    const glow = list[i];
    if (!glow) return;
    tone.setHex(glow.color).multiplyScalar(k);
    tint.setXYZ(i, tone.r, tone.g, tone.b);
    const n = poolOf.get(i);
    if (n !== undefined) pools.setColorAt(n, tone.multiplyScalar(0.6));
  };
  list.forEach(({ x, y, z, size, pool }, i) => {
    move(i, x, y, z);
    widths.setX(i, size);
    const n = poolOf.get(i);
    if (pool && n !== undefined) {
      disc.position.set(x, 0.05 + 0.002 * (n % 9), z);
      disc.scale.setScalar(pool);
      disc.updateMatrix();
      pools.setMatrixAt(n, disc.matrix);
    }
    shine(i, 1);
  });
  for (const stroke of [pools, halos]) {
    stroke.frustumCulled = false;
    stroke.raycast = () => {};
    group.add(stroke);
  }
  return {
    move,
    shine,
    /** Uploads the changes to the GPU. */
    show: () => {
      at.needsUpdate = true;
      tint.needsUpdate = true;
      if (pools.instanceColor) pools.instanceColor.needsUpdate = true;
    },
  };
}
