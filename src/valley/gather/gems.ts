import { DodecahedronGeometry, Group } from 'three';
import { add } from '../../engine/core/meshes';
import { mulberry32 } from '../../engine/core/random';
import { gCone, shared } from '../../engine/core/shapes';
import { addIcons } from '../../engine/icons/factory';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { AREA, AREAS } from '../../places/inner/areas';
import { oreModel } from '../../places/mine/vein-models';
import { mineOresDe, ORE, oreGoods } from '../../places/mine/veins';
import {
  VALE_CASAS,
  VALE_LAGOA,
  VALE_MURO_Z,
  VALE_POCO,
  VALE_PONTES,
  VALE_PRACA,
  VALE_RIO_W,
  VALE_RX,
  VALE_RZ,
  VALE_SERRA,
  VALE_T,
  valeE,
  valeEll,
  valeRioD,
  valeTrilhaD,
} from '../shape';

// Gems at the foot of the ridge and in the northern woods, some gold, and stones all over the valley.

/** Colour, what one sells for, blows, experience, and seconds until the vein is there again. */
const GEMS = {
  ametista: ['Ametista', 0xa070e0, 140, 9, 9, 300],
  esmeralda: ['Esmeralda', 0x3fd07a, 210, 10, 12, 380],
  safira: ['Safira', 0x3f6fe8, 400, 12, 18, 520],
} as const;
export const isGem = (k: string): k is keyof typeof GEMS => Object.hasOwn(GEMS, k);

for (const [k, [name, vein, sell, hp, xp, respawn]] of Object.entries(GEMS)) {
  ORE[k] = { name, vein, hp, n: 1, xp, respawn };
  oreGoods(k, sell, 'Pedra rara do Vale do Outro Lado: o Mestre Otávio paga bem');
}

type Vein = readonly [kind: string, x: number, z: number];
const FIXED: readonly Vein[] = [
  ...([
    [-14, -38],
    [16, -37.5],
    [-26, -33],
    [27, -33],
    [-42, -26],
    [45, -14],
  ].map(([x, z]) => ['ametista', x, z]) as Vein[]),
  ...([
    [-20, -36],
    [22, -35.5],
    [-50, -18],
    [52, -6],
  ].map(([x, z]) => ['esmeralda', x, z]) as Vein[]),
  ['safira', -8, -39.5],
  ['safira', 9, -39.5],
  ['ouro', -33, -29],
  ['ouro', 36, -27],
  ['pedra', -30, -22],
  ['pedra', 40, -20],
];
const STONES = 24;

const near = (x: number, z: number, p: { x: number; z: number }, d: number) =>
  Math.hypot(x - p.x, z - p.z) < d;

/** A stone may lie there: off the water, the paths, the village and the way from the tunnel. */
function mayLie(x: number, z: number): boolean {
  if (valeE(x, z) > 0.82 || z > VALE_MURO_Z + 8) return false;
  if (valeRioD(x, z) < VALE_RIO_W + 2.6 || valeTrilhaD(x, z) < 2.6) return false;
  if (valeEll(x, z, VALE_LAGOA) < 1.45 || valeEll(x, z, VALE_POCO) < 1.5) return false;
  if (valeEll(x, z, VALE_SERRA) < 1.2 || near(x, z, VALE_PRACA, 16)) return false;
  if (Math.abs(x - VALE_T.x) < 12 && z > 26) return false;
  return (
    !VALE_PONTES.some((bridge) => near(x, z, bridge, 5)) &&
    !VALE_CASAS.some((house) => near(x, z, house, 6))
  );
}

/** The same on every device: veins are known by their number. */
function veins(): Vein[] {
  const r = mulberry32(512);
  const all = [...FIXED];
  const point = (half: number) => Math.round(10 * (2 * r() - 1) * half * 0.85) / 10;
  for (let n = 0; n < 4000 && all.length < FIXED.length + STONES; n++) {
    const [x, z] = [point(VALE_RX), point(VALE_RZ)];
    if (mayLie(x, z) && !all.some(([, vx, vz]) => Math.hypot(x - vx, z - vz) <= 6)) {
      all.push(['pedra', x, z]);
    }
  }
  return all;
}

const row = AREAS[AREA.vale];
if (row) {
  row.ores = veins();
  mineOresDe(AREA.vale);
}

// --- how they look ---

const rock = () => shared('gem-rock', () => new DodecahedronGeometry(0.75));
/** x, y, z, height, and how far each crystal leans */
const CRYSTALS = [
  [0.1, 0.95, 0, 0.62, 0, 0],
  [-0.35, 0.8, 0.25, 0.44, 0.3, 0.4],
  [0.42, 0.74, 0.2, 0.42, 0.2, -0.5],
  [0, 0.72, -0.42, 0.38, -0.5, 0],
  [0.3, 0.6, -0.3, 0.3, -0.3, -0.6],
] as const;

function gem(k: string, bare = false) {
  const group = new Group();
  if (!bare) {
    const grey = smooth(0x7d7a74, { flatShading: true, roughness: 0.95 });
    add(group, rock(), grey, 0, 0.45, 0).scale.y = 0.8;
  }
  const colour = ORE[k]?.vein ?? 0xffffff;
  const look = { flatShading: true, roughness: 0.2, metalness: 0.15 };
  const glass = smooth(colour, { ...look, emissive: colour, emissiveIntensity: 0.35 });
  for (const [x, y, z, high, rx, rz] of CRYSTALS) {
    add(group, gCone(0.14, high, 5), glass, x, y, z).rotation.set(rx, 0, rz);
  }
  return group;
}

oreModel.wrap(
  (inner) => (kind) =>
    isGem(kind) ? blRig(`gema ${kind}`, () => ({ group: gem(kind) })).group : inner(kind),
);
addIcons(() => Object.keys(GEMS).map((k) => [k, () => gem(k, true), [1, 0.7, 1.3]]));
