import { hook } from '../../engine/core/hook';
import { nearest } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { seedOf } from '../../engine/world/crop-kinds';
import { TILE } from '../../engine/world/landmarks';
import { rockAt } from '../../engine/world/rocks';
import { type Spot, spots } from '../../engine/world/spots';
import { treeAt } from '../../engine/world/trees';
import { faceTo, foeNear } from '../../farm/actions';
import { getTile, isRipe } from '../../farm/beds';
import { seen, useOnTile } from '../../farm/field-work';
import { strokeHits } from '../../farm/haunts/sword';
import { toast } from '../../farm/page';
import { besidePlayer, PRESS_REACH, player } from '../../farm/player';
import { bedtime } from '../../farm/sleep';
import { spotKind, useSpot } from '../../farm/use';
import { act } from './act';
import { aimTile, aimValue } from './field-aim';
import { fights } from './fighting';
import { inTurn } from './in-turn';
import { atDoor, atMark, rests, whatWasMeant, workAt } from './meant';
import { rockTarget, spotDist, type Target, treeTarget, USE_DIST } from './targets';

/**
 * One thing that the Use action can turn to. Its verb stands on the phone's button: null for
 * something that has none, nothing where `use` would find nothing to do.
 */
interface Use {
  /** false when there is nothing for it here */
  use(): boolean;
  verb(): string | null | undefined;
}

/** What the Use action turns to first. */
const ORDER = [
  'inside',
  'fire',
  'foe',
  'fishing',
  'mending',
  'near',
  'fence',
  'carcass',
  'tree',
  'ore',
  'rock',
  'tile',
] as const;

/** A finished thing that walks around, and how it is taken. */
interface Ready {
  /** metres from the farmer, less than `USE_DIST` */
  d: number;
  take(): void;
}

/** The nearest animal with something to give. */
export const readyAnimal = hook((): Ready | null => null);

const spotVerb = ({ id }: Spot) => {
  const { kind, ref } = spotKind(id);
  return kind?.verbNow?.(ref) ?? kind?.verb ?? 'Usar';
};

/** What an item does to the square it is used on; seeds have no row. */
const FIELD_VERB: Record<string, string> = { enxada: 'Arar', regador: 'Regar', adubo: 'Adubar' };

/** What is done with an item in hand besides its work in the field. */
const TOOL_VERBS: Record<string, readonly string[]> = {
  machado: ['Cortar', 'Carne'],
  picareta: ['Quebrar'],
  espada: ['Atacar', 'Carne'],
  vara: ['Pescar', 'Puxar'],
  regador: ['Encher', 'Apagar'],
};

/** What does it: the item in hand, or the hands alone, whatever they hold. */
export function doneWith(verb: string | null): string {
  const { tool } = player;
  const works = !verb || verb === FIELD_VERB[tool] || TOOL_VERBS[tool]?.includes(verb);
  return (works || (verb === 'Plantar' && seedOf(tool)) ? tool : '') || 'maos';
}

/** Metres from whoever haunts the farm within which the sword only fights. */
const FIGHT = 12;

/** Nothing that the item in hand could do on that square comes first. */
const isFree = (i: number, j: number) =>
  (player.tool !== 'espada' || atDoor() || !foeNear(FIGHT)) && !aimValue(i, j, player.tool);

/** What the item in hand can do in the field. */
function tileVerb(): string | null {
  const { i, j } = aimTile();
  const { tool } = player;
  const spot = isFree(i, j) ? atMark() : null;
  if (spot) return spotVerb(spot);
  if (isRipe(getTile(i, j))) return 'Colher';
  if (tool === 'espada') return 'Atacar';
  return aimValue(i, j, tool) ? (FIELD_VERB[tool] ?? 'Plantar') : null;
}

/** Something to harvest lies nearer than that. */
function ripeBefore(thing: Pos): boolean {
  const { i, j } = aimTile();
  const bed = { x: i * TILE, z: j * TILE };
  return isRipe(getTile(i, j)) && besidePlayer(bed) < besidePlayer(thing);
}

/** Striking the nearest thing that a tool is for, while the farmer holds it. */
function workOn<T extends Pos>(
  tool: string,
  thingAt: (x: number, z: number, within: number) => T | null,
  targetOf: (thing: T) => Target,
  verb: string,
): Use {
  const find = () => {
    if (player.tool !== tool) return null;
    const thing = thingAt(player.pos.x, player.pos.z, PRESS_REACH);
    return thing && !ripeBefore(thing) ? thing : null;
  };
  return {
    use: () => {
      const thing = find();
      if (thing) inTurn(() => act(targetOf(thing)), thing);
      return thing !== null;
    },
    verb: () => (find() ? verb : undefined),
  };
}

/** The nearest thing to use, or animal with something to give. */
function nearby() {
  const animal = readyAnimal();
  const far = (s: Spot) =>
    spotKind(s.id).kind?.yields && workAt(PRESS_REACH) ? Infinity : spotDist(s);
  const within = animal?.d ?? USE_DIST;
  const spot = nearest(spots, (s) => (rests(s) ? Infinity : far(s)), within);
  const resting = spot ? null : nearest(spots, far, within);
  if (!resting) return { animal, spot };
  // a full can leaves the well to the hen, or to the trough on whose mark he seems to stand
  const mark = atMark();
  return { animal, spot: animal ? null : mark && !rests(mark) ? mark : resting };
}

/** What the phone's button names can't be done now: pressed all the same, it tells why. */
export const isIdle = hook((verb: string | null): boolean => {
  if (!verb) return true;
  if (verb === 'Atacar') return !strokeHits(); // the sword then only cuts the air
  if (verb === 'Dormir') return !bedtime();
  const { spot } = nearby();
  return !!spot && spotKind(spot.id).kind?.verb === verb && rests(spot);
});

/** Rooms further up fill their place. */
export const USES: Partial<Record<(typeof ORDER)[number], Use>> = {
  foe: {
    use: () => false, // the phone's button strikes by itself, and the key only uses
    verb: () => (fights() ? 'Atacar' : undefined),
  },
  near: {
    use: () => {
      const { animal, spot } = nearby();
      if (spot) {
        faceTo(spot.u?.fx ?? spot.x, spot.u?.fz ?? spot.z);
        useSpot(spot.id);
      } else animal?.take();
      return Boolean(spot ?? animal);
    },
    verb: () => {
      const { animal, spot } = nearby();
      return spot ? spotVerb(spot) : animal ? 'Pegar' : undefined;
    },
  },
  tree: workOn('machado', treeAt, treeTarget, 'Cortar'),
  rock: workOn('picareta', rockAt, rockTarget, 'Quebrar'),
  tile: {
    use: () => {
      const { i, j } = aimTile();
      const { tool } = player;
      const tile = getTile(i, j);
      if (isFree(i, j) && whatWasMeant(!!tile?.soil)) return true;
      // only a click on the bed itself undoes it
      if (tool === 'enxada' && tile?.soil && !tile.crop) {
        toast('Já está arado: plante uma semente, ou are mais adiante.');
      } else {
        const isBed = tool !== 'espada' || isRipe(tile);
        const s = seen(tile);
        inTurn(() => void useOnTile({ i, j, s }), { x: i * TILE, z: j * TILE }, isBed);
      }
      return true;
    },
    verb: tileVerb,
  },
};

/** The Use action: turns to the first thing near the farmer that wants something. */
export const interactNear = hook((): void => {
  ORDER.some((place) => USES[place]?.use());
});

/** What the phone's Use button would do now, or null. Keeps step with `interactNear`. */
export const nearVerb = hook((): string | null => {
  for (const place of ORDER) {
    const verb = USES[place]?.verb();
    if (verb !== undefined) return verb;
  }
  return null;
});
