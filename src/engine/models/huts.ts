/*
 * Furnishes animal pens with a hut and, for ducks, a pond. Loading the module hooks a callback
 * onto animalHouseExtra, which looks up the building type and ignores types without an entry. The
 * chosen builder adds meshes to the group and also writes the hut's depth, its solid rectangle and
 * any pond onto the pen, so shapes and these records must be kept in step.
 */
import { CircleGeometry, type Group } from 'three';
import { add, addGroup } from '../core/meshes';
import { ball, gBox, gCyl, gIco, sharedGeometry } from '../core/shapes';
import { roundedBox } from './animal-parts';
import { mats, sharedMaterials, smooth } from './palette';
import { animalHouseExtra, type PenModel } from './pens';

const hutMaterials = sharedMaterials({
  dark: [0x3a2a1c],
  stone: [0xa49d90, { roughness: 0.95 }],
  rim: [0x8d867a, { roughness: 0.95 }],
  water: [0x5fb3d9, { roughness: 0.2, flatShading: false }],
  lilyPad: [0x4f9a4a],
});

/** Adds a small animal house at (x, z), with its door toward +z. `height` is that of the walls, without the roof. */
export function hutch(
  group: Group,
  [x, z]: readonly [x: number, z: number],
  [width, height, depth]: readonly [w: number, h: number, d: number],
  wallColour: number,
  roofColour: number,
): void {
  const hut = addGroup(group, [x, 0, z]);
  const { plank } = mats();
  // The walls start 0.08 above the ground; the corner feet reach up to 0.14 and so overlap them
  // without a gap.
  add(hut, roundedBox(width, height, depth, 0.05), smooth(wallColour), 0, height / 2 + 0.08, 0);
  for (const cornerX of [-width / 2 + 0.1, width / 2 - 0.1]) {
    for (const cornerZ of [-depth / 2 + 0.1, depth / 2 - 0.1])
      add(hut, gBox(0.1, 0.16, 0.1), plank, cornerX, 0.06, cornerZ);
  }
  const tiles = smooth(roofColour, { flatShading: true });
  // The two slabs slope down to the front and the back and cross slightly at the middle. For a
  // height of 0.9 and a depth of 0.8 their upper edges meet near y = 1.23, where the ridge beam,
  // spanning 1.16 to 1.24, covers the seam.
  for (const side of [1, -1]) {
    const slab = add(
      hut,
      gBox(width + 0.2, 0.07, 0.62 * depth + 0.06),
      tiles,
      0,
      height + 0.2,
      0.27 * depth * side,
    );
    slab.rotation.x = 0.5 * side;
  }
  add(hut, gBox(width + 0.24, 0.08, 0.12), tiles, 0, height + 0.14 + 0.2 * depth, 0);
  const front = depth / 2;
  add(hut, gBox(0.42, 0.46, 0.03), plank, 0, 0.31, front + 0.005, false);
  // The dark opening ends 0.007 in front of the larger plank behind it, which leaves the plank
  // visible as a frame and keeps the faces from flickering.
  add(hut, gBox(0.34, 0.38, 0.03), hutMaterials().dark, 0, 0.29, front + 0.012, false);
  const ramp = add(hut, gBox(0.34, 0.04, 0.36), plank, 0, 0.07, front + 0.15);
  ramp.rotation.x = 0.32;
}

/** Adds the ducks' pond. */
function addPond(group: Group, x: number, z: number, pondRadius: number) {
  const { stone, rim, water, lilyPad: lilyPadMaterial } = hutMaterials();
  const pond = addGroup(group, [x, 0, z]);
  const discGeometry = (radius: number) =>
    sharedGeometry(`pool${radius}`, () => new CircleGeometry(radius, 36));
  // The water lies 0.02 above the rim disc and hides all of it but a ring 0.16 wide.
  for (const [radius, mat, y] of [
    [pondRadius + 0.16, rim, 0.03],
    [pondRadius, water, 0.05],
  ] as const) {
    const surface = add(pond, discGeometry(radius), mat, 0, y, 0, false);
    surface.rotation.x = -Math.PI / 2;
    surface.receiveShadow = true;
  }
  for (let i = 0; i < 14; i++) {
    const angle = (i / 14) * Math.PI * 2;
    // The remainder runs through 0, 1, 2, so the rocks repeat the sizes 0.15, 0.2 and 0.25.
    const size = 0.15 + 0.05 * ((i * 7) % 3);
    const rock = add(
      pond,
      gIco(size, 0),
      i % 2 ? stone : rim,
      Math.cos(angle) * (pondRadius + 0.1),
      0.05,
      0,
    );
    rock.position.z = Math.sin(angle) * (pondRadius + 0.1);
    rock.scale.y = 0.7;
    rock.rotation.y = i;
  }
  for (const [padX, padZ, size] of [
    [-0.7, -0.55, 0.2],
    [-0.42, -0.78, 0.14],
  ] as const) {
    add(pond, gCyl(size, size, 0.025, 14), lilyPadMaterial, padX, 0.065, padZ, false);
  }
  // The blossom shares x and z with the first lily pad and must move with it.
  add(pond, ball(0.06, 8, 6), mats().pink, -0.7, 0.1, -0.55, false);
}

/** For each building that has a hut, the function that adds the hut to its pen. */
const HUT_BUILDERS: Record<
  string,
  (group: Group, width: number, depth: number, pen: PenModel) => void
> = {
  codornario: (group, width, depth, pen) => {
    const x = width / 2 - 1;
    const z = -depth / 2 + 0.75;
    hutch(group, [x, z], [1.4, 0.9, 0.8], 0xc98a52, 0x8f3122);
    pen.hutDepth = 0.95;
    // The rectangle is centred on the hut and a little larger than its walls: 0.75 against 0.7 in
    // x, 0.5 against 0.4 in z. The ramp's end lies outside it.
    pen.solid = [{ x0: x - 0.75, x1: x + 0.75, z0: z - 0.5, z1: z + 0.5 }];
  },
  lago_patos: (group, width, depth, pen) => {
    const x = width / 2 - 1.1;
    const z = -depth / 2 + 0.75;
    hutch(group, [x, z], [1.5, 1, 0.9], 0xe8e0cc, 0x3d8fb8);
    // The pond keeps its place whatever the pen's size, while the hut follows the back corner.
    // These three numbers must match the addPond call below.
    pen.pond = { x: -1.2, z: 0.35, radius: 1.45 };
    addPond(group, -1.2, 0.35, 1.45);
    pen.hutDepth = 0.9;
    pen.solid = [{ x0: x - 0.8, x1: x + 0.8, z0: z - 0.55, z1: z + 0.55 }];
  },
};

animalHouseExtra.after((_, buildingType, group, width, depth, pen) => {
  // The own-key test keeps a type named like an inherited member, such as toString, from being
  // called as a builder.
  if (Object.hasOwn(HUT_BUILDERS, buildingType))
    HUT_BUILDERS[buildingType]?.(group, width, depth, pen);
});
