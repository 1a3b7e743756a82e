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
import { setFields } from '../../engine/core/set';
import { patchShader } from '../../engine/core/shaders';
import { discGeo } from '../../engine/core/shapes';
import { glowMaterialSettings } from '../../engine/models/lamp';

// Imitates the light of hundreds of glowing things with halos, and with bright discs on the ground. This takes only two
// draw calls, while real light sources would be too slow.

/** A source of light, in the place's coordinates. */
export interface Glow {
  x: number;
  y: number;
  z: number;
  colour: number;
  /** diameter of its halo, in metres */
  haloSize: number;
  /** radius of the light on the ground, in metres; no such light if absent */
  lightPoolRadius?: number;
}

const scratchColour = new Color();
const scratchDisc = new Object3D();

/**
 * Draws the halos of these light sources, and their light on the ground. Returns functions that change a light source,
 * given its index in `glows`; `moveHalo` moves only its halo.
 */
export function makeGlows(group: Group, glows: readonly Glow[]) {
  const createAttribute = (size: number) =>
    new BufferAttribute(new Float32Array(size * glows.length), size);
  const positions = createAttribute(3);
  const colours = createAttribute(3);
  const haloSizes = createAttribute(1);
  const geometry = new BufferGeometry();
  setFields(geometry.attributes, { position: positions, color: colours, wide: haloSizes });
  const material = new PointsMaterial({ ...glowMaterialSettings(), size: 1, vertexColors: true });
  material.onBeforeCompile = (shader) => {
    const vertices = patchShader(
      shader.vertexShader,
      'gl_PointSize = size;',
      'gl_PointSize = size * wide;',
    );
    shader.vertexShader = `attribute float wide;\n${vertices}`;
  };
  const halos = new Points(geometry, material);

  /** indexes in `glows` of those that light the ground; each has an instance in `lightPools` */
  const glowsWithLightPool = glows.flatMap(({ lightPoolRadius }, i) =>
    lightPoolRadius ? [i] : [],
  );
  const lightPools = new InstancedMesh(
    discGeo(),
    new MeshBasicMaterial(glowMaterialSettings()),
    glowsWithLightPool.length,
  );
  const lightPoolIndexByGlow = new Map(
    glowsWithLightPool.map((i, lightPoolIndex) => [i, lightPoolIndex]),
  );

  const moveHalo = (i: number, x: number, y: number, z: number) =>
    void positions.setXYZ(i, x, y, z);
  /** Sets the brightness: 0 is dark, 1 the original colour. */
  const setBrightness = (i: number, brightness: number) => {
    const glow = glows[i];
    if (!glow) return;
    scratchColour.setHex(glow.colour).multiplyScalar(brightness);
    colours.setXYZ(i, scratchColour.r, scratchColour.g, scratchColour.b);
    const lightPoolIndex = lightPoolIndexByGlow.get(i);
    if (lightPoolIndex !== undefined)
      lightPools.setColorAt(lightPoolIndex, scratchColour.multiplyScalar(0.6));
  };
  glows.forEach(({ x, y, z, haloSize, lightPoolRadius }, i) => {
    moveHalo(i, x, y, z);
    haloSizes.setX(i, haloSize);
    const lightPoolIndex = lightPoolIndexByGlow.get(i);
    if (lightPoolRadius && lightPoolIndex !== undefined) {
      scratchDisc.position.set(x, 0.05 + 0.002 * (lightPoolIndex % 9), z);
      scratchDisc.scale.setScalar(lightPoolRadius);
      scratchDisc.updateMatrix();
      lightPools.setMatrixAt(lightPoolIndex, scratchDisc.matrix);
    }
    setBrightness(i, 1);
  });
  for (const layer of [lightPools, halos]) {
    layer.frustumCulled = false;
    layer.raycast = () => {}; // the mouse pointer ignores it
    group.add(layer);
  }
  return {
    moveHalo,
    setBrightness,
    /** Uploads what `moveHalo` and `setBrightness` have changed to the GPU. Call it once after all changes. */
    uploadChanges: () => {
      positions.needsUpdate = true;
      colours.needsUpdate = true;
      if (lightPools.instanceColor) lightPools.instanceColor.needsUpdate = true;
    },
  };
}
