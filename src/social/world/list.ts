import { html, nothing } from 'lit-html';
import type * as v from 'valibot';
import { set } from '../../engine/core/set';
import { ico } from '../../engine/icons/icons';
import { api, messageOf, readReply } from '../../online/account/api';
import { pager } from '../../shell/pages';
import { mwAtualiza } from '../people/friendship';
import { peopleList, removePerson } from '../people/list';
import type { Person } from '../wire';
import { MUNDO, type PeopleList, redrawWorld } from './state';

/** Opens an empty list over the map. */
export function mwListaAbre(titulo: string, icon: string, topo?: () => unknown): PeopleList {
  const lista: PeopleList = { titulo, icon, topo, itens: null, vazio: '', erro: '' };
  pager.mwLista = 0;
  set(MUNDO, { lista, cartao: null });
  redrawWorld();
  return lista;
}

/** Loads the data of a list; undefined if that failed, or if the list was closed meanwhile. */
export async function loadList<S extends v.GenericSchema>(
  lista: PeopleList,
  path: string,
  schema: S,
) {
  const answer = await api('GET', path);
  if (MUNDO.lista !== lista) return undefined;
  const read = readReply(answer, schema);
  if (!read) {
    lista.erro = messageOf(answer, 'Não deu para abrir. Tente de novo.');
    redrawWorld();
  }
  return read;
}

/** Removes a person from the open list. */
export function removeFromList(p: Person): void {
  const { lista } = MUNDO;
  if (lista?.itens) lista.itens = removePerson(lista.itens, p);
  redrawWorld();
}

mwAtualiza.after((_done, id, news) => {
  const { dados, lista, cartao } = MUNDO;
  const listed = lista?.itens?.flatMap((item) => ('p' in item ? [item.p] : [])) ?? [];
  for (const p of [...(dados?.gente ?? []), dados?.minha, cartao, ...listed]) {
    if (p?.id === id) Object.assign(p, news);
  }
});

export const listPanel = ({ titulo, icon, topo, itens, vazio, erro }: PeopleList) => html`
  <header>${ico(icon)}<h2>${titulo}</h2></header>
  ${topo ? html`<div class="mw-list-top">${topo()}</div>` : nothing}
  ${itens ? peopleList('mwLista', itens, vazio) : html`<p class="none-here">${erro || 'Carregando…'}</p>`}
`;
