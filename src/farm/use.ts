import './sounds';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { sfx } from '../engine/sound/sfx';
import { spotOf, type UsePoint } from '../engine/world/spots';
import { bag } from './bag';
import { coopSend } from './deed';
import { toast } from './page';
import { toPlayer } from './player';

/** Opens the market, on a given tab if one is named. */
export const openShop = hook((_mode?: 'buy' | 'sell' | 'orders'): void => {});

/** Offers the land cell for sale. */
export const openLand = hook((_cell: string): void => {});

/** What using a spot does, by its kind; each gets what follows the colon of the spot's id. */
export const SPOT_USE: Record<string, (ref: string) => void> = {
  poco: fillCan,
  barraca: () => openShop(),
  mural: () => openShop('orders'),
  terreno: (cell) => {
    if (usoNaMarca(`terreno:${cell}`)) openLand(cell);
    else toast('Para comprar, fique na marca em frente à placa.');
  },
};

/** Kinds that change the farm itself: a guest asks the host for them. */
const ASKED = new Set(['poco', 'cocho', 'obra', 'pomar']);

/** How far the farmer is from a mark, in metres; below 0 he stands on it. */
export const offMark = (mark: UsePoint) => toPlayer(mark) - mark.r - 0.3;

/** Whether the player stands on the mark from which a spot is used; without one he may stand anywhere. */
export function usoNaMarca(id: string): boolean {
  const mark = spotOf(id)?.u;
  return !mark || offMark(mark) < 0;
}

/** Uses a spot. An id of an unknown kind does nothing. */
export const useSpot = hook((id: string): void => {
  const colon = id.indexOf(':');
  const kind = colon < 0 ? id : id.slice(0, colon);
  if (ASKED.has(kind) && coopSend({ a: 'spot', id })) return;
  if (Object.hasOwn(SPOT_USE, kind)) SPOT_USE[kind]?.(colon < 0 ? '' : id.slice(colon + 1));
});

function fillCan() {
  if (bag.water >= game.waterMax) {
    toast('O regador já está cheio.');
    return;
  }
  bag.water = game.waterMax;
  sfx.water();
  toast(`Regador cheio (${game.waterMax} usos).`);
}
