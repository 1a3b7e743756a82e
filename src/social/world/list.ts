import { html, nothing } from 'lit-html';
import type * as v from 'valibot';
import { setFields } from '../../engine/core/set';
import { ico } from '../../engine/icons/icons';
import { api, errorMessageOf, readReply } from '../../online/account/api';
import { pager } from '../../shell/pages';
import { mwAtualiza } from '../people/friendship';
import { peopleList, removePerson } from '../people/list';
import type { Person } from '../wire';
import { MUNDO, type PeopleList, redrawWorldScreen } from './state';

/** Opens an empty list over the map. */
export function mwListaAbre(title: string, icon: string, renderTop?: () => unknown): PeopleList {
  const list: PeopleList = { title, icon, renderTop, rows: null, emptyContent: '', errorText: '' };
  pager.mwLista = 0;
  setFields(MUNDO, { shownList: list, shownCard: null });
  redrawWorldScreen();
  return list;
}

/** Loads the data of a list; undefined if that failed, or if the list was closed meanwhile. */
export async function loadList<S extends v.GenericSchema>(
  list: PeopleList,
  path: string,
  schema: S,
) {
  const reply = await api('GET', path);
  if (MUNDO.shownList !== list) return undefined;
  const data = readReply(reply, schema);
  if (!data) {
    list.errorText = errorMessageOf(reply, 'Não deu para abrir. Tente de novo.');
    redrawWorldScreen();
  }
  return data;
}

/** Removes a person from the open list. */
export function removeFromList(person: Person): void {
  const { shownList } = MUNDO;
  if (shownList?.rows) shownList.rows = removePerson(shownList.rows, person);
  redrawWorldScreen();
}

mwAtualiza.after((_result, id, changes) => {
  const { worldData, shownList, shownCard } = MUNDO;
  const listedPeople = shownList?.rows?.flatMap((item) => ('p' in item ? [item.p] : [])) ?? [];
  for (const person of [
    ...(worldData?.gente ?? []),
    worldData?.minha,
    shownCard,
    ...listedPeople,
  ]) {
    if (person?.id === id) Object.assign(person, changes);
  }
});

export const listPanel = ({
  title,
  icon,
  renderTop,
  rows,
  emptyContent,
  errorText,
}: PeopleList) => html`
  <header>${ico(icon)}<h2 id="mwTitle">${title}</h2></header>
  ${renderTop ? html`<div class="mw-list-top">${renderTop()}</div>` : nothing}
  ${rows ? peopleList('mwLista', rows, emptyContent) : html`<p class="none-here">${errorText || 'Carregando…'}</p>`}
`;
