import { MeshBasicMaterial } from 'three';
import { gCone, gIco } from '../../engine/core/shapes';
import { ilhaMesh, ilhaTint, type ScenePiece } from '../scenery/pieces';
import { bush, ilhaPine, ilhaRock, ilhaTree } from '../scenery/plants';
import type { Site } from '../scenery/site';

/** Adds a tree. Its size is random between the two given; `pines` is the probability that it is a pine. */
function addTree(
  { P, r, between }: Site,
  x: number,
  z: number,
  size: readonly [number, number],
  pines: number,
  isDetailed = false,
) {
  const s = between(...size);
  if (r() < pines) ilhaPine(P, x, z, s, r);
  else ilhaTree(P, x, z, s, r, isDetailed);
}

/** Plants the woods around the cove. */
export function plantWoods(site: Site): void {
  const { P, r, between, solid } = site;
  // Trees behind the door, with a gap for the trail. The camera is among them, so only their shadows are drawn.
  const behind: ScenePiece[] = [];
  const back = { ...site, P: behind };
  for (const [z, aisle] of [
    [9.4, 4.6],
    [13.4, 5.1],
  ] as const) {
    for (let x = -22; x <= 22; x += 2.3) {
      const at = x + between(-0.6, 0.6);
      if (Math.abs(at) > aisle) addTree(back, at, z + between(0, 2.5), [1.05, 1.65], 0.3);
    }
  }
  const shade = ilhaMesh(behind);
  shade.name = '';
  shade.material = new MeshBasicMaterial({ colorWrite: false, depthWrite: false });
  shade.castShadow = true;
  site.add(shade);
  for (const side of [-1, 1]) {
    for (let z = -6; z <= 10; z += 2.4) {
      addTree(site, side * between(14.5, 20.5), z, [1, 1.6], 0.35, true);
    }
    for (let z = -12; z >= -52; z -= 2.8) {
      addTree(site, side * between(19, 25), z, [1.1, 1.8], 0.4);
    }
    for (let z = -14; z >= -50; z -= 3.2) {
      ilhaRock(P, side * between(15.8, 17.3), z, between(1.4, 2.8), r, r() < 0.6);
    }
    for (const [x, z, s] of [
      [12.8, -9.4, 1.6],
      [14.2, -11.2, 2.1],
      [12.4, -5.8, 1.1],
      [between(5.5, 7.5), -47, between(2.4, 3.4)],
      [9, -49, 2.8],
    ] as const) {
      ilhaRock(P, side * x, z, s, r, true);
    }
    solid(12.6 * side, -9, 1.6);
    solid(12.2 * side, -5.8, 1.1);
  }
  // the far shore, with a gap where the bay meets the sea
  for (let x = -40; x <= 40; x += 2.6) {
    if (x < -5 || x > 7) addTree(site, x, between(-61, -55), [1.2, 1.9], 0.4);
  }
  for (const [x, z, s] of [
    [-9.5, 2, 0.7],
    [9.8, 4.4, 0.6],
    [-6.6, 6.2, 0.5],
    [8.4, -3.4, 0.55],
  ] as const) {
    ilhaRock(P, x, z, s, r, true);
    solid(x, z, s + 0.2);
  }
  plantUndergrowth(site);
  plantClumps(site);
}

const FLOWER_COLOURS = [0xff9bd4, 0xffffff, 0xffe27a, 0x9bc8ff];

/** Positions of ferns with flowers: around the rocks and the log, and where the grass meets the sand. */
const CLUMP_POSITIONS = [
  [-9.2, 3.2],
  [-10.2, -2.2],
  [-6.2, 5.2],
  [9.4, 3.2],
  [8.2, -2.6],
  [5.2, -3.4],
  [-4.4, -3.6],
  [-3.6, 2.2],
  [3.9, 1.5],
  [10.4, 0.4],
] as const;

function plantClumps({ put, r, between }: Site) {
  CLUMP_POSITIONS.forEach(([x, z], i) => {
    for (let k = 0; k < 9; k++) {
      const angle = 0.7 * k;
      const length = between(0.5, 0.8);
      const at = [x + 0.28 * Math.sin(angle), 0.24, z + 0.28 * Math.cos(angle)] as const;
      put(gCone(0.1, 1, 4), ilhaTint(0x4f9a3f, r), ...at, 1, length, 0.3, 0.95, angle);
    }
    for (let k = 0; k < 8; k++) {
      const fx = x + between(-0.9, 0.9);
      const fz = z + between(-0.7, 0.7);
      const height = between(0.25, 0.5);
      put(gCone(0.03, 1, 3), 0x4f9a3f, fx, height / 2, fz, 1, height, 1);
      put(gIco(0.1, 0), FLOWER_COLOURS[i % 4] as number, fx, height, fz, 1, 0.7, 1, 0, k);
    }
  });
}

function plantUndergrowth({ P, put, r, between }: Site) {
  for (let k = 0; k < 70; k++) {
    const x = between(-11, 11);
    const z = between(-4, 7);
    if (Math.abs(x) < 1.8 && z > 3) continue;
    const height = between(0.25, 0.45);
    const blade = gCone(0.06, 1, 4);
    for (const [dx, angle] of [
      [0, 0.1],
      [0.1, 0.35],
      [-0.09, -0.3],
    ] as const) {
      put(blade, ilhaTint(0x3f8a3a, r), x + dx, height / 2, z, 1, height, 1, 0, 0, -angle);
    }
    if (r() < 0.4) put(gIco(0.08, 0), FLOWER_COLOURS[k % 4] as number, x, height + 0.04, z);
  }
  for (let k = 0; k < 9; k++) {
    const x = (k % 2 ? 1 : -1) * between(3.2, 4.8);
    const z = between(7, 9);
    bush(P, x, z, between(0.45, 0.75), r);
  }
}
