import { randomSource } from '../../engine/core/random';
import { setFields } from '../../engine/core/set';
import { isNight } from '../../farm/clock';
import { player } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { AREA, originOf } from '../../places/inner/areas';
import { currentAreaIndex } from '../../places/inner/walk';
import { addFish } from '../../production/fishing/fish';
import { openFishing } from '../../production/fishing/fishing';
import { hasRod } from '../../production/fishing/rod';
import { findWater, type Water } from '../../production/fishing/water';
import { USE_ACTION_FINDERS } from '../../shell/controls/use/action-finders';
import { roomTarget } from '../../shell/household/indoors';
import {
  type Ellipse,
  pointOnPolyline,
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
  habitat: 'rio' | 'lago' | 'todos';
  /** Weight in the random choice of the fish that bites. */
  biteWeight: number;
  /** True if it bites mostly at night. */
  isNocturnal?: boolean;
}
const FISH_KINDS: Record<string, FishKind> = {};

const USE_TEXT = 'Peixe do Vale do Outro Lado: o Seu Juca paga bem';
const addFishKind = (
  item: string,
  name: string,
  [price, xp]: readonly [number, number],
  [color, finColour]: readonly [number, number],
  kind: FishKind,
  marks?: 'bands' | 'spots',
) => {
  FISH_KINDS[item] = kind;
  addFish(item, {
    name,
    sell: price,
    experience: xp,
    biteWeight: kind.biteWeight,
    color,
    finColor: finColour,
    ...(marks && { marks }),
    description: USE_TEXT,
    livesOutsidePond: true,
  });
};
addFishKind('piau', 'Piau', [42, 4], [0x9aa88a, 0xd2793a], { habitat: 'rio', biteWeight: 34 });
addFishKind(
  'truta',
  'Truta',
  [64, 6],
  [0xc89aa4, 0x6a7a8a],
  { habitat: 'rio', biteWeight: 26 },
  'spots',
);
addFishKind(
  'pintado',
  'Pintado',
  [96, 8],
  [0x9a9a88, 0x3a3a2a],
  { habitat: 'todos', biteWeight: 16 },
  'spots',
);
addFishKind(
  'pirarucu',
  'Pirarucu',
  [180, 14],
  [0x6a5a48, 0xc0392b],
  { habitat: 'lago', biteWeight: 14 },
  'bands',
);
addFishKind('carpa', 'Carpa-dourada', [280, 20], [0xf2b830, 0xff6a2a], {
  habitat: 'todos',
  biteWeight: 1.6,
  isNocturnal: true,
});

/** Returns the kinds that bite in the lagoon or in other waters, each with its weight in the random choice. */
export function fishBiteWeights(isLagoon: boolean): [item: string, weight: number][] {
  return Object.entries(FISH_KINDS).flatMap(([item, { habitat, biteWeight, isNocturnal }]) => {
    if (habitat === (isLagoon ? 'rio' : 'lago')) return [];
    const hourFactor = isNocturnal ? (isNight() ? 3 : 0.6) : 1;
    return [[item, biteWeight * hourFactor * (item === 'pintado' && isLagoon ? 1.4 : 1)]];
  });
}

function chooseFish(isLagoon: boolean): string {
  const candidates = fishBiteWeights(isLagoon);
  let remainingWeight =
    randomSource.next() * candidates.reduce((sum, [, weight]) => sum + weight, 0);
  const chosenCandidate = candidates.find(([, weight]) => {
    remainingWeight -= weight;
    return remainingWeight <= 0;
  });
  return (chosenCandidate ?? candidates[0] ?? ['piau'])[0];
}

/** Distance in metres between the shore and the fishing float. */
const FLOAT_DISTANCE_FROM_SHORE = 1.8;
/** Maximum distance in metres between the player and the float. */
const MAX_CASTING_DISTANCE = 4.4;

/** Returns the nearest water that can be fished from a point of the valley, or null. */
export function findValleyWater(x: number, z: number): Water | null {
  const candidates: { water: Water; distance: number }[] = [];
  const addCandidate = (waterX: number, waterZ: number, isLagoon: boolean) => {
    const origin = originOf(AREA.vale);
    const waitTimes = {
      firstBiteDelayRange: [6, 12] as [number, number],
      nextBiteDelayRange: [4, 8] as [number, number],
    };
    const water = {
      x: origin.x + waterX,
      z: origin.z + waterZ,
      radius: 2.4,
      ...waitTimes,
      pickFish: () => chooseFish(isLagoon),
    };
    candidates.push({ water, distance: Math.hypot(x - waterX, z - waterZ) });
  };
  for (const stream of VALE_RIOS) {
    const { segmentIndex, segmentShare } = valeDistLinha(x, z, stream);
    addCandidate(...pointOnPolyline(stream, segmentIndex, segmentShare), false);
  }
  const addPool = (ellipse: Ellipse, isLagoon: boolean) => {
    const angle = Math.atan2((z - ellipse.z) / ellipse.radiusZ, (x - ellipse.x) / ellipse.radiusX);
    addCandidate(
      ellipse.x + (ellipse.radiusX - FLOAT_DISTANCE_FROM_SHORE) * Math.cos(angle),
      ellipse.z + (ellipse.radiusZ - FLOAT_DISTANCE_FROM_SHORE) * Math.sin(angle),
      isLagoon,
    );
  };
  addPool(VALE_LAGOA, true);
  addPool(VALE_POCO, false);
  const nearestCandidate = candidates.reduce((a, b) => (b.distance < a.distance ? b : a));
  return nearestCandidate.distance < MAX_CASTING_DISTANCE ? nearestCandidate.water : null;
}

const toValleyPosition = (position: { x: number; z: number }) => {
  const origin = originOf(AREA.vale);
  return [position.x - origin.x, position.z - origin.z] as const;
};

findWater.wrap(
  (inner) => () =>
    currentAreaIndex() === AREA.vale ? findValleyWater(...toValleyPosition(player.pos)) : inner(),
);

/** Result of the last search for water, and where the player stood. It is valid until the player moves. */
const lastWaterSearch = { x: 0, z: 0, isNearWater: false };

/** True if the player stands near water in the valley. Searches again only after the player has moved. */
function isNearWater(): boolean {
  const { x, z } = player.pos;
  if (currentAreaIndex() !== AREA.vale) return false;
  if (x !== lastWaterSearch.x || z !== lastWaterSearch.z)
    setFields(lastWaterSearch, { x, z, isNearWater: findWater() !== null });
  return lastWaterSearch.isNearWater;
}

USE_ACTION_FINDERS.shore = () =>
  isNearWater() ? { buttonLabel: 'Pescar', use: openFishing } : null;

// --- selecting water ---

SPOT_KINDS.vpesca = { use: openFishing, buttonLabel: 'Pescar' };

roomTarget.wrap((inner) => (point, pointer) => {
  const foundTarget = inner(point, pointer);
  if (foundTarget || currentAreaIndex() !== AREA.vale) return foundTarget;
  const [x, z] = toValleyPosition(point);
  const isLagoon = valeEll(x, z, VALE_LAGOA) < 1.08;
  const isStream = VALE_RIOS.some(
    (stream) => valeDistLinha(x, z, stream).distance < VALE_RIO_W + 0.6,
  );
  if (!isLagoon && !isStream && valeEll(x, z, VALE_POCO) > 1.1) return null;
  return {
    kind: 'spot',
    id: 'vpesca',
    x: point.x,
    z: point.z,
    ringRadius: 1.2,
    extraReach: 3.4,
    label: isLagoon ? 'Lagoa' : 'Riacho',
    detail: hasRod()
      ? 'Pescar: peixes do vale'
      : 'Pescar (precisa de vara, tem no mercado da fazenda)',
  };
});
