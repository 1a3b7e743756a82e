import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { may, or, rows, whole } from '../../engine/core/outside';
import type { Item } from '../people/list';
import { type Person, person } from '../wire';

/** What the server tells of the World. */
export const worldReply = v.object({
  eu: or(
    v.object({
      visitasNovas: or(whole(), 0),
      pedidos: or(whole(), 0),
      /** how often the player's farm was liked */
      curtidas: or(whole(), 0),
      /** others may visit it */
      aberta: or(v.boolean(), true),
    }),
    { visitasNovas: 0, pedidos: 0, curtidas: 0, aberta: true },
  ),
  /** the player's own farm, if it has one there */
  minha: may(person),
  gente: rows(person),
});

/** A list over the map. */
export interface Lista {
  titulo: string;
  icon: string;
  /** what stands between its title and its rows */
  topo?: () => unknown;
  /** none until the server has answered */
  itens: Item[] | null;
  /** said when there is nobody */
  vazio: unknown;
  /** why there is nothing to show */
  erro: string;
}

/** The World: a map of everybody's farms over the whole screen. */
export const MUNDO = {
  aberto: false,
  /** its screen, and in it the layer in which the map draws itself and its name plates */
  el: null as HTMLElement | null,
  mapa: null as HTMLElement | null,
  dados: null as v.InferOutput<typeof worldReply> | null,
  /** numbers of the newest load and of the newest search on the server */
  pedido: 0,
  pedidoBusca: 0,
  /** farms that the search has found, by their place in `casas`, the best first */
  achados: [] as number[],
  /** which of them is shown */
  achN: 0,
  /** its farm; -1 for none */
  get achou() {
    return this.achados[this.achN] ?? -1;
  },
  /** over the map lies a list, or the card of one farm */
  lista: null as Lista | null,
  cartao: null as Person | null,
};

export const mundoAbre = hook((): void => {});
/** `porVisita`: a visit begins, which shows its own way there. */
export const mundoFecha = hook((_porVisita?: boolean): void => {});

/** Draws everything over the map anew. */
export const mwDesenha = hook((): void => {});

/** A farm was touched on the map: its card opens. */
export const mwCartao = hook((_g: Person): void => {});
/** The player has moved the map: he needs no hint how. */
export const mwDicaSome = hook((): void => {});
/** Where the screen's own bars and buttons lie, for name plates to keep clear of. */
export const mwTampas = hook((): DOMRect[] => []);
