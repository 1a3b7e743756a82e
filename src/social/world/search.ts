import { html } from 'lit-html';
import * as v from 'valibot';
import { rows } from '../../engine/core/outside';
import { set } from '../../engine/core/set';
import { toast } from '../../farm/page';
import { api, readReply, wordsOf } from '../../online/account/api';
import { mapa } from '../map/map';
import { mwPlacasRefaz, mwVai } from '../map/view';
import { mwBtAmigo } from '../people/friendship';
import { houseWords } from '../people/news';
import { mwBtVisitar, mwLinha } from '../people/row';
import { mwQuando } from '../people/words';
import { person } from '../wire';
import { mwListaAbre } from './list';
import { MUNDO, mwDesenha } from './state';

/** The text in the search field, and the text last searched for; null if the same text may be searched for again. */
export const search = { text: '', last: null as string | null, timer: 0 };
/** Delay between the last key press and the search, in ms. */
const PAUSE = 600;

/** Prepares a name for comparison: lower case, without accents. */
export const mwNorm = (name: string) =>
  name
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .trim();

/** Indices of the names that contain the text, beginning with those that start with it. */
export function matches(names: readonly string[], text: string): number[] {
  const q = mwNorm(text);
  const all = q ? names.flatMap((name, i) => (mwNorm(name).includes(q) ? [i] : [])) : [];
  const begins = (i: number) => mwNorm(names[i] ?? '').startsWith(q);
  return [...all.filter(begins), ...all.filter((i) => !begins(i))];
}

export function searchAnew(): void {
  window.clearTimeout(search.timer);
  set(search, { text: '', last: null });
  MUNDO.achados = [];
}

/** Shows one of the farms that were found; after the last comes the first. */
function mwAchado(k: number) {
  MUNDO.achN = k % MUNDO.achados.length;
  mwDesenha();
  mwPlacasRefaz();
  mwVai(MUNDO.achou);
}
export const nextMatch = () => mwAchado(MUNDO.achN + 1);

/** Searches for a name on the map, then on the server. */
export function mwBusca(text: string): void {
  window.clearTimeout(search.timer);
  search.last = text.trim();
  const shown = MUNDO.achou >= 0;
  MUNDO.achados = matches(
    mapa.casas.map(({ g }) => g.nick),
    text,
  );
  MUNDO.pedidoBusca++;
  if (MUNDO.achados.length) {
    mwAchado(0);
    return;
  }
  if (shown) mwPlacasRefaz();
  mwDesenha();
  if (mwNorm(text)) void mwBuscaFora(search.last);
}

export function typed(text: string): void {
  search.text = text;
  window.clearTimeout(search.timer);
  search.timer = window.setTimeout(() => {
    if (MUNDO.aberto && search.text.trim() !== search.last) mwBusca(search.text);
  }, PAUSE);
  mwDesenha();
}

export function entered(): void {
  if (search.text.trim() !== search.last) mwBusca(search.text);
  else if (MUNDO.achados.length) nextMatch();
}

const found = v.object({ gente: rows(person) });

async function mwBuscaFora(q: string) {
  const nth = MUNDO.pedidoBusca;
  const before = MUNDO.lista ?? MUNDO.cartao;
  const answer = await api('GET', `/mundo?n=8&q=${encodeURIComponent(q)}`);
  if (!MUNDO.aberto || nth !== MUNDO.pedidoBusca) return;
  search.last = null;
  const now = MUNDO.lista ?? MUNDO.cartao;
  if (now && now !== before) return; // the player has opened something else meanwhile
  const { gente } = readReply(answer, found) ?? { gente: [] };
  if (!gente.length) {
    const none = `Ninguém com "${q}" no Mundo.`;
    toast(answer.ok ? none : wordsOf(answer, 'Não deu para buscar. Tente de novo.'));
    return;
  }
  const list = mwListaAbre(`Busca: ${q}`, 'lupa');
  list.itens = gente.map((p) => ({
    p,
    html: () =>
      mwLinha(
        p,
        [houseWords(p), mwQuando(p.jogou, 'jogou')].filter(Boolean).join(' · '),
        html`${mwBtVisitar(p)}${mwBtAmigo(p)}`,
      ),
  }));
  mwDesenha();
}
