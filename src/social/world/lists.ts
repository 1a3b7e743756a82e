import { html, nothing } from 'lit-html';
import * as v from 'valibot';
import { or, rows, whole } from '../../engine/core/outside';
import { toast } from '../../farm/page';
import { api, readReply, wordsOf } from '../../online/account/api';
import { forHands } from '../../shell/words';
import { FRIENDS_EVERY, friendItems, friendLists } from '../people/friends';
import { mwBtAmigo } from '../people/friendship';
import { MW_CASA_NOME, nov } from '../people/news';
import { mwBtVisitar, mwLinha } from '../people/row';
import { mwHoje, mwHora, mwQuando } from '../people/words';
import { type Person, person } from '../wire';
import { mwListaAbre, mwListaPede, mwListaTira } from './list';
import { MUNDO, mwDesenha } from './state';

const many = (n: number, one: string) => `${n} ${one}${n === 1 ? '' : 's'}`;

// --- visits to the player's farm ---

const visits = v.object({ curtidas: or(whole(), 0), visitas: rows(person) });

/** New state of the switch while the server hasn't answered yet; otherwise null. */
let wanted: boolean | null = null;

async function mwChave(open: boolean) {
  wanted = open;
  mwDesenha();
  const answer = await api('PUT', '/mundo/privacidade', { aberta: open });
  wanted = null;
  const now = readReply(answer, v.object({ aberta: v.boolean() }))?.aberta;
  if (now === undefined) toast(wordsOf(answer));
  else {
    if (MUNDO.dados) MUNDO.dados.eu.aberta = now;
    toast(
      now
        ? 'Sua fazenda está aberta: os outros podem visitar.'
        : 'Sua fazenda saiu do Mundo: ninguém pode visitar.',
    );
  }
  mwDesenha();
}

function visitsTop() {
  const eu = MUNDO.dados?.eu;
  const open = wanted ?? eu?.aberta !== false;
  return html`
    <p id="mwCurT">♥ ${many(eu?.curtidas ?? 0, 'curtida')}</p>
    <button class="mw-switch" role="switch" aria-checked=${open} ?disabled=${wanted !== null} @click=${() => mwChave(!open)}>
      Aberta para visitas<i></i>
    </button>
  `;
}

function visitRow(p: Person) {
  const when = mwHoje(p.em) ? `hoje às ${mwHora(p.em)}` : mwQuando(p.em);
  const line = html`
    visitou ${when}${p.curtiu ? html` · <em>♥ curtiu</em>` : nothing}${p.novo ? html`<span class="tag">novo</span>` : nothing}
  `;
  return mwLinha(p, line, html`${mwBtVisitar(p)}${mwBtAmigo(p)}`, p.novo);
}

export async function mwVisitas(): Promise<void> {
  const list = mwListaAbre('Quem visitou a sua fazenda', 'pegadas', visitsTop);
  list.vazio = html`
    <p>Ninguém visitou ainda.</p>
    <p>Quando alguém passar na sua fazenda, aparece aqui.</p>
  `;
  const read = await mwListaPede(list, '/mundo/visitas', visits);
  if (!read) return;
  nov.visitasNovas = 0;
  if (MUNDO.dados) MUNDO.dados.eu.curtidas = read.curtidas;
  list.itens = read.visitas.map((p) => ({ p, html: () => visitRow(p) }));
  mwDesenha();
}

// --- friends ---

export async function mwAmigos(): Promise<void> {
  const list = mwListaAbre('Amigos', 'amigos');
  list.vazio = html`
    <p>Você ainda não tem amigos no Mundo.</p>
    <p>${forHands('Toque numa casa do mapa e em')} <b>Pedir amizade</b>.</p>
  `;
  const load = async () => {
    const read = await mwListaPede(list, '/amigos', friendLists);
    if (!read) return;
    list.itens = friendItems(read, { sure: true, gone: mwListaTira });
    mwDesenha();
  };
  const timer = window.setInterval(() => {
    if (MUNDO.lista !== list) window.clearInterval(timer);
    else if (!document.hidden) void load();
  }, FRIENDS_EVERY);
  await load();
}

// --- ranking ---

const ranking = v.object({
  eu: or(v.object({ pos: or(whole(), 0) }), { pos: 0 }),
  top: rows(person),
});

interface Rank {
  aba: string;
  line(p: Person): string;
  /** text for a player who isn't in the ranking */
  none: string;
  vazio: unknown;
}

const MW_RANK = {
  nivel: {
    aba: 'Nível',
    line: ({ valor, casa }) => [`Nível ${valor}`, MW_CASA_NOME[casa]].filter(Boolean).join(' · '),
    none: '',
    vazio: 'Ainda não tem fazendeiros no Mundo.',
  },
  curtidas: {
    aba: 'Curtidas',
    line: ({ valor }) => `♥ ${many(valor, 'curtida')}`,
    none: 'Você ainda não tem curtidas',
    vazio: 'Ninguém recebeu curtida ainda.',
  },
  ajudas: {
    aba: 'Ajuda',
    line: ({ valor }) => `${many(valor, 'ajuda')} nesta semana`,
    none: 'Ajude numa fazenda para entrar',
    vazio: html`
      <p>Ninguém ajudou nesta semana ainda.</p>
      <p>Visite uma fazenda e ajude a colher: você aparece aqui.</p>
    `,
  },
} satisfies Record<string, Rank>;
type Kind = keyof typeof MW_RANK;

function rankRow(kind: Kind, p: Person, place: number) {
  const words = MW_RANK[kind].line(p);
  const line = p.eu ? html`${words}<span class="tag">você</span>` : words;
  return mwLinha(p, line, mwBtVisitar(p), p.eu, place);
}

export async function mwRanking(kind: Kind = 'nivel'): Promise<void> {
  let mine = '';
  const top = () => html`
    <nav class="mw-tabs">
      ${(Object.keys(MW_RANK) as Kind[]).map(
        (one) => html`
          <button class="tab ${one === kind ? 'on' : ''}" aria-pressed=${one === kind} @click=${() => mwRanking(one)}>
            ${MW_RANK[one].aba}
          </button>
        `,
      )}
    </nav>
    <p id="mwVoce">${mine}</p>
  `;
  const list = mwListaAbre('Melhores fazendeiros', 'trofeu', top);
  list.vazio = MW_RANK[kind].vazio;
  const read = await mwListaPede(list, `/mundo/ranking?tipo=${kind}`, ranking);
  if (!read) return;
  const { pos } = read.eu;
  const likes = MUNDO.dados?.eu.curtidas ?? 0;
  if (pos) mine = `Você: ${pos}º lugar`;
  // not among those that the server ranks
  else if (kind === 'curtidas' && likes) mine = `Você: ${many(likes, 'curtida')}`;
  else mine = MW_RANK[kind].none;
  list.itens = read.top.map((p, i) => ({ p, html: () => rankRow(kind, p, i + 1) }));
  mwDesenha();
}
