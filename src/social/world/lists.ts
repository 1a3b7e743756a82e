import { html, nothing } from 'lit-html';
import * as v from 'valibot';
import { integer, listSkippingInvalid, orDefault } from '../../engine/core/schemas';
import { toast } from '../../farm/page';
import { api, errorMessageOf, readReply } from '../../online/account/api';
import { adaptTextToControls } from '../../shell/words';
import { FRIENDS_POLL_INTERVAL, friendListsSchema, friendRows } from '../people/friends';
import { mwBtAmigo } from '../people/friendship';
import { MW_CASA_NOME, nov } from '../people/news';
import { mwBtVisitar, mwLinha } from '../people/row';
import { mwHoje, mwHora, mwQuando } from '../people/times';
import { type Person, personSchema } from '../wire';
import { loadList, mwListaAbre, removeFromList } from './list';
import { MUNDO, redrawWorldScreen } from './state';

const countWithNoun = (count: number, noun: string) => `${count} ${noun}${count === 1 ? '' : 's'}`;

// --- visits to the player's farm ---

const visitsSchema = v.object({
  curtidas: orDefault(integer(), 0),
  visitas: listSkippingInvalid(personSchema),
});

/** New state of the switch "Aberta para visitas" while its request is running; otherwise null. */
let requestedFarmOpenState: boolean | null = null;

/** Opens or closes the player's farm for visitors. */
async function mwChave(isOpen: boolean) {
  requestedFarmOpenState = isOpen;
  redrawWorldScreen();
  const reply = await api('PUT', '/mundo/privacidade', { aberta: isOpen });
  requestedFarmOpenState = null;
  const isOpenNow = readReply(reply, v.object({ aberta: v.boolean() }))?.aberta;
  if (isOpenNow === undefined) toast(errorMessageOf(reply));
  else {
    if (MUNDO.worldData) MUNDO.worldData.eu.aberta = isOpenNow;
    toast(
      isOpenNow
        ? 'Sua fazenda está aberta: os outros podem visitar.'
        : 'Sua fazenda saiu do Mundo: ninguém pode visitar.',
    );
  }
  redrawWorldScreen();
}

function visitsHeader() {
  const ownStats = MUNDO.worldData?.eu;
  const isOpen = requestedFarmOpenState ?? ownStats?.aberta !== false;
  return html`
    <p id="mwCurT">♥ ${countWithNoun(ownStats?.curtidas ?? 0, 'curtida')}</p>
    <button class="mw-switch" role="switch" aria-checked=${isOpen} ?disabled=${requestedFarmOpenState !== null} @click=${() => mwChave(!isOpen)}>
      Aberta para visitas<i></i>
    </button>
  `;
}

function visitRow(person: Person) {
  const visitTime = mwHoje(person.em) ? `hoje às ${mwHora(person.em)}` : mwQuando(person.em);
  const details = html`
    visitou ${visitTime}${person.curtiu ? html` · <em>♥ curtiu</em>` : nothing}${person.novo ? html`<span class="tag">novo</span>` : nothing}
  `;
  return mwLinha(person, details, html`${mwBtVisitar(person)}${mwBtAmigo(person)}`, person.novo);
}

/** Opens the list of people who have visited the player's farm. */
export async function mwVisitas(): Promise<void> {
  const list = mwListaAbre('Quem visitou a sua fazenda', 'pegadas', visitsHeader);
  list.emptyContent = html`
    <p>Ninguém visitou ainda.</p>
    <p>Quando alguém passar na sua fazenda, aparece aqui.</p>
  `;
  const data = await loadList(list, '/mundo/visitas', visitsSchema);
  if (!data) return;
  nov.visitasNovas = 0;
  if (MUNDO.worldData) MUNDO.worldData.eu.curtidas = data.curtidas;
  list.rows = data.visitas.map((person) => ({ p: person, html: () => visitRow(person) }));
  redrawWorldScreen();
}

// --- friends ---

/** Opens the list of friends. */
export async function mwAmigos(): Promise<void> {
  const list = mwListaAbre('Amigos', 'amigos');
  list.emptyContent = html`
    <p>Você ainda não tem amigos no Mundo.</p>
    <p>${adaptTextToControls('Toque numa casa do mapa e em')} <b>Pedir amizade</b>.</p>
  `;
  const loadFriends = async () => {
    const data = await loadList(list, '/amigos', friendListsSchema);
    if (!data) return;
    list.rows = friendRows(data, { alwaysConfirm: true, onRemoved: removeFromList });
    redrawWorldScreen();
  };
  const timer = window.setInterval(() => {
    if (MUNDO.shownList !== list) window.clearInterval(timer);
    else if (!document.hidden) void loadFriends();
  }, FRIENDS_POLL_INTERVAL);
  await loadFriends();
}

// --- ranking ---

const rankingSchema = v.object({
  eu: orDefault(v.object({ pos: orDefault(integer(), 0) }), { pos: 0 }),
  top: listSkippingInvalid(personSchema),
});

interface Ranking {
  tabLabel: string;
  describe(person: Person): string;
  /** text for a player who isn't in the ranking */
  unrankedText: string;
  emptyContent: unknown;
}

/** The rankings, by the name that the server gives them. */
const MW_RANK = {
  nivel: {
    tabLabel: 'Nível',
    describe: ({ valor: value, casa: houseLevel }) =>
      [`Nível ${value}`, MW_CASA_NOME[houseLevel]].filter(Boolean).join(' · '),
    unrankedText: '',
    emptyContent: 'Ainda não tem fazendeiros no Mundo.',
  },
  curtidas: {
    tabLabel: 'Curtidas',
    describe: ({ valor: value }) => `♥ ${countWithNoun(value, 'curtida')}`,
    unrankedText: 'Você ainda não tem curtidas',
    emptyContent: 'Ninguém recebeu curtida ainda.',
  },
  ajudas: {
    tabLabel: 'Ajuda',
    describe: ({ valor: value }) => `${countWithNoun(value, 'ajuda')} nesta semana`,
    unrankedText: 'Ajude numa fazenda: conta quando o dono receber',
    emptyContent: html`
      <p>Ninguém ajudou nesta semana ainda.</p>
      <p>Visite uma fazenda e ajude a colher: você aparece aqui quando o dono receber.</p>
    `,
  },
} satisfies Record<string, Ranking>;
type RankingKind = keyof typeof MW_RANK;

function rankingRow(rankingKind: RankingKind, person: Person, rank: number) {
  const description = MW_RANK[rankingKind].describe(person);
  const details = person.eu ? html`${description}<span class="tag">você</span>` : description;
  return mwLinha(person, details, mwBtVisitar(person), person.eu, rank);
}

/** Opens a ranking of all players. */
export async function mwRanking(rankingKind: RankingKind = 'nivel'): Promise<void> {
  let ownRankText = '';
  const renderTabs = () => html`
    <nav class="mw-tabs">
      ${(Object.keys(MW_RANK) as RankingKind[]).map(
        (tabRankingKind) => html`
          <button class="tab ${tabRankingKind === rankingKind ? 'on' : ''}" aria-pressed=${tabRankingKind === rankingKind} @click=${() => mwRanking(tabRankingKind)}>
            ${MW_RANK[tabRankingKind].tabLabel}
          </button>
        `,
      )}
    </nav>
    <p id="mwVoce">${ownRankText}</p>
  `;
  const list = mwListaAbre('Melhores fazendeiros', 'trofeu', renderTabs);
  list.emptyContent = MW_RANK[rankingKind].emptyContent;
  const data = await loadList(list, `/mundo/ranking?tipo=${rankingKind}`, rankingSchema);
  if (!data) return;
  const { pos: ownRank } = data.eu;
  const likeCount = MUNDO.worldData?.eu.curtidas ?? 0;
  if (ownRank) ownRankText = `Você: ${ownRank}º lugar`;
  // the server ranks only the first 1000 players: in the ranking by likes, anybody else sees their number of likes
  else if (rankingKind === 'curtidas' && likeCount)
    ownRankText = `Você: ${countWithNoun(likeCount, 'curtida')}`;
  else ownRankText = MW_RANK[rankingKind].unrankedText;
  list.rows = data.top.map((person, i) => ({
    p: person,
    html: () => rankingRow(rankingKind, person, i + 1),
  }));
  redrawWorldScreen();
}
