import './panel.css';
import { html } from 'lit-html';
import { setFields } from '../../engine/core/set';
import { closePanels, isTutorialOn, toast } from '../../farm/page';
import { api, errorMessageOf, readReply } from '../../online/account/api';
import { acct } from '../../online/account/state';
import { HOW_TO_SIGN_IN } from '../../online/home/home-buttons';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { H2 } from '../../shell/layout';
import { pager } from '../../shell/pages';
import { makePanel } from '../../shell/panels';
import { adaptTextToControls } from '../../shell/words';
import { chatAbre, chatConversa } from '../chat/button';
import { portraitsDrawn } from '../people/faces';
import { FRIENDS_POLL_INTERVAL, friendListsSchema, friendRows } from '../people/friends';
import { mwAtualiza } from '../people/friendship';
import { type PeopleRow, peopleList, removePerson } from '../people/list';
import { badgeText, nov } from '../people/news';
import type { Person } from '../wire';

/** State of the friends panel. */
const AMG = {
  rows: null as PeopleRow[] | null,
  errorText: '',
  /** number of the latest request: responses to older ones are ignored */
  latestRequestNumber: 0,
  isLoading: false,
};

/** Loads the friends and the friend requests. */
async function amgCarrega() {
  const requestNumber = ++AMG.latestRequestNumber;
  AMG.isLoading = true;
  const response = await api('GET', '/amigos');
  if (requestNumber !== AMG.latestRequestNumber) return;
  AMG.isLoading = false;
  const lists = readReply(response, friendListsSchema);
  if (lists) {
    const writeMessage = (person: Person) => {
      closePanels();
      void chatConversa(person);
    };
    AMG.rows = friendRows(lists, {
      closePanel: closePanels,
      writeMessage,
      alwaysConfirm: false,
      onRemoved: removeRow,
    });
  } else AMG.errorText = errorMessageOf(response, 'Não deu para abrir. Tente de novo.');
  panel.refresh();
}

/** Opens the friends panel. */
export function amigosAbre(): void {
  if (!acct.user) {
    toast(`Entre numa conta para ter amigos: ${HOW_TO_SIGN_IN}`);
    return;
  }
  setFields(AMG, { rows: null, errorText: '' });
  pager.amgLista = 0; // shows the first page of the list
  if (panel.open()) void amgCarrega();
}

function removeRow(person: Person) {
  AMG.rows = removePerson(AMG.rows ?? [], person);
  panel.refresh();
}

function renderList() {
  const { rows, errorText } = AMG;
  if (!rows) return html`<p class="none-here">${errorText || 'Carregando…'}</p>`;
  const emptyContent = html`
    <p>Você ainda não tem amigos.</p>
    <p>${adaptTextToControls('Toque')} numa casa do <b>Mundo</b> ou numa mensagem do <b>Chat</b> e em <b>Pedir amizade</b>.</p>
  `;
  return peopleList('amgLista', rows, emptyContent);
}

function listHeader() {
  const openChat = () => {
    closePanels();
    void chatAbre('amigos');
  };
  return html`
    <p class="am-hint">${adaptTextToControls('Para fazer amigos: toque numa casa do Mundo ou numa mensagem do Chat.')}</p>
    <button class="btn plain" @click=${openChat}>Conversar com os amigos</button>
  `;
}

const panel = makePanel({
  id: 'amigos',
  title: 'Amigos',
  icon: 'amigos',
  visitorAccess: true,
  isWide: true,
  headerContent: listHeader,
  draw: renderList,
});
portraitsDrawn.after(() => panel.refresh());
window.setInterval(() => {
  if (panel.isOpen() && !document.hidden && !AMG.isLoading) void amgCarrega();
}, FRIENDS_POLL_INTERVAL);
mwAtualiza.after((_result, id, changes) => {
  for (const item of AMG.rows ?? []) {
    if ('p' in item && item.p.id === id) Object.assign(item.p, changes);
  }
  panel.refresh();
});

HUD_BUTTONS.push({
  id: 'amBtn',
  label: 'Amigos',
  icon: 'amigos',
  onPress: amigosAbre,
  title: 'Amigos: pedidos de amizade e seus amigos',
  isShown: () => H2.on && !isTutorialOn(),
  badge: () => (acct.user ? badgeText(nov.pedidos) : 0),
});
