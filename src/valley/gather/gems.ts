import '../area'; // adds the valley to `AREAS`
import { DodecahedronGeometry, Group } from 'three';
import { add } from '../../engine/core/meshes';
import { gCone, sharedGeometry } from '../../engine/core/shapes';
import { addIcons } from '../../engine/icons/factory';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { AREA, AREAS } from '../../places/inner/areas';
import { oreModel } from '../../places/mine/vein-models';
import { mineOresDe, ORE, registerOreItem } from '../../places/mine/veins';
import { valleyVeins } from '../veins';

/** Name, colour, price, hit points of the vein, experience, and seconds until a broken vein is back. */
const GEMS = {
  ametista: ['Ametista', 0xa070e0, 140, 9, 9, 300],
  esmeralda: ['Esmeralda', 0x3fd07a, 210, 10, 12, 380],
  safira: ['Safira', 0x3f6fe8, 400, 12, 18, 520],
} as const;
export const isGem = (item: string): item is keyof typeof GEMS => Object.hasOwn(GEMS, item);

for (const [item, [name, colour, price, hp, xp, respawnTime]] of Object.entries(GEMS)) {
  ORE[item] = { name, colour, hp, itemCount: 1, xp, respawnTime };
  registerOreItem(item, price, 'Pedra rara do Vale do Outro Lado: o Mestre Otávio paga bem');
}

const valleyDef = AREAS[AREA.vale];
if (valleyDef) {
  valleyDef.ores = valleyVeins;
  mineOresDe(AREA.vale);
}

// --- models ---

const gemRockGeometry = () => sharedGeometry('gem-rock', () => new DodecahedronGeometry(0.75));
/** Position, size, and rotation around x and z of each crystal. */
const CRYSTALS = [
  [0.1, 0.95, 0, 0.62, 0, 0],
  [-0.35, 0.8, 0.25, 0.44, 0.3, 0.4],
  [0.42, 0.74, 0.2, 0.42, 0.2, -0.5],
  [0, 0.72, -0.42, 0.38, -0.5, 0],
  [0.3, 0.6, -0.3, 0.3, -0.3, -0.6],
] as const;

function gemModel(item: string, withoutRock = false) {
  const group = new Group();
  if (!withoutRock) {
    const rockMaterial = smooth(0x7d7a74, { flatShading: true, roughness: 0.95 });
    add(group, gemRockGeometry(), rockMaterial, 0, 0.45, 0).scale.y = 0.8;
  }
  const colour = ORE[item]?.colour ?? 0xffffff;
  const materialSettings = { flatShading: true, roughness: 0.2, metalness: 0.15 };
  const gemMaterial = smooth(colour, {
    ...materialSettings,
    emissive: colour,
    emissiveIntensity: 0.35,
  });
  for (const [x, y, z, size, rotationX, rotationZ] of CRYSTALS) {
    // long enough to be seen from afar
    const length = 1.6 * size;
    add(group, gCone(0.2, length, 5), gemMaterial, x, y + 0.3 * size, z).rotation.set(
      rotationX,
      0,
      rotationZ,
    );
  }
  return group;
}

oreModel.wrap(
  (inner) => (kind) =>
    isGem(kind) ? blRig(`gema ${kind}`, () => ({ group: gemModel(kind) })).group : inner(kind),
);
addIcons(() => Object.keys(GEMS).map((item) => [item, () => gemModel(item, true), [1, 0.7, 1.3]]));
