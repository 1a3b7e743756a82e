import { BoxGeometry, ExtrudeGeometry, Group, Shape } from 'three';
import { add, addGroup } from '../core/meshes';
import { once } from '../core/once';
import {
  ball,
  gBox,
  gCone,
  gCyl,
  gIco,
  moveVertices,
  sharedGeometry,
  torusGeometry,
} from '../core/shapes';
import { blRig } from './merge';
import { mats, sharedMaterials, smooth } from './palette';

// Every tool hangs from the hand along -y; its blade or point faces -z.

/** Iron for the tools, and steel for their bright edges. */
const metalMaterials = sharedMaterials(
  {
    iron: [0xaeb9c2, { metalness: 0.12, roughness: 0.55 }],
    steel: [
      0xf4f8fb,
      { metalness: 0.08, roughness: 0.35, emissive: 0x33404c, emissiveIntensity: 0.5 },
    ],
  },
  smooth,
);

/** Returns a flat piece cut along an outline; the outline's x runs toward -z, its y along the handle. */
const toolFlat = (
  key: string,
  drawOutline: (outline: Shape) => void,
  depth: number,
  bevel: number,
) =>
  sharedGeometry(key, () => {
    const outline = new Shape();
    drawOutline(outline);
    return new ExtrudeGeometry(outline, {
      depth,
      bevelThickness: bevel,
      bevelSize: bevel,
      bevelSegments: 1,
      curveSegments: 7,
    })
      .translate(0, 0, -depth / 2)
      .rotateY(Math.PI / 2);
  });

/** Returns a box that tapers toward +z, where its width is multiplied by `factor`. */
const toolTaper = (key: string, width: number, height: number, depth: number, factor: number) =>
  sharedGeometry(key, () => {
    const box = moveVertices(new BoxGeometry(width, height, depth), (point) => {
      if (point.z > 0) point.x *= factor;
    });
    box.computeVertexNormals();
    return box;
  });

/** The common materials, but with the tools' own iron and steel. */
export const toolMaterials = once(() => ({ ...mats(), ...metalMaterials() }));

/**
 * Creates a tool that has only its handle so far: of wood, with its middle at height y and leather where the hand holds
 * it.
 */
function toolHandle(length: number, y: number): Group {
  const { wood, brown: leather } = mats();
  const tool = new Group();
  add(tool, gCyl(0.04, 0.048, length, 10), wood, 0, y, 0);
  add(tool, gCyl(0.052, 0.052, 0.2, 10), leather, 0, y + length / 2 - 0.1, 0, false);
  return tool;
}

function buildAxe(): Group {
  const materials = toolMaterials();
  const tool = toolHandle(1.14, -0.45);
  const head = toolFlat(
    'tAxeHead',
    (outline) => {
      outline.moveTo(-0.07, -0.8);
      outline.lineTo(0.05, -0.79);
      outline.quadraticCurveTo(0.2, -0.78, 0.29, -0.64);
      outline.quadraticCurveTo(0.36, -0.885, 0.29, -1.13);
      outline.quadraticCurveTo(0.2, -0.98, 0.05, -0.97);
      outline.lineTo(-0.07, -0.96);
    },
    0.07,
    0.014,
  );
  const edge = toolFlat(
    'tAxeEdge',
    (outline) => {
      outline.moveTo(0.3, -0.63);
      outline.quadraticCurveTo(0.4, -0.885, 0.3, -1.14);
      outline.lineTo(0.265, -1.085);
      outline.quadraticCurveTo(0.33, -0.885, 0.265, -0.685);
    },
    0.08,
    0.006,
  );
  add(tool, head, materials.iron);
  add(tool, edge, materials.steel);
  return tool;
}

function buildHoe(): Group {
  const materials = toolMaterials();
  const tool = toolHandle(1.3, -0.5);
  add(tool, gCyl(0.062, 0.062, 0.1, 10), materials.iron, 0, -1.12, 0);
  add(tool, gCyl(0.03, 0.036, 0.17, 8), materials.iron, 0, -1.165, -0.07).rotation.x =
    Math.PI / 2 - 0.42;
  const blade = addGroup(tool, [0, -1.23, -0.27], [-0.42, 0, 0]);
  add(blade, toolTaper('tHoeBlade', 0.42, 0.045, 0.3, 0.5), materials.iron);
  add(blade, gBox(0.42, 0.05, 0.045), materials.steel, 0, 0, -0.14, false);
  return tool;
}

function buildPickaxe(): Group {
  const materials = toolMaterials();
  const tool = toolHandle(1.1, -0.43);
  add(tool, gBox(0.13, 0.15, 0.16), materials.iron, 0, -0.97, 0);
  for (const side of [-1, 1]) {
    const point = addGroup(tool, [0, -0.97, 0.06 * side], [(Math.PI / 2 - 0.38) * side, 0, 0]);
    add(point, gCyl(0.06, 0.066, 0.08, 10), materials.iron, 0, 0.04, 0);
    add(point, gCone(0.06, 0.44, 10), side < 0 ? materials.steel : materials.iron, 0, 0.3, 0);
  }
  return tool;
}

function buildSword(): Group {
  const materials = toolMaterials();
  const tool = new Group();
  add(tool, gCyl(0.045, 0.045, 0.2, 10), materials.brown, 0, 0.01, 0);
  add(tool, ball(0.06, 12, 10), materials.gold, 0, 0.14, 0);
  add(tool, gBox(0.07, 0.05, 0.3), materials.gold, 0, -0.1, 0);
  for (const side of [1, -1]) add(tool, ball(0.042, 10, 8), materials.gold, 0, -0.1, 0.15 * side);
  const blade = toolFlat(
    'tSwordBlade',
    (outline) => {
      outline.moveTo(-0.046, -0.12);
      outline.lineTo(0.046, -0.12);
      outline.lineTo(0.046, -0.93);
      outline.lineTo(0, -1.088);
      outline.lineTo(-0.046, -0.93);
    },
    0.018,
    0.012,
  );
  add(tool, blade, materials.steel);
  add(tool, gBox(0.05, 0.7, 0.022), materials.iron, 0, -0.5, 0, false);
  return tool;
}

/** Returns new models of the four tools that players, workers and visitors carry. */
export const handTools = () => ({
  machado: blRig('machado', buildAxe),
  enxada: blRig('enxada', buildHoe),
  picareta: blRig('picareta', buildPickaxe),
  espada: blRig('espada', buildSword),
});

/** Builds a watering can that hangs by its handle, with the spout forward. */
function buildWateringCan(): Group {
  const materials = mats();
  const tool = new Group();
  add(tool, gCyl(0.22, 0.2, 0.34, 10), materials.can, 0, -0.24, 0);
  add(tool, gCyl(0.19, 0.19, 0.01, 10), materials.cap, 0, -0.068, 0, false);
  const handle = add(
    tool,
    torusGeometry(0.15, 0.022, 14, Math.PI),
    materials.iron,
    0,
    -0.1,
    0,
    false,
  );
  handle.rotation.y = Math.PI / 2;
  const spout = addGroup(tool, [0, -0.3, 0.17], [0.8, 0, 0]);
  add(spout, gCyl(0.032, 0.05, 0.36, 8), materials.can, 0, 0.16, 0);
  add(spout, gCyl(0.085, 0.04, 0.08, 10), materials.can, 0, 0.37, 0);
  add(spout, gCyl(0.075, 0.075, 0.012, 10), materials.iron, 0, 0.413, 0, false);
  return tool;
}

function buildSeedBag(): Group {
  const materials = mats();
  const tool = new Group();
  add(tool, gIco(0.17, 2), materials.sack, 0, -0.17, 0).scale.y = 1.2;
  add(tool, gCyl(0.1, 0.055, 0.09, 10), materials.sack, 0, 0.05, 0);
  add(tool, gCyl(0.062, 0.068, 0.035, 10), materials.band, 0, 0.01, 0, false);
  return tool;
}

/** Builds a fishing rod of the given length; its red tip is `tipDistance` metres from the hand. */
export function buildFishingRod(length: number, tipDistance: number): Group {
  const tool = new Group();
  add(tool, gCyl(0.045, 0.025, length, 8), mats().wood, 0, 0.15 - length / 2, 0);
  add(tool, ball(0.04, 10, 8), smooth(0xe5394a), 0, -tipDistance, 0);
  return tool;
}

function buildReeledRod(): Group {
  const rod = buildFishingRod(1.9, 1.76);
  add(rod, gCyl(0.07, 0.07, 0.06, 12), mats().iron, 0.06, -0.2, 0).rotation.z = Math.PI / 2;
  return rod;
}

function buildHammer(): Group {
  const materials = toolMaterials();
  const tool = new Group();
  add(tool, gCyl(0.035, 0.04, 0.55, 8), materials.wood, 0, -0.2, 0);
  add(tool, gBox(0.16, 0.14, 0.3), materials.iron, 0, -0.47, 0);
  return tool;
}

/** Returns new models of all tools that a player can hold. */
export const allToolModels = () => ({
  ...handTools(),
  regador: blRig('regador', buildWateringCan),
  semente: blRig('semente', buildSeedBag),
  vara: blRig('vara', buildReeledRod),
  martelo: blRig('martelo', buildHammer),
});
export type ToolModelName = keyof ReturnType<typeof allToolModels>;
