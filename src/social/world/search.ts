import { html } from 'lit-html';
import * as v from 'valibot';
import { lenientList } from '../../engine/core/outside';
import { set } from '../../engine/core/set';
import { toast } from '../../farm/page';
import { api, messageOf, readReply } from '../../online/account/api';
import { mapa } from '../map/map';
import { mwPlacasRefaz, mwVai } from '../map/view';
import { mwBtAmigo } from '../people/friendship';
import { levelAndHouse } from '../people/news';
import { mwBtVisitar, mwLinha } from '../people/row';
import { mwQuando } from '../people/words';
import { personSchema } from '../wire';
import { mwListaAbre } from './list';
import { MUNDO, redrawWorld } from './state';

/** The text in the search field, and the text last searched for; null if the same text may be searched for again. */
export const search = { text: '', last: null as string | null, timer: 0 };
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
  const q = mwNorm(text);
  const all = q ? names.flatMap((name, i) => (mwNorm(name).includes(q) ? [i] : [])) : [];
  const begins = (i: number) => mwNorm(names[i] ?? '').startsWith(q);
  return [...all.filter(begins), ...all.filter((i) => !begins(i))];
}

export function resetSearch(): void {
  window.clearTimeout(search.timer);
  set(search, { text: '', last: null });
  MUNDO.achados = [];
}

/** Shows one of the farms that were found; after the last comes the first. */
function mwAchado(k: number) {
  MUNDO.achN = k % MUNDO.achados.length;
  redrawWorld();
  mwPlacasRefaz();
  mwVai(MUNDO.achou);
}
export const showNextMatch = () => mwAchado(MUNDO.achN + 1);

/** Searches for a name on the map, then on the server. */
export function mwBusca(text: string): void {
  window.clearTimeout(search.timer);
  search.last = text.trim();
  const shown = MUNDO.achou >= 0;
  MUNDO.achados = findMatches(
    mapa.casas.map(({ g }) => g.nick),
    text,
  );
  MUNDO.pedidoBusca++;
  if (MUNDO.achados.length) {
    mwAchado(0);
    return;
  }
  if (shown) mwPlacasRefaz();
  redrawWorld();
  if (mwNorm(text)) void mwBuscaFora(search.last);
}

export function handleTyping(text: string): void {
  search.text = text;
  window.clearTimeout(search.timer);
  search.timer = window.setTimeout(() => {
    if (MUNDO.aberto && search.text.trim() !== search.last) mwBusca(search.text);
  }, SEARCH_DELAY);
  redrawWorld();
}

export function handleEnter(): void {
  if (search.text.trim() !== search.last) mwBusca(search.text);
  else if (MUNDO.achados.length) showNextMatch();
}

const searchReplySchema = v.object({ gente: lenientList(personSchema) });

async function mwBuscaFora(q: string) {
  const requestNumber = MUNDO.pedidoBusca;
  const openBefore = MUNDO.lista ?? MUNDO.cartao;
  const answer = await api('GET', `/mundo?n=8&q=${encodeURIComponent(q)}`);
  if (!MUNDO.aberto || requestNumber !== MUNDO.pedidoBusca) return;
  search.last = null;
  const openNow = MUNDO.lista ?? MUNDO.cartao;
  if (openNow && openNow !== openBefore) return; // the player has opened something else meanwhile
  const { gente } = readReply(answer, searchReplySchema) ?? { gente: [] };
  if (!gente.length) {
    const noMatchText = `Ninguém com "${q}" no Mundo.`;
    toast(answer.ok ? noMatchText : messageOf(answer, 'Não deu para buscar. Tente de novo.'));
    return;
  }
  const list = mwListaAbre(`Busca: ${q}`, 'lupa');
  list.itens = gente.map((p) => ({
    p,
    html: () =>
      mwLinha(
        p,
        [levelAndHouse(p), mwQuando(p.jogou, 'jogou')].filter(Boolean).join(' · '),
        html`${mwBtVisitar(p)}${mwBtAmigo(p)}`,
      ),
  }));
  redrawWorld();
}
