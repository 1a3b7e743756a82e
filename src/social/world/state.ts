import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { integer, listSkippingInvalid, optionalField, orDefault } from '../../engine/core/schemas';
import type { PeopleRow } from '../people/list';
import { type Person, personSchema } from '../wire';

/** The server's response with the farms for the World map. */
export const worldReplySchema = v.object({
  eu: orDefault(
    v.object({
      visitasNovas: orDefault(integer(), 0),
      pedidos: orDefault(integer(), 0),
      /** number of likes for the player's farm */
      curtidas: orDefault(integer(), 0),
      /** true if others may visit the player's farm */
      aberta: orDefault(v.boolean(), true),
    }),
    { visitasNovas: 0, pedidos: 0, curtidas: 0, aberta: true },
  ),
  /** the player's own farm, if it is on the map */
  minha: optionalField(personSchema),
  /** the owners of the other farms */
  gente: listSkippingInvalid(personSchema),
});

/** A list over the map. */
export interface PeopleList {
  title: string;
  icon: string;
  /** draws the part between the title and the rows */
  renderTop?: () => unknown;
  /** null until the server has answered */
  rows: PeopleRow[] | null;
  /** shown if the list is empty */
  emptyContent: unknown;
  /** why the list couldn't be loaded */
  errorText: string;
}

/** State of the World map, which shows everybody's farms and covers the whole screen. */
export const MUNDO = {
  isOpen: false,
  /** element that fills the whole screen */
  element: null as HTMLElement | null,
  /** element for the map and its name plates, inside `element` */
  mapLayer: null as HTMLElement | null,
  worldData: null as v.InferOutput<typeof worldReplySchema> | null,
  /** number of the latest request for the farms: responses to older ones are ignored */
  latestRequestNumber: 0,
  /** number of the latest search: the server's responses to older ones are ignored */
  latestSearchNumber: 0,
  /** farms found by the search, as indices in `mapa.farms`, best match first */
  matches: [] as number[],
  /** index in `matches` of the found farm that is shown */
  matchIndex: 0,
  /** index in `mapa.farms` of the found farm that is shown; -1 for none */
  get achou() {
    return this.matches[this.matchIndex] ?? -1;
  },
  /** the list or the card that is open over the map */
  shownList: null as PeopleList | null,
  shownCard: null as Person | null,
};

/** Opens the World map. */
export const mundoAbre = hook((): void => {});
/** Closes the World map; `_isVisitStarting`: a visit begins, which shows its own loading screen. */
export const mundoFecha = hook((_isVisitStarting?: boolean): void => {});

/** Redraws all that lies over the map: the bars, and the open card or list. */
export const redrawWorldScreen = hook((): void => {});

/** Opens the card of a farm that was tapped on the map. */
export const mwCartao = hook((_owner: Person): void => {});
/** Hides the hint on how to move the map, because the player has moved it. */
export const mwDicaSome = hook((): void => {});
/** Areas of the screen with bars and buttons, which the farms' name plates must not cover. */
export const mapControlAreas = hook((): DOMRect[] => []);
