import { html } from 'lit-html';
import * as v from 'valibot';
import { listSkippingInvalid } from '../../engine/core/schemas';
import { setFields } from '../../engine/core/set';
import { toast } from '../../farm/page';
import { api, errorMessageOf, readReply } from '../../online/account/api';
import { mapa } from '../map/map';
import { mwPlacasRefaz, mwVai } from '../map/view';
import { mwBtAmigo } from '../people/friendship';
import { levelAndHouse } from '../people/news';
import { mwBtVisitar, mwLinha } from '../people/row';
import { mwQuando } from '../people/times';
import { personSchema } from '../wire';
import { mwListaAbre } from './list';
import { MUNDO, redrawWorldScreen } from './state';

/** State of the search field. */
export const search = {
  typedText: '',
  /** text of the last search, to avoid repeating it; null once the server has answered, so that Enter searches again */
  searchedText: null as string | null,
  timer: 0,
};
/** Delay between the last key press and the search, in ms. */
const SEARCH_DELAY = 600;

/** Prepares a name for comparison: lower case, without accents. */
export const mwNorm = (name: string) =>
  name
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .trim();

/** Indices of the names that contain the text, beginning with those that start with it. */
export function findMatches(names: readonly string[], text: string): number[] {
  const query = mwNorm(text);
  const matches = query
    ? names.flatMap((name, i) => (mwNorm(name).includes(query) ? [i] : []))
    : [];
  const startsWithQuery = (i: number) => mwNorm(names[i] ?? '').startsWith(query);
  return [...matches.filter(startsWithQuery), ...matches.filter((i) => !startsWithQuery(i))];
}

export function resetSearch(): void {
  window.clearTimeout(search.timer);
  setFields(search, { typedText: '', searchedText: null });
  MUNDO.matches = [];
}

/** Moves the map to one of the farms that the search has found; after the last one, starts again with the first. */
function mwAchado(matchIndex: number) {
  MUNDO.matchIndex = matchIndex % MUNDO.matches.length;
  redrawWorldScreen();
  mwPlacasRefaz();
  mwVai(MUNDO.achou);
}
export const showNextMatch = () => mwAchado(MUNDO.matchIndex + 1);

/** Searches for a name on the map, then on the server. */
export function mwBusca(text: string): void {
  window.clearTimeout(search.timer);
  search.searchedText = text.trim();
  const hadMatch = MUNDO.achou >= 0;
  MUNDO.matches = findMatches(
    mapa.farms.map(({ owner }) => owner.nick),
    text,
  );
  MUNDO.latestSearchNumber++;
  if (MUNDO.matches.length) {
    mwAchado(0);
    return;
  }
  if (hadMatch) mwPlacasRefaz();
  redrawWorldScreen();
  if (mwNorm(text)) void mwBuscaFora(search.searchedText);
}

export function handleTyping(text: string): void {
  search.typedText = text;
  window.clearTimeout(search.timer);
  search.timer = window.setTimeout(() => {
    if (MUNDO.isOpen && search.typedText.trim() !== search.searchedText) mwBusca(search.typedText);
  }, SEARCH_DELAY);
  redrawWorldScreen();
}

export function handleEnter(): void {
  if (search.typedText.trim() !== search.searchedText) mwBusca(search.typedText);
  else if (MUNDO.matches.length) showNextMatch();
}

const searchReplySchema = v.object({ gente: listSkippingInvalid(personSchema) });

/** Searches the server for a name that isn't on the map, and opens a list of the people found. */
async function mwBuscaFora(query: string) {
  const searchNumber = MUNDO.latestSearchNumber;
  const overlayBefore = MUNDO.shownList ?? MUNDO.shownCard;
  const reply = await api('GET', `/mundo?n=8&q=${encodeURIComponent(query)}`);
  if (!MUNDO.isOpen || searchNumber !== MUNDO.latestSearchNumber) return;
  search.searchedText = null;
  const overlayNow = MUNDO.shownList ?? MUNDO.shownCard;
  if (overlayNow && overlayNow !== overlayBefore) return; // the player has opened something else meanwhile
  const { gente: people } = readReply(reply, searchReplySchema) ?? { gente: [] };
  if (!people.length) {
    const noMatchText = `Ninguém com "${query}" no Mundo.`;
    toast(reply.ok ? noMatchText : errorMessageOf(reply, 'Não deu para buscar. Tente de novo.'));
    return;
  }
  const list = mwListaAbre(`Busca: ${query}`, 'lupa');
  list.rows = people.map((person) => ({
    p: person,
    html: () =>
      mwLinha(
        person,
        [levelAndHouse(person), mwQuando(person.jogou, 'jogou')].filter(Boolean).join(' · '),
        html`${mwBtVisitar(person)}${mwBtAmigo(person)}`,
      ),
  }));
  redrawWorldScreen();
}
