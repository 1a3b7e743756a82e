import { html, nothing } from 'lit-html';
import * as v from 'valibot';
import { integer, lenientList, orDefault } from '../../engine/core/outside';
import { toast } from '../../farm/page';
import { api, messageOf, readReply } from '../../online/account/api';
import { textForControls } from '../../shell/words';
import { FRIENDS_POLL_INTERVAL, friendItems, friendListsSchema } from '../people/friends';
import { mwBtAmigo } from '../people/friendship';
import { MW_CASA_NOME, nov } from '../people/news';
import { mwBtVisitar, mwLinha } from '../people/row';
import { mwHoje, mwHora, mwQuando } from '../people/words';
import { type Person, personSchema } from '../wire';
import { loadList, mwListaAbre, removeFromList } from './list';
import { MUNDO, redrawWorld } from './state';

const countText = (n: number, one: string) => `${n} ${one}${n === 1 ? '' : 's'}`;

// --- visits to the player's farm ---

const visitsSchema = v.object({
  curtidas: orDefault(integer(), 0),
  visitas: lenientList(personSchema),
});

/** New state of the switch while the server hasn't answered yet; otherwise null. */
let pendingSwitch: boolean | null = null;

async function mwChave(open: boolean) {
  pendingSwitch = open;
  redrawWorld();
  const answer = await api('PUT', '/mundo/privacidade', { aberta: open });
  pendingSwitch = null;
  const now = readReply(answer, v.object({ aberta: v.boolean() }))?.aberta;
  if (now === undefined) toast(messageOf(answer));
  else {
    if (MUNDO.dados) MUNDO.dados.eu.aberta = now;
    toast(
      now
        ? 'Sua fazenda está aberta: os outros podem visitar.'
        : 'Sua fazenda saiu do Mundo: ninguém pode visitar.',
    );
  }
  redrawWorld();
}

function visitsHeader() {
  const eu = MUNDO.dados?.eu;
  const open = pendingSwitch ?? eu?.aberta !== false;
  return html`
    <p id="mwCurT">♥ ${countText(eu?.curtidas ?? 0, 'curtida')}</p>
    <button class="mw-switch" role="switch" aria-checked=${open} ?disabled=${pendingSwitch !== null} @click=${() => mwChave(!open)}>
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
  const list = mwListaAbre('Quem visitou a sua fazenda', 'pegadas', visitsHeader);
  list.vazio = html`
    <p>Ninguém visitou ainda.</p>
    <p>Quando alguém passar na sua fazenda, aparece aqui.</p>
  `;
  const read = await loadList(list, '/mundo/visitas', visitsSchema);
  if (!read) return;
  nov.visitasNovas = 0;
  if (MUNDO.dados) MUNDO.dados.eu.curtidas = read.curtidas;
  list.itens = read.visitas.map((p) => ({ p, html: () => visitRow(p) }));
  redrawWorld();
}

// --- friends ---

export async function mwAmigos(): Promise<void> {
  const list = mwListaAbre('Amigos', 'amigos');
  list.vazio = html`
    <p>Você ainda não tem amigos no Mundo.</p>
    <p>${textForControls('Toque numa casa do mapa e em')} <b>Pedir amizade</b>.</p>
  `;
  const load = async () => {
    const read = await loadList(list, '/amigos', friendListsSchema);
    if (!read) return;
    list.itens = friendItems(read, { sure: true, gone: removeFromList });
    redrawWorld();
  };
  const timer = window.setInterval(() => {
    if (MUNDO.lista !== list) window.clearInterval(timer);
    else if (!document.hidden) void load();
  }, FRIENDS_POLL_INTERVAL);
  await load();
}

// --- ranking ---

const rankingSchema = v.object({
  eu: orDefault(v.object({ pos: orDefault(integer(), 0) }), { pos: 0 }),
  top: lenientList(personSchema),
});

interface Ranking {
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
    line: ({ valor }) => `♥ ${countText(valor, 'curtida')}`,
    none: 'Você ainda não tem curtidas',
    vazio: 'Ninguém recebeu curtida ainda.',
  },
  ajudas: {
    aba: 'Ajuda',
    line: ({ valor }) => `${countText(valor, 'ajuda')} nesta semana`,
    none: 'Ajude numa fazenda para entrar',
    vazio: html`
      <p>Ninguém ajudou nesta semana ainda.</p>
      <p>Visite uma fazenda e ajude a colher: você aparece aqui.</p>
    `,
  },
} satisfies Record<string, Ranking>;
type RankingKind = keyof typeof MW_RANK;

function rankingRow(kind: RankingKind, p: Person, place: number) {
  const words = MW_RANK[kind].line(p);
  const line = p.eu ? html`${words}<span class="tag">você</span>` : words;
  return mwLinha(p, line, mwBtVisitar(p), p.eu, place);
}

export async function mwRanking(kind: RankingKind = 'nivel'): Promise<void> {
  let myPlace = '';
  const top = () => html`
    <nav class="mw-tabs">
      ${(Object.keys(MW_RANK) as RankingKind[]).map(
        (one) => html`
          <button class="tab ${one === kind ? 'on' : ''}" aria-pressed=${one === kind} @click=${() => mwRanking(one)}>
            ${MW_RANK[one].aba}
          </button>
        `,
      )}
    </nav>
    <p id="mwVoce">${myPlace}</p>
  `;
  const list = mwListaAbre('Melhores fazendeiros', 'trofeu', top);
  list.vazio = MW_RANK[kind].vazio;
  const read = await loadList(list, `/mundo/ranking?tipo=${kind}`, rankingSchema);
  if (!read) return;
  const { pos } = read.eu;
  const likes = MUNDO.dados?.eu.curtidas ?? 0;
  if (pos) myPlace = `Você: ${pos}º lugar`;
  // not among those that the server ranks
  else if (kind === 'curtidas' && likes) myPlace = `Você: ${countText(likes, 'curtida')}`;
  else myPlace = MW_RANK[kind].none;
  list.itens = read.top.map((p, i) => ({ p, html: () => rankingRow(kind, p, i + 1) }));
  redrawWorld();
}
