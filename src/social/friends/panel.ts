import './panel.css';
import { html, nothing } from 'lit-html';
import * as v from 'valibot';
import { rows } from '../../engine/core/outside';
import { closePanels, toast, tutorialOn } from '../../farm/page';
import { api, readReply, wordsOf } from '../../online/account/api';
import { acct } from '../../online/account/state';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { fitPaged, pageLine } from '../../shell/pages';
import { makePanel } from '../../shell/panels';
import { chatAbre, chatConversa } from '../chat/button';
import { facesDrawn, mwImg } from '../people/faces';
import { houseWords, nov } from '../people/news';
import { mwQuando } from '../people/words';
import { visitaAbrir, visitaPode } from '../visit/ask';
import { type Person, person } from '../wire';

const reply = v.object({ pedidos: rows(person), amigos: rows(person), enviados: rows(person) });
type Lists = v.InferOutput<typeof reply>;

const AMG = {
  lists: null as Lists | null,
  wrong: '',
  pedido: 0,
  /** whose button waits for an answer, and whose waits for a second press */
  busy: 0,
  armed: 0,
};

async function amgCarrega() {
  const nth = ++AMG.pedido;
  const answer = await api('GET', '/amigos');
  if (nth !== AMG.pedido) return;
  const lists = readReply(answer, reply);
  if (lists) Object.assign(AMG, { lists });
  else AMG.wrong = wordsOf(answer, 'Não deu para abrir. Tente de novo.');
  if (lists) nov.pedidos = lists.pedidos.filter(({ amigo }) => amigo !== 'sim').length;
  panel.refresh();
}

export function amigosAbre(): void {
  if (!acct.user) {
    toast('Entre numa conta para ter amigos: Menu › Sair › Conta, na tela inicial.');
    return;
  }
  Object.assign(AMG, { lists: null, wrong: '', busy: 0, armed: 0 });
  if (panel.open()) void amgCarrega();
}

async function ask(method: 'POST' | 'DELETE', p: Person) {
  AMG.busy = p.id;
  panel.refresh();
  const answer = await api(method, `/amigos/${p.id}`);
  Object.assign(AMG, { busy: 0, armed: 0 });
  if (!answer.ok) toast(wordsOf(answer, 'Não deu certo. Tente de novo.'));
  return answer;
}

async function accept(p: Person) {
  const { ok, data } = await ask('POST', p);
  if (ok && data.amigo === 'sim') {
    p.amigo = 'sim';
    nov.pedidos = Math.max(0, nov.pedidos - 1);
    toast(`Agora você e ${p.nick} são amigos!`);
  }
  panel.refresh();
}

async function remove(p: Person) {
  if (p.amigo === 'sim' && AMG.armed !== p.id) {
    AMG.armed = p.id;
    window.setTimeout(() => {
      if (AMG.armed === p.id) AMG.armed = 0;
      panel.refresh();
    }, 3000);
    panel.refresh();
    return;
  }
  const asked = p.amigo === 'pediu';
  const { ok } = await ask('DELETE', p);
  if (ok && AMG.lists) {
    if (asked) nov.pedidos = Math.max(0, nov.pedidos - 1);
    for (const list of Object.values(AMG.lists)) {
      const at = list.findIndex(({ id }) => id === p.id);
      if (at >= 0) list.splice(at, 1);
    }
  }
  panel.refresh();
}

const row = (p: Person, line: string, buttons: unknown, news = false) => html`
  <div class="am-row card ${news ? 'waits' : ''}">
    ${mwImg(p.nick, p.look)}
    <p><b>${p.nick}</b>${p.dev ? ' 👑' : nothing}<small>${line}</small></p>
    ${buttons}
  </div>
`;

const visit = (p: Person) =>
  p.casa && visitaPode()
    ? html`<button class="btn" @click=${() => {
        closePanels();
        void visitaAbrir(p.id, p.nick);
      }}>Visitar</button>`
    : nothing;

function waiting(p: Person) {
  if (p.amigo === 'sim') return row(p, `${houseWords(p)} · agora são amigos`, visit(p));
  const off = AMG.busy === p.id;
  return row(
    p,
    `${houseWords(p)} · quer ser seu amigo`,
    html`
      <button class="btn" ?disabled=${off} @click=${() => accept(p)}>Aceitar</button>
      <button class="btn plain" ?disabled=${off} @click=${() => remove(p)}>Recusar</button>
    `,
    true,
  );
}

function friend(p: Person) {
  const played = mwQuando(p.jogou, 'jogou');
  const write = () => {
    closePanels();
    void chatConversa(p);
  };
  return row(
    p,
    [houseWords(p), played].filter(Boolean).join(' · '),
    html`
      ${visit(p)}
      <button class="btn sun" title=${`Mandar mensagem só para ${p.nick}`} @click=${write}>Mensagem</button>
      <button class="btn plain small" aria-label="Desfazer amizade" ?disabled=${AMG.busy === p.id} @click=${() => remove(p)}>
        ${AMG.armed === p.id ? 'Certeza?' : '✕'}
      </button>
    `,
  );
}

const sent = (p: Person) =>
  row(
    p,
    `${houseWords(p)} · esperando resposta`,
    html`<button class="btn plain" ?disabled=${AMG.busy === p.id} @click=${() => remove(p)}>Cancelar</button>`,
  );

const part = (title: string, list: readonly Person[], line: (p: Person) => unknown) =>
  list.map((p, i) => (i ? line(p) : html`<div><h3>${title}</h3>${line(p)}</div>`));

function draw() {
  const { lists, wrong } = AMG;
  if (!lists) return html`<p class="none-here">${wrong || 'Carregando…'}</p>`;
  const { pedidos, amigos, enviados } = lists;
  const all = [
    ...part('Pedidos de amizade', pedidos, waiting),
    ...part('Seus amigos', amigos, friend),
    ...part('Pedidos que você mandou', enviados, sent),
  ];
  const page = fitPaged('amigos', all);
  const chat = () => {
    closePanels();
    void chatAbre('amigos');
  };
  return html`
    <div class="am-top">
      <p>Para fazer amigos: toque numa mensagem do Chat.</p>
      <button class="btn plain" @click=${chat}>Conversar com os amigos</button>
    </div>
    <div class="am-list" data-fit="amigos" data-held=${page.held ?? nothing}>
      ${
        all.length
          ? page.items
          : html`<div class="none-here">
              <p>Você ainda não tem amigos.</p>
              <p>Toque numa mensagem do <b>Chat</b> e em <b>Pedir amizade</b>.</p>
            </div>`
      }
    </div>
    ${pageLine('amigos', page)}
  `;
}

const panel = makePanel({ ...{ id: 'amigos', title: 'Amigos', icon: 'amigos', wide: true }, draw });
facesDrawn.after(() => panel.refresh());

HUD_BUTTONS.push({
  ...{ id: 'amBtn', label: 'Amigos', icon: 'amigos', press: amigosAbre },
  shown: () => !tutorialOn(),
  news: () => (acct.user ? nov.pedidos : 0),
});
