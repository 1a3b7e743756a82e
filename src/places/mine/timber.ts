import { DodecahedronGeometry, type Group, type MeshStandardMaterial, type Object3D } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import type { Pos } from '../../engine/core/points';
import { gBox, gCyl, sharedGeometry } from '../../engine/core/shapes';
import { sharedMaterials, smooth } from '../../engine/models/palette';

// Models of what miners built: tunnel supports, door frames, lanterns, carts.

/** Materials of these models by name. */
export const timber = sharedMaterials({
  wood: [0x6e4a2c],
  plank: [0x8f6339],
  darkWood: [0x3c2a1a],
  cream: [0xf1e3c0],
  rope: [0xc2a26a, { roughness: 1 }],
  hole: [0x030201, { roughness: 1 }],
  metal: [0x5a5550, { metalness: 0.4, roughness: 0.5 }],
  rimMetal: [0x7a746c, { metalness: 0.5, roughness: 0.4 }],
});

/** Materials of the lanterns' glass. There are three, so that not all lanterns flicker in step. */
const lanternGlassMaterials = once(() =>
  [0, 1, 2].map(() => {
    const glass = smooth(0xffe2a0, { emissive: 0xffb24a, emissiveIntensity: 1.3 });
    glass.userData = { live: true }; // models keep this material when they are merged, so that it can flicker
    return glass;
  }),
);
/** Number of lanterns created so far. Each takes the next of the three materials. */
const createdCounts = { lanterns: 0 };
export const isLanternGlass = (material: unknown) =>
  lanternGlassMaterials().some((glass) => glass === material);

export function flickerLanterns(time: number): void {
  lanternGlassMaterials().forEach((glass, i) => {
    glass.emissiveIntensity = 1.2 + 0.12 * Math.sin(9 * time + 2.1 * i);
  });
}

/** Adds a lantern. The middle of its glass is at (x, y, z). */
export function mineLantern(parent: Object3D, x: number, y: number, z: number): void {
  const { darkWood } = timber();
  const glass = lanternGlassMaterials()[createdCounts.lanterns++ % 3] as MeshStandardMaterial;
  const lamp = addGroup(parent, [x, y, z]);
  add(lamp, gCyl(0.015, 0.015, 0.3, 5), darkWood, 0, 0.28, 0, false);
  add(lamp, gCyl(0.05, 0.13, 0.09, 10), darkWood, 0, 0.15, 0, false);
  add(lamp, gCyl(0.09, 0.1, 0.22, 10), glass, 0, 0, 0, false);
  add(lamp, gCyl(0.12, 0.12, 0.05, 10), darkWood, 0, -0.13, 0, false);
}

/** Builds two posts and a beam across a tunnel, with a lantern in the middle. Returns the positions of the posts. */
export function addTunnelSupport(
  group: Group,
  x: number,
  z: number,
  width: number,
  angle: number,
): Pos[] {
  const { wood } = timber();
  const support = addGroup(group, [x, 0, z], [0, angle, 0]);
  for (const side of [-1, 1]) {
    add(support, gBox(0.26, 2.7, 0.26), wood, (side * width) / 2, 1.35, 0);
    const brace = add(
      support,
      gBox(0.16, 0.9, 0.16),
      wood,
      side * (width / 2 - 0.32),
      2.36,
      0,
      false,
    );
    brace.rotation.z = 0.8 * side;
  }
  add(support, gBox(width + 0.5, 0.3, 0.32), wood, 0, 2.75, 0);
  mineLantern(support, 0, 2.2, 0);
  return [-1, 1].map((side) => ({
    x: x + ((side * width) / 2) * Math.cos(angle),
    z: z - ((side * width) / 2) * Math.sin(angle),
  }));
}

/** Builds a door frame at x = 0. Returns the positions of its posts. */
export function addDoorFrame(group: Group, z: number): Pos[] {
  const { wood } = timber();
  const posts = [-1.55, 1.55].map((x) => ({ x, z }));
  for (const { x } of posts) add(group, gBox(0.28, 2.5, 0.28), wood, x, 1.25, z);
  add(group, gBox(3.6, 0.3, 0.34), wood, 0, 2.5, z);
  return posts;
}

const lumpGeometry = () => sharedGeometry('ore-lump', () => new DodecahedronGeometry(0.24));

/** Builds a cart filled with lumps of these colours. */
export function mineCart(
  group: Group,
  x: number,
  z: number,
  angle: number,
  colours: readonly number[],
): void {
  const { metal, rimMetal, darkWood } = timber();
  const cart = addGroup(group, [x, 0, z], [0, angle, 0]);
  add(cart, gBox(1.2, 0.6, 1.5), metal, 0, 0.62, 0);
  for (const side of [-1, 1]) {
    add(cart, gBox(0.1, 0.1, 1.64), rimMetal, 0.62 * side, 0.94, 0, false);
    add(cart, gBox(1.34, 0.1, 0.1), rimMetal, 0, 0.94, 0.77 * side, false);
    for (const axle of [-1, 1]) {
      const wheel = add(cart, gCyl(0.22, 0.22, 0.1, 14), darkWood, 0.5 * side, 0.22, 0.48 * axle);
      wheel.rotation.z = Math.PI / 2;
    }
  }
  const stoneMaterials = colours.map((colour) => {
    const isGold = colour > 0xd00000;
    const goldSettings = { roughness: 0.35, metalness: 0.4, emissive: 0x5a4000 };
    return smooth(colour, { flatShading: true, ...(isGold && goldSettings) });
  });
  for (let i = 0; i < 6; i++) {
    const stoneAngle = (i / 5) * Math.PI * 2;
    const [radius, y] = i === 5 ? [0, 1.22] : [0.36, 1.02];
    const stone = add(cart, lumpGeometry(), stoneMaterials[i % stoneMaterials.length] ?? metal);
    stone.position.set(Math.cos(stoneAngle) * radius, y, Math.sin(stoneAngle) * radius * 1.3);
    stone.rotation.set(i, 2 * i, 0);
  }
}
