import { Box3, type Group, type Object3D, Vector3 } from 'three';
import { addGroup, type Vec3 } from '../core/meshes';
import { gBox, gCyl, latheGeometry } from '../core/shapes';
import { cropMesh } from '../models/crops';
import { smooth } from '../models/palette';
import { CROPS, cropKeys } from '../world/crop-kinds';
import { leafMark } from './goods';
import type { IconRecipe } from './recipe';
import {
  addPart,
  cordGeometry,
  evenAngles,
  horizontalTorus,
  leafGeometry,
  lowPolySphere,
  plainIcon,
  unitSphere,
} from './shaping';

declare module '../world/crop-kinds' {
  interface CropDef {
    /**
     * how the crop's icons are made: `build` returns the model of the harvest, which is seen from the direction `view`.
     * `bagColor` is the colour of the seed bag; without it, the bag has the crop's `color`.
     */
    icon?: { build: () => Group; view?: Vec3; bagColor?: number };
  }
}

const buildCarrot = () =>
  plainIcon((group) => {
    const carrot = addGroup(group, [0, 0, 0], [0, 0, -0.5]);
    const orange = smooth(0xf08a24);
    const stripe = smooth(0xd9701a);
    addPart(
      carrot,
      latheGeometry([
        [0, 0],
        [0.05, 0.06],
        [0.15, 0.45],
        [0.22, 0.8],
        [0.225, 0.88],
        [0.17, 0.97],
        [0, 1],
      ]),
      orange,
    );
    for (const [y, radius] of [
      [0.8, 0.221],
      [0.62, 0.189],
      [0.44, 0.149],
      [0.27, 0.105],
    ] as const) {
      addPart(carrot, horizontalTorus(0.07), stripe, [0, y, 0], radius, [0.12, 0, 0.1]);
    }
    const green = smooth(0x4f9a36);
    const bright = smooth(0x6bb344);
    for (let i = 0; i < 7; i++) {
      const length = i % 2 ? 0.46 : 0.64;
      const lean = (i - 3) * 0.36;
      const position = [-lean * 0.06, 0.95, (i % 2) * 0.05] as const;
      addPart(
        carrot,
        leafGeometry(),
        i % 2 ? bright : green,
        position,
        [length * 0.62, length, length],
        [0.1, 0, -lean],
      );
    }
  });

const buildCorn = () =>
  plainIcon((group) => {
    const cob = addGroup(group, [0, 0, 0], [0, 0, -0.45]);
    const yellow = smooth(0xf2c632, { roughness: 0.55 });
    const dark = smooth(0xe0a91e, { roughness: 0.55 });
    addPart(cob, gCyl(0.13, 0.19, 0.86, 14), dark, [0, 0.5, 0]);
    for (let row = 0; row < 7; row++) {
      const ring = 0.185 - 0.008 * row;
      evenAngles(9, row % 2 ? 0.35 : 0).forEach((angle, kernel) => {
        const position = [
          Math.cos(angle) * ring,
          0.2 + 0.11 * row,
          Math.sin(angle) * ring,
        ] as const;
        addPart(
          cob,
          lowPolySphere(),
          (row + kernel) % 5 ? yellow : dark,
          position,
          [0.062, 0.063, 0.07],
          [0, -angle, 0],
        );
      });
    }
    addPart(cob, unitSphere(), yellow, [0, 0.94, 0], [0.125, 0.13, 0.125]);
    const silk = smooth(0x9a6a3a);
    for (const angle of evenAngles(6)) {
      const x = Math.cos(angle);
      const z = Math.sin(angle);
      addPart(cob, gCyl(0.024, 0.016, 0.2, 5), silk, [x * 0.05, 1.1, z * 0.05], 1, [
        z * 0.5,
        0,
        -x * 0.5,
      ]);
    }
    const husk = smooth(0x7fb84a);
    const shade = smooth(0x5f9a36);
    for (const [turn, green] of [
      [0.15, husk],
      [2.5, shade],
      [-1.35, husk],
    ] as const) {
      const side = addGroup(cob, [0, 0.02, 0], [0, turn, 0]);
      addPart(side, leafGeometry(), green, [0.06, 0, 0], [0.8, 0.82, 0.9], [0, Math.PI / 2, -0.42]);
    }
    addPart(cob, gCyl(0.06, 0.075, 0.16, 8), shade, [0, -0.04, 0]);
  });

const buildPumpkin = () =>
  plainIcon((group) => {
    const light = smooth(0xea7a26);
    const dark = smooth(0xd9651a);
    addPart(group, unitSphere(), dark, [0, 0.36, 0], [0.42, 0.33, 0.42]);
    evenAngles(7, 0.3).forEach((angle, i) => {
      const position = [Math.cos(angle) * 0.27, 0.37, Math.sin(angle) * 0.27] as const;
      addPart(
        group,
        unitSphere(),
        i % 2 ? dark : light,
        position,
        [0.26, 0.36, 0.215],
        [0, -angle, 0],
      );
    });
    const stem = smooth(0x6b8a3a);
    addPart(group, gCyl(0.05, 0.09, 0.26, 7), stem, [0.03, 0.79, 0], 1, [0, 0, -0.3]);
    const curl = [
      [0.03, 0.7, 0.05],
      [0.2, 0.82, 0.14],
      [0.33, 0.74, 0.2],
      [0.38, 0.84, 0.16],
      [0.31, 0.87, 0.14],
    ] as const;
    addPart(group, cordGeometry(curl, 0.018), stem);
    addPart(
      group,
      leafGeometry(),
      smooth(0x4f9a36),
      [-0.02, 0.72, 0.04],
      [0.62, 0.46, 0.4],
      [1.25, -0.5, 0.5],
    );
  });

function addStrawberry(
  parent: Object3D,
  x: number,
  y: number,
  z: number,
  lean: number,
  size: number,
) {
  const group = addGroup(parent, [x, y, z], [0.1, 0, lean], size);
  addPart(
    group,
    latheGeometry([
      [0, 0],
      [0.1, 0.05],
      [0.25, 0.32],
      [0.31, 0.52],
      [0.27, 0.68],
      [0.12, 0.76],
      [0, 0.77],
    ]),
    smooth(0xe5394a, { roughness: 0.5 }),
  );
  const seed = smooth(0xffe27a);
  for (const [dx, dy, dz] of [
    [-0.13, 0.56, 0.26],
    [0.13, 0.56, 0.26],
    [0, 0.42, 0.275],
    [-0.11, 0.28, 0.19],
    [0.1, 0.26, 0.185],
  ] as const) {
    addPart(group, lowPolySphere(), seed, [dx, dy, dz], [0.03, 0.042, 0.025]);
  }
  const green = smooth(0x4f9a36);
  for (const angle of evenAngles(5, 0.3)) {
    const leaf = addGroup(group, [0, 0.75, 0], [0, -angle, 0]);
    addPart(leaf, leafGeometry(), green, [0.02, 0, 0], [0.42, 0.34, 0.4], [0, Math.PI / 2, -1.75]);
  }
  addPart(group, gCyl(0.025, 0.035, 0.16, 6), green, [0, 0.83, 0]);
}

const buildStrawberries = () =>
  plainIcon((group) => {
    addStrawberry(group, -0.2, 0.06, 0, 0.16, 1);
    addStrawberry(group, 0.26, 0, 0.2, -0.28, 0.85);
  });

const buildTomato = () =>
  plainIcon((group) => {
    const red = smooth(0xe8432f, { roughness: 0.45 });
    addPart(group, unitSphere(), red, [0, 0.4, 0], [0.47, 0.4, 0.45]);
    const green = smooth(0x4f9a36);
    for (const angle of evenAngles(5, 0.35)) {
      const leaf = addGroup(group, [0, 0.78, 0], [0, -angle, 0]);
      addPart(leaf, leafGeometry(), green, [0, 0, 0], [0.36, 0.36, 0.5], [0, Math.PI / 2, -1.72]);
    }
    addPart(group, gCyl(0.03, 0.045, 0.17, 7), green, [0, 0.86, 0], 1, [0, 0, -0.2]);
  });

const buildSunflower = () =>
  plainIcon((group) => {
    const green = smooth(0x5f9a36);
    addPart(group, gCyl(0.035, 0.045, 0.75, 8), green, [0, 0.35, -0.03]);
    addPart(group, leafGeometry(), green, [0.02, 0.16, 0], [0.55, 0.42, 0.6], [0.3, 0, -1.05]);
    addPart(group, leafGeometry(), green, [-0.02, 0.1, 0], [0.5, 0.36, 0.6], [0.3, 0, 1.1]);
    const head = addGroup(group, [0, 0.88, 0.04], [-0.25, 0, 0]);
    const petal = smooth(0xf7c623);
    const under = smooth(0xf0ac1c);
    evenAngles(12).forEach((angle, i) => {
      const position = [Math.cos(angle) * 0.17, Math.sin(angle) * 0.17, i % 2 ? -0.03 : 0] as const;
      addPart(
        head,
        leafGeometry(),
        i % 2 ? under : petal,
        position,
        [0.42, 0.32, 0.4],
        [0, 0, angle - Math.PI / 2],
      );
    });
    addPart(head, unitSphere(), smooth(0x6b3d1e), [0, 0, 0.03], [0.22, 0.22, 0.09]);
    const seed = smooth(0x8a5428);
    for (const angle of evenAngles(7)) {
      addPart(
        head,
        lowPolySphere(),
        seed,
        [Math.cos(angle) * 0.12, Math.sin(angle) * 0.12, 0.105],
        0.024,
      );
    }
  });

const buildCassava = () =>
  plainIcon((group) => {
    const bark = smooth(0x98623a, { roughness: 1 });
    const ring = smooth(0x6b4426);
    const flesh = smooth(0xfff3d8);
    const root = latheGeometry([
      [0, -0.62],
      [0.035, -0.59],
      [0.11, -0.34],
      [0.165, 0],
      [0.17, 0.3],
      [0.15, 0.5],
      [0.15, 0.52],
    ]);
    for (const [x, z, lean, size] of [
      [-0.02, -0.2, -0.95, 1],
      [-0.1, 0.02, 0.85, 1.05],
      [0.13, 0.24, 0.5, 1],
    ] as const) {
      const piece = addGroup(group, [x, 0.6, z], [0.2, 0, lean], size);
      addPart(piece, root, bark);
      addPart(piece, gCyl(0.15, 0.15, 0.02, 18), bark, [0, 0.515, 0]);
      addPart(piece, gCyl(0.125, 0.125, 0.02, 18), flesh, [0, 0.53, 0]);
      addPart(piece, gCyl(0.03, 0.03, 0.02, 8), smooth(0xd9b98a), [0, 0.54, 0]);
      for (const [y, radius] of [
        [0.3, 0.171],
        [0.02, 0.166],
        [-0.24, 0.13],
      ] as const) {
        addPart(piece, horizontalTorus(0.07), ring, [0, y, 0], radius, [0.08, 0, 0.05]);
      }
    }
  });

const buildCoffeeBeans = () =>
  plainIcon((group) => {
    const bean = smooth(0x7a4524, { roughness: 0.5 });
    const groove = smooth(0x3a2010);
    for (const [x, z, turn] of [
      [-0.27, -0.12, 0.5],
      [0.27, -0.16, -0.6],
      [0.02, 0.3, 1.25],
    ] as const) {
      const piece = addGroup(group, [x, 0.18, z], [0, turn, 0]);
      addPart(piece, unitSphere(), bean, [0, 0, 0], [0.23, 0.18, 0.33]);
      addPart(piece, unitSphere(), groove, [0, 0.035, 0], [0.05, 0.162, 0.29], [0, 0.14, 0]);
    }
  });

/** An envelope of seeds. In front of it is the crop that `buildCrop` returns. */
const seedBag = (color: number, buildCrop?: () => Object3D) =>
  plainIcon((group) => {
    const paper = smooth(0xfff4dc);
    const tint = smooth(color);
    addPart(group, gBox(1.05, 1.35, 0.08), paper, [0, 0.675, 0]);
    addPart(group, gBox(1.07, 0.3, 0.1), tint, [0, 1.2, 0]);
    addPart(group, gBox(1.07, 0.1, 0.1), tint, [0, 0.05, 0]);
    if (buildCrop) {
      addSeeds(group, [paper, paper, paper], 0.045);
      const crop = buildCrop();
      const box = new Box3().setFromObject(crop);
      const size = box.getSize(new Vector3());
      const middle = box.getCenter(new Vector3());
      const scale = Math.min(0.98 / size.x, 1.02 / size.y);
      const cropGroup = addGroup(group, [0, 0.55, 0.3], [0, 0, 0], scale);
      crop.position.sub(middle);
      cropGroup.add(crop);
    }
  });

function addSeeds(group: Group, colors: ReturnType<typeof smooth>[], size: number) {
  colors.forEach((mat, i) => {
    const position = [(i - 1) * 0.3, 1.2, 0.06] as const;
    addPart(
      group,
      lowPolySphere(),
      mat,
      position,
      [size * 0.75, size * 1.25, size * 0.6],
      [0, 0, (i - 1) * -0.5],
    );
  });
}

/** Builds the bag of mixed seeds. It shows a twig with leaves instead of a crop. */
const buildMixedSeedBag = () => {
  const group = seedBag(0x55b532);
  addSeeds(group, [smooth(0xf08a24), smooth(0xe5394a), smooth(0x8e2a1e)], 0.095);
  leafMark(addGroup(group, [0, 0.56, 0.05], [0, 0, 0], 2.4), 0x55b532);
  return group;
};

const SEED_BAG_VIEW: Vec3 = [0.45, 0.35, 1];

CROPS.cenoura.icon = { build: buildCarrot, view: [0.2, 0.3, 1] };
CROPS.milho.icon = { build: buildCorn, view: [0.2, 0.3, 1] };
CROPS.abobora.icon = { build: buildPumpkin };
CROPS.morango.icon = { build: buildStrawberries, view: [0.2, 0.5, 1] };
CROPS.tomate.icon = { build: buildTomato, view: [0.2, 0.35, 1] };
CROPS.girassol.icon = { build: buildSunflower, view: [0.1, 0.2, 1] };
CROPS.mandioca.icon = { build: buildCassava, view: [0.2, 0.6, 1] };
CROPS.cafe.icon = { build: buildCoffeeBeans, view: [0.2, 0.9, 1], bagColor: 0x8e2a1e };

/** Icons of all crops, their seeds, and the mixed seeds. */
export const cropIcons = (): IconRecipe[] => [
  ...cropKeys().flatMap((crop): IconRecipe[] => {
    const { icon, color } = CROPS[crop];
    const {
      build,
      view,
      bagColor = Number(`0x${color.slice(1)}`),
    } = icon ?? { build: () => cropMesh(crop, 3) };
    return [
      [crop, build, view],
      [`sem_${crop}`, () => seedBag(bagColor, build), SEED_BAG_VIEW],
    ];
  }),
  ['sementes', buildMixedSeedBag],
];
