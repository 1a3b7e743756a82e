import { hook } from '../../engine/core/hook';
import type { Person } from '../wire';

/** The World: a map of everybody's farms over the whole screen. */
export const MUNDO = {
  aberto: false,
  /** its screen, and in it the layer in which the map draws itself and its name plates */
  el: null as HTMLElement | null,
  mapa: null as HTMLElement | null,
  /** which farm the search has found, -1 for none */
  achou: -1,
};

export const mundoAbre = hook((): void => {});
/** `porVisita`: a visit begins, which shows its own way there. */
export const mundoFecha = hook((_porVisita?: boolean): void => {});

/** A farm was touched on the map: its card opens. */
export const mwCartao = hook((_g: Person): void => {});
/** The player has moved the map: he needs no hint how. */
export const mwDicaSome = hook((): void => {});
/** Where the screen's own bars and buttons lie, for name plates to keep clear of. */
export const mwTampas = hook((): DOMRect[] => []);
