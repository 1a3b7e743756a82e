import './panel.css';
import { html } from 'lit-html';
import { set } from '../../engine/core/set';
import { closePanels, toast, tutorialOn } from '../../farm/page';
import { api, messageOf, readReply } from '../../online/account/api';
import { acct } from '../../online/account/state';
import { HOW_TO_SIGN_IN } from '../../online/home/ways';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { H2 } from '../../shell/layout';
import { pager } from '../../shell/pages';
import { makePanel } from '../../shell/panels';
import { textForControls } from '../../shell/words';
import { chatAbre, chatConversa } from '../chat/button';
import { facesDrawn } from '../people/faces';
import { FRIENDS_POLL_INTERVAL, friendItems, friendListsSchema } from '../people/friends';
import { mwAtualiza } from '../people/friendship';
import { type PeopleRow, peopleList, removePerson } from '../people/list';
import { badgeText, nov } from '../people/news';
import type { Person } from '../wire';

const AMG = {
  itens: null as PeopleRow[] | null,
  wrong: '',
  /** number of the latest request, and whether it is still running */
  pedido: 0,
  espera: false,
};

async function amgCarrega() {
  const requestNumber = ++AMG.pedido;
  AMG.espera = true;
  const answer = await api('GET', '/amigos');
  if (requestNumber !== AMG.pedido) return;
  AMG.espera = false;
  const lists = readReply(answer, friendListsSchema);
  if (lists) {
    const write = (p: Person) => {
      closePanels();
      void chatConversa(p);
    };
    AMG.itens = friendItems(lists, { leave: closePanels, write, sure: false, gone: removeRow });
  } else AMG.wrong = messageOf(answer, 'Não deu para abrir. Tente de novo.');
  panel.refresh();
}

export function amigosAbre(): void {
  if (!acct.user) {
    toast(`Entre numa conta para ter amigos: ${HOW_TO_SIGN_IN}`);
    return;
  }
  set(AMG, { itens: null, wrong: '' });
  pager.amgLista = 0;
  if (panel.open()) void amgCarrega();
}

function removeRow(p: Person) {
  AMG.itens = removePerson(AMG.itens ?? [], p);
  panel.refresh();
}

function drawList() {
  const { itens, wrong } = AMG;
  if (!itens) return html`<p class="none-here">${wrong || 'Carregando…'}</p>`;
  const empty = html`
    <p>Você ainda não tem amigos.</p>
    <p>${textForControls('Toque')} numa casa do <b>Mundo</b> ou numa mensagem do <b>Chat</b> e em <b>Pedir amizade</b>.</p>
  `;
  return peopleList('amgLista', itens, empty);
}

function listHeader() {
  const chat = () => {
    closePanels();
    void chatAbre('amigos');
  };
  return html`
    <p class="am-hint">${textForControls('Para fazer amigos: toque numa casa do Mundo ou numa mensagem do Chat.')}</p>
    <button class="btn plain" @click=${chat}>Conversar com os amigos</button>
  `;
}

const panel = makePanel({
  id: 'amigos',
  title: 'Amigos',
  icon: 'amigos',
  visit: true,
  wide: true,
  head: listHeader,
  draw: drawList,
});
facesDrawn.after(() => panel.refresh());
window.setInterval(() => {
  if (panel.isOpen() && !document.hidden && !AMG.espera) void amgCarrega();
}, FRIENDS_POLL_INTERVAL);
mwAtualiza.after((_done, id, news) => {
  for (const item of AMG.itens ?? []) {
    if ('p' in item && item.p.id === id) Object.assign(item.p, news);
  }
  panel.refresh();
});

HUD_BUTTONS.push({
  id: 'amBtn',
  label: 'Amigos',
  icon: 'amigos',
  press: amigosAbre,
  title: 'Amigos: pedidos de amizade e seus amigos',
  shown: () => H2.on && !tutorialOn(),
  news: () => (acct.user ? badgeText(nov.pedidos) : 0),
});
