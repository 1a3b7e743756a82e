import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { integer, lenientList, optionalField, orDefault } from '../../engine/core/outside';
import type { PeopleRow } from '../people/list';
import { type Person, personSchema } from '../wire';

/** The server's response with the farms of the World. */
export const worldReplySchema = v.object({
  eu: orDefault(
    v.object({
      visitasNovas: orDefault(integer(), 0),
      pedidos: orDefault(integer(), 0),
      /** number of likes for the player's farm */
      curtidas: orDefault(integer(), 0),
      /** others may visit the player's farm */
      aberta: orDefault(v.boolean(), true),
    }),
    { visitasNovas: 0, pedidos: 0, curtidas: 0, aberta: true },
  ),
  /** the player's own farm, if it is in the World */
  minha: optionalField(personSchema),
  gente: lenientList(personSchema),
});

/** A list over the map. */
export interface PeopleList {
  titulo: string;
  icon: string;
  /** draws the part between the title and the rows */
  topo?: () => unknown;
  /** null until the server has answered */
  itens: PeopleRow[] | null;
  /** shown if the list is empty */
  vazio: unknown;
  /** why the list couldn't be loaded */
  erro: string;
}

/** The World: a map of everybody's farms over the whole screen. */
export const MUNDO = {
  aberto: false,
  /** the World's element, and in it the layer for the map and its name plates */
  el: null as HTMLElement | null,
  mapa: null as HTMLElement | null,
  dados: null as v.InferOutput<typeof worldReplySchema> | null,
  /** number of the latest request for the farms, and of the latest search on the server */
  pedido: 0,
  pedidoBusca: 0,
  /** farms found by the search, as indices in `casas`, best match first */
  achados: [] as number[],
  /** index in `achados` of the farm that is shown */
  achN: 0,
  /** index in `casas` of the farm that is shown; -1 for none */
  get achou() {
    return this.achados[this.achN] ?? -1;
  },
  /** the list or the card that is open over the map */
  lista: null as PeopleList | null,
  cartao: null as Person | null,
};

export const mundoAbre = hook((): void => {});
/** Closes the World; `_porVisita` if a visit begins, which shows its own loading screen. */
export const mundoFecha = hook((_porVisita?: boolean): void => {});

/** Draws everything over the map again. */
export const redrawWorld = hook((): void => {});

/** Opens the card of a farm that was tapped on the map. */
export const mwCartao = hook((_g: Person): void => {});
/** Hides the hint how to move the map, because the player has done it. */
export const mwDicaSome = hook((): void => {});
/** Areas of the World's bars and buttons, which name plates must not cover. */
export const coveredAreas = hook((): DOMRect[] => []);
