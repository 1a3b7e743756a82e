import './sounds';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { sfx } from '../engine/sound/sfx';
import { MARKET } from '../engine/world/landmarks';
import { findSpot, type SpotBody, type UsePoint } from '../engine/world/spots';
import { bag } from './bag';
import { coopSend, keySchema, onGuestRequest } from './deed';
import type { VisitorHelp, VisitorUse } from './help';
import { toast } from './page';
import { distanceToPlayer } from './player';

/** Opens the market, on a certain tab if given. */
export const openShop = hook((_tab?: 'buy' | 'sell' | 'orders'): void => {});

/** Opens the dialog to buy a land cell. */
export const openLand = hook((_cell: string): void => {});

/** How a kind of spot behaves, apart from what visitors can do there. */
interface SpotBehaviour {
  /** Called when the player uses the spot. `idSuffix` is the part of the spot's id after the colon. */
  use(idSuffix: string): void;
  /** label of the Use button; "Usar" if absent */
  buttonLabel?: string;
  /** the item that the spot is made for; the player can also use the spot with any other item in hand */
  tool?: string;
  /** returns the label for this spot's current state, if it isn't `buttonLabel` */
  currentButtonLabel?(idSuffix: string): string | undefined;
  /**
   * true if there is nothing to do at the spot now. The phone's Use button is then dimmed, and pressing it shows the
   * reason.
   */
  hasNothingToDo?(idSuffix: string): boolean;
  /** true if using the spot changes the shared farm. A guest's device then asks the host to do it. */
  changesFarm?: boolean;
  /** upright shape in which clicks count as clicks on the spot */
  body?: SpotBody;
  /**
   * distance in metres from the thing's middle to its edge. Only set for things that are used from one point in front
   * of them, such as the well.
   */
  halfWidth?: number;
  /** true for exits. The Use action prefers anything else that is nearby. */
  isExit?: true;
  /** true for wide things. Near them, the Use action prefers work for the tool in the player's hand. */
  givesWayToTool?: boolean;
  /**
   * true if the player must first step on the mark in front of the spot. Until then, a click on the spot shows a
   * message that says so, however far away the player is.
   */
  mustStepOnGroundMark?(idSuffix: string): boolean;
  /** true for people. Players who press Use in passing aren't asked to come closer to them. */
  isPerson?: true;
  /** true if players nearby see a ring on the ground that marks the spot */
  hasGroundRing?: boolean;
  /** height of the ring in metres, for spots on a pier */
  ringHeight?: number;
  /** radius of the ring in metres, for narrow piers */
  ringRadius?: number;
  /** true if the ring is visible from any distance; only in the house and other places, not on the farm itself */
  isRingVisibleFromAfar?: true;
}

/**
 * What visitors of the farm can do at the spot:
 * - `true` or a `VisitorUse`: they use it for themselves
 * - a `VisitorHelp`: they do work there for the owner; `hasNothingToDo` is true while there is none
 * - absent: they can't use it
 */
type VisitOption =
  | { visitorAccess?: true | VisitorUse }
  | { visitorAccess: VisitorHelp; hasNothingToDo: NonNullable<SpotBehaviour['hasNothingToDo']> };

export type SpotKind = SpotBehaviour & VisitOption;

/** All kinds of spots, by the part of the spot's id before the colon. */
export const SPOT_KINDS: Record<string, SpotKind> = {
  poco: {
    use: fillWateringCan,
    buttonLabel: 'Encher',
    tool: 'regador',
    hasNothingToDo: isCanFull,
    changesFarm: true,
    visitorAccess: true,
    body: { radius: 1.1, height: 2.6 },
    halfWidth: 1.05,
  },
  barraca: {
    use: () => openShop(),
    buttonLabel: 'Mercado',
    hasGroundRing: true,
    body: { radius: 1.6, height: 2.9, position: MARKET },
  },
  mural: { use: () => openShop('orders') },
  terreno: {
    use: (cell) => {
      if (usoNaMarca(`terreno:${cell}`)) openLand(cell);
      else toast('Para comprar, fique na marca em frente à placa.');
    },
    buttonLabel: 'Terreno',
    mustStepOnGroundMark: (cell) => !usoNaMarca(`terreno:${cell}`),
    body: { radius: 0.7, height: 1.9 },
  },
};

/** Returns the kind of a spot, and the part of its id after the colon. */
export function parseSpotId(id: string): { kind?: SpotKind | undefined; idSuffix: string } {
  const colon = id.indexOf(':');
  const kindKey = colon < 0 ? id : id.slice(0, colon);
  const kind = Object.hasOwn(SPOT_KINDS, kindKey) ? SPOT_KINDS[kindKey] : undefined;
  return { kind, idSuffix: colon < 0 ? '' : id.slice(colon + 1) };
}

/**
 * Returns the distance in metres from the player to the mark on the ground where a spot is used; negative on the mark.
 */
export const distanceToMark = (mark: UsePoint) => distanceToPlayer(mark) - mark.radius - 0.3;

/** Distance in metres at which the player seems to stand on a mark, because the figure covers it on screen. */
const MARK_TOLERANCE = 0.7;
/**
 * Distance in metres from the thing itself within which the player counts as standing on its mark. A trough can thus
 * also be used from inside the pen.
 */
const MAX_DISTANCE_WITHOUT_MARK = 1.6;
/** True if the player seems to stand on a mark, or stands right at the thing to which the mark belongs. */
export const isPlayerOnMark = (mark: UsePoint) =>
  distanceToMark(mark) < MARK_TOLERANCE ||
  distanceToPlayer({ x: mark.faceX, z: mark.faceZ }) < MAX_DISTANCE_WITHOUT_MARK;

/** True if the player stands on the mark of a spot, or if the spot has none. */
export function usoNaMarca(id: string): boolean {
  const mark = findSpot(id)?.usePoint;
  return !mark || isPlayerOnMark(mark);
}

/** Uses the spot with this id. Does nothing if its kind is unknown. */
export const useSpot = hook((id: string): void => {
  const { kind, idSuffix } = parseSpotId(id);
  if (!kind || (kind.changesFarm && coopSend({ a: 'spot', id }))) return;
  kind.use(idSuffix);
});

onGuestRequest('spot', { id: keySchema }, ({ id }) => {
  if (parseSpotId(id).kind?.changesFarm) useSpot(id);
});

function isCanFull() {
  return bag.water >= game.wateringCanCapacity;
}

function fillWateringCan() {
  if (isCanFull()) {
    toast('O regador já está cheio.');
    return;
  }
  bag.water = game.wateringCanCapacity;
  sfx.water();
  toast(`Regador cheio (${game.wateringCanCapacity} usos).`);
}
