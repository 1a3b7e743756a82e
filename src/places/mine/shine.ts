import {
  BufferAttribute,
  BufferGeometry,
  Color,
  type Group,
  InstancedMesh,
  Mesh,
  MeshBasicMaterial,
  Object3D,
  Points,
  PointsMaterial,
  Vector3,
} from 'three';
import { lit } from '../../engine/core/colours';
import { lerp } from '../../engine/core/maths';
import { discGeo } from '../../engine/core/shapes';
import { paintedLight } from '../../engine/models/lamp';
import { player } from '../../farm/player';
import { AREA, AREAS } from '../inner/areas';
import { innerWorld, ROOM_LIGHTS } from '../inner/world';
import { isGlass } from './timber';
import { ORE, ores } from './veins';

// Painted light, as true lamps would cost drawing time on every stone: pools on the floor, halos around
// what shines, and the glitter of ore.

/** Something that shines, in metres of its level. */
export interface Shine {
  at: Vector3;
  color: number;
  /** radius of its pool, in metres */
  size: number;
}

/** Each level has an air of its own: the colour that its lanterns throw, and that of the farmer's light. */
const AIR: Partial<Record<number, readonly [lanterns: number, own: number]>> = {
  [AREA.nivel1]: [0xff9a48, 0xffb060],
  [AREA.nivel2]: [0xf07a50, 0x93b0c4],
  [AREA.nivel3]: [0xffb41e, 0xffc22e],
  [AREA.nivel4]: [0xff7a9a, 0xb084ff],
};
const airOf = (a: number) => AIR[a] ?? ([0xff9a48, AREAS[a]?.lightC ?? 0xffffff] as const);

/** The lanterns of a level, before its pieces become one. */
export function lanternsOf(group: Group, a: number): Shine[] {
  const [color] = airOf(a);
  group.updateMatrixWorld(true);
  const found: Shine[] = [];
  group.traverse((part) => {
    if (!(part instanceof Mesh && isGlass(part.material))) return;
    found.push({ color, size: 4.4, at: part.getWorldPosition(new Vector3()) });
  });
  return found;
}

function dots(count: number, size: number) {
  const shape = new BufferGeometry();
  for (const name of ['position', 'color']) {
    shape.setAttribute(name, new BufferAttribute(new Float32Array(3 * count), 3));
  }
  const points = new Points(
    shape,
    new PointsMaterial({ ...paintedLight(), size, vertexColors: true }),
  );
  points.frustumCulled = false;
  points.raycast = () => {};
  return { points, at: shape.getAttribute('position'), tint: shape.getAttribute('color') };
}

const tone = new Color();

/** Lets things shine; what comes back keeps them flickering. */
export function shineOn(group: Group, list: readonly Shine[]): (time: number) => void {
  const pools = new InstancedMesh(discGeo(), new MeshBasicMaterial(paintedLight()), list.length);
  pools.frustumCulled = false;
  pools.raycast = () => {};
  const halos = dots(list.length, 3.4);
  const disc = new Object3D();
  list.forEach(({ at, color, size }, i) => {
    disc.position.set(at.x, 0.03 + 0.001 * (i % 8), at.z);
    disc.scale.setScalar(size);
    disc.updateMatrix();
    pools.setMatrixAt(i, disc.matrix);
    pools.setColorAt(i, tone.setHex(color));
    halos.at.setXYZ(i, at.x, at.y, at.z);
    halos.tint.setXYZ(i, tone.r, tone.g, tone.b);
  });
  group.add(pools, halos.points);
  return (time) => {
    const flicker = 1 + 0.04 * Math.sin(2.7 * time) + 0.03 * Math.sin(7.9 * time);
    pools.material.opacity = 0.42 * flicker;
    (halos.points.material as PointsMaterial).opacity = 0.4 * flicker;
  };
}

/** Share of a room's light that is left over the farmer's head, and how many metres away it is whole. */
const OVERHEAD = 0.35;
const ASIDE = 6;

/**
 * The farmer's own light lies on the floor around him, and the rooms' lights spare his hat, which
 * would be one white spot under them.
 */
export function ownLight(group: Group, a: number): () => void {
  const [, color] = airOf(a);
  const pool = new Mesh(
    discGeo(),
    new MeshBasicMaterial({ ...paintedLight(), color, opacity: 0.2 }),
  );
  pool.scale.setScalar(6.5);
  pool.raycast = () => {};
  group.add(pool);
  return () => {
    const { x, z } = player.pos;
    pool.position.set(x - group.position.x, 0.045, z - group.position.z);
    innerWorld().rooms.forEach((lamp, i) => {
      const d = Math.hypot(lamp.position.x - x, lamp.position.z - z);
      lamp.intensity = lit(ROOM_LIGHTS[i] ?? 0) * lerp(OVERHEAD, 1, Math.min(1, d / ASIDE));
    });
  };
}

/** Sparks on each vein, and how often each of them flashes, in flashes of some seconds. */
const SPARKS = 3;
const OFTEN = 0.9;

/** The ore of a level glitters, a spark here and one there; what comes back moves it on. */
export function glitter(group: Group, a: number): (time: number) => void {
  const veins = ores.filter((o) => o.a === a && o.kind !== 'pedra');
  const { points, at, tint } = dots(SPARKS * veins.length, 0.55);
  veins.forEach(({ x, z }, i) => {
    for (let k = 0; k < SPARKS; k++) {
      const turn = 2.1 * k + 1.3 * i;
      const high = 0.5 + 0.22 * k;
      const out = 0.72 - 0.16 * k;
      const { x: ox, z: oz } = group.position;
      at.setXYZ(SPARKS * i + k, x - ox + out * Math.sin(turn), high, z - oz + out * Math.cos(turn));
    }
  });
  group.add(points);
  return (time) => {
    veins.forEach(({ kind, stage }, i) => {
      tone.setHex(ORE[kind]?.vein ?? 0).offsetHSL(0, 0, 0.15);
      for (let k = 0; k < SPARKS; k++) {
        const flash = Math.sin(OFTEN * time + 2.4 * i + 5.1 * k);
        const share = stage === 'ore' && flash > 0 ? flash ** 24 : 0;
        tint.setXYZ(SPARKS * i + k, tone.r * share, tone.g * share, tone.b * share);
      }
    });
    tint.needsUpdate = true;
  };
}
