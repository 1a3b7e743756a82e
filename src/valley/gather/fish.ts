import { randomSource } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { isNight } from '../../farm/clock';
import { player } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { AREA, originOf } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { addFish } from '../../production/fishing/fish';
import { openFishing } from '../../production/fishing/fishing';
import { hasRod } from '../../production/fishing/rod';
import { findWater, type Water } from '../../production/fishing/water';
import { USES } from '../../shell/controls/use/uses';
import { roomTarget } from '../../shell/household/indoors';
import {
  type Ellipse,
  pointOnWay,
  VALE_LAGOA,
  VALE_POCO,
  VALE_RIO_W,
  VALE_RIOS,
  valeDistLinha,
  valeEll,
} from '../shape';

// Fishing in the valley. Streams and the pool below the waterfall have other fish than the lagoon.

interface FishKind {
  /** Where this kind bites: in streams and the pool, in the lagoon, or in both. */
  onde: 'rio' | 'lago' | 'todos';
  /** Weight in the random choice of the fish that bites. */
  w: number;
  /** True if it bites mostly at night. */
  noite?: boolean;
}
const FISH_KINDS: Record<string, FishKind> = {};

const USE_TEXT = 'Peixe do Vale do Outro Lado: o Seu Juca paga bem';
const addKind = (
  k: string,
  name: string,
  [sell, xp]: readonly [number, number],
  [color, fin]: readonly [number, number],
  kind: FishKind,
  marks?: 'bands' | 'spots',
) => {
  FISH_KINDS[k] = kind;
  addFish(k, {
    name,
    sell,
    xp,
    w: kind.w,
    color,
    fin,
    ...(marks && { marks }),
    use: USE_TEXT,
    away: true,
  });
};
addKind('piau', 'Piau', [42, 4], [0x9aa88a, 0xd2793a], { onde: 'rio', w: 34 });
addKind('truta', 'Truta', [64, 6], [0xc89aa4, 0x6a7a8a], { onde: 'rio', w: 26 }, 'spots');
addKind('pintado', 'Pintado', [96, 8], [0x9a9a88, 0x3a3a2a], { onde: 'todos', w: 16 }, 'spots');
addKind('pirarucu', 'Pirarucu', [180, 14], [0x6a5a48, 0xc0392b], { onde: 'lago', w: 14 }, 'bands');
addKind('carpa', 'Carpa-dourada', [280, 20], [0xf2b830, 0xff6a2a], {
  onde: 'todos',
  w: 1.6,
  noite: true,
});

/** Returns the kinds that bite in the lagoon, or else in streams, each with its weight in the random choice. */
export function fishWeights(lagoon: boolean): [k: string, weight: number][] {
  return Object.entries(FISH_KINDS).flatMap(([k, { onde, w: weight, noite }]) => {
    if (onde === (lagoon ? 'rio' : 'lago')) return [];
    const hour = noite ? (isNight() ? 3 : 0.6) : 1;
    return [[k, weight * hour * (k === 'pintado' && lagoon ? 1.4 : 1)]];
  });
}

function drawFish(lagoon: boolean): string {
  const bites = fishWeights(lagoon);
  let left = randomSource.next() * bites.reduce((sum, [, weight]) => sum + weight, 0);
  const found = bites.find(([, weight]) => {
    left -= weight;
    return left <= 0;
  });
  return (found ?? bites[0] ?? ['piau'])[0];
}

/** Distance in metres between the shore and the float. */
const FLOAT_DISTANCE = 1.8;
/** Maximum distance in metres between the player and the float. */
const MAX_FLOAT_DISTANCE = 4.4;

/** Returns the nearest water that can be fished from a point of the valley, or null. */
export function findValleyWater(x: number, z: number): Water | null {
  const found: { at: Water; d: number }[] = [];
  const offer = (wx: number, wz: number, lagoon: boolean) => {
    const origin = originOf(AREA.vale);
    const waits = { wait: [6, 12] as [number, number], again: [4, 8] as [number, number] };
    const at = {
      x: origin.x + wx,
      z: origin.z + wz,
      r: 2.4,
      ...waits,
      pick: () => drawFish(lagoon),
    };
    found.push({ at, d: Math.hypot(x - wx, z - wz) });
  };
  for (const way of VALE_RIOS) {
    const { i, t } = valeDistLinha(x, z, way);
    offer(...pointOnWay(way, i, t), false);
  }
  const inPool = (ellipse: Ellipse, lagoon: boolean) => {
    const turn = Math.atan2((z - ellipse.z) / ellipse.rz, (x - ellipse.x) / ellipse.rx);
    offer(
      ellipse.x + (ellipse.rx - FLOAT_DISTANCE) * Math.cos(turn),
      ellipse.z + (ellipse.rz - FLOAT_DISTANCE) * Math.sin(turn),
      lagoon,
    );
  };
  inPool(VALE_LAGOA, true);
  inPool(VALE_POCO, false);
  const near = found.reduce((a, b) => (b.d < a.d ? b : a));
  return near.d < MAX_FLOAT_DISTANCE ? near.at : null;
}

const toValleyPosition = (position: { x: number; z: number }) => {
  const origin = originOf(AREA.vale);
  return [position.x - origin.x, position.z - origin.z] as const;
};

findWater.wrap(
  (inner) => () =>
    hereArea() === AREA.vale ? findValleyWater(...toValleyPosition(player.pos)) : inner(),
);

/** Position of the player at the last search for water, and its result. */
const lastSearch = { x: 0, z: 0, near: false };

/** True if the player stands near water. Searches again only after the player has moved. */
function isByWater(): boolean {
  const { x, z } = player.pos;
  if (hereArea() !== AREA.vale) return false;
  if (x !== lastSearch.x || z !== lastSearch.z)
    set(lastSearch, { x, z, near: findWater() !== null });
  return lastSearch.near;
}

USES.shore = () => (isByWater() ? { verb: 'Pescar', use: openFishing } : null);

// --- selecting water ---

SPOT_KINDS.vpesca = { use: openFishing, verb: 'Pescar' };

roomTarget.wrap((inner) => (point, pointer) => {
  const found = inner(point, pointer);
  if (found || hereArea() !== AREA.vale) return found;
  const [x, z] = toValleyPosition(point);
  const lagoon = valeEll(x, z, VALE_LAGOA) < 1.08;
  const stream = VALE_RIOS.some((way) => valeDistLinha(x, z, way).d < VALE_RIO_W + 0.6);
  if (!lagoon && !stream && valeEll(x, z, VALE_POCO) > 1.1) return null;
  return {
    kind: 'spot',
    id: 'vpesca',
    x: point.x,
    z: point.z,
    r: 1.2,
    pad: 3.4,
    label: lagoon ? 'Lagoa' : 'Riacho',
    sub: hasRod()
      ? 'Pescar: peixes do vale'
      : 'Pescar (precisa de vara, tem no mercado da fazenda)',
  };
});
