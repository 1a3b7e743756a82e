import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { later } from '../../engine/core/later';
import { rows, text, whole } from '../../engine/core/outside';
import { plural } from '../../engine/core/texts';
import { bannerWhenFree } from '../../engine/effects/banner';
import { sfx } from '../../engine/sound/sfx';
import { netMode } from '../../farm/deed';
import { countOf } from '../../farm/items';
import { saveGame, toast, tutorialOn } from '../../farm/page';
import { api, readReply } from '../../online/account/api';
import { cloudPush } from '../../online/account/cloud';
import { acct } from '../../online/account/state';
import { profile } from '../../shell/profile/profile';
import { countsAsPlayed } from '../../shell/save-file';
import { visita } from '../visit/state';
import { type HelpItem, helpItem } from '../wire';
import { ajAplica, type Gains } from './apply';

declare module '../../shell/profile/profile' {
  interface Profile {
    /** the numbers of the help that has come, the oldest first */
    ajudaIds?: number[];
  }
}

/** Milliseconds between two looks, and how many numbers are remembered: more than can wait at once. */
const EVERY = 90_000;
const REMEMBERED = 600;

const received = v.object({ ...helpItem.entries, id: whole(1), de: whole(1), nick: text(40) });
const reply = v.object({ itens: rows(received) });
/** What can't be read is done with, too, if it has a number. */
const numbers = v.object({ itens: rows(v.object({ id: whole(1) })) });
const known = rows(whole(1));

const look = { busy: false, at: Number.NEGATIVE_INFINITY };

/** The farm on show is the player's own, and he is there to hear of it. */
const ajudaPode = () =>
  (game.state === 'playing' || game.state === 'panel') &&
  !!acct.user &&
  !netMode() &&
  !visita.on &&
  !visita.troca &&
  !tutorialOn();

/** Fetches what visitors have done for this farm. */
export async function ajudaBusca(now = false): Promise<void> {
  if (!ajudaPode() || look.busy || (!now && performance.now() - look.at < EVERY)) return;
  Object.assign(look, { busy: true, at: performance.now() });
  try {
    const answer = await api('GET', '/ajuda/pendentes');
    const itens = readReply(answer, reply)?.itens ?? [];
    const ids = readReply(answer, numbers)?.itens.map(({ id }) => id) ?? [];
    if (!ids.length || !ajudaPode()) return;
    const news = receive(itens);
    // goods and numbers are stored in one piece, before the server forgets the help
    if (saveGame() && (await api('POST', '/ajuda/entregue', { ids })).ok) {
      void cloudPush({ always: true });
    }
    // what the help has set off is told first
    later(1.5, () => ajudaAviso(news));
  } finally {
    look.busy = false;
  }
}

interface News {
  /** who helped, by account, in the order of their help */
  names: Map<number, string>;
  /** how much came of each kind of help */
  sums: Partial<Record<HelpItem['t'], number>>;
  /** what came from the woods, the mine and the pond, by item */
  gains: Gains;
}

/** Help whose goods are told one by one; of the others it is told how much was done. */
const GOODS: readonly HelpItem['t'][] = ['arvore', 'pedra', 'minerio', 'peixe'];

/** Lays help that is new on the farm. */
function receive(itens: readonly v.InferOutput<typeof received>[]): News {
  const news: News = { names: new Map(), sums: {}, gains: {} };
  const read = v.safeParse(known, profile.ajudaIds);
  const had = new Set(read.success ? read.output : []);
  for (const item of itens) {
    if (had.has(item.id)) continue;
    had.add(item.id);
    const n = ajAplica(item, GOODS.includes(item.t) ? news.gains : {});
    if (!n) continue;
    news.sums[item.t] = (news.sums[item.t] ?? 0) + n;
    if (!news.names.has(item.de)) news.names.set(item.de, item.nick);
  }
  profile.ajudaIds = [...had].slice(-REMEMBERED);
  countsAsPlayed();
  return news;
}

// --- telling the player ---

const DONE: Partial<Record<HelpItem['t'], (n: number) => string>> = {
  colher: (n) => plural(n, 'colhido', 'colhidos'),
  coletar: (n) => plural(n, 'produto dos bichos', 'produtos dos bichos'),
  regar: (n) => plural(n, 'canteiro regado', 'canteiros regados'),
  plantar: (n) => plural(n, 'semente plantada', 'sementes plantadas'),
  racao: (n) => plural(n, 'cocho com ração', 'cochos com ração'),
  obra: (n) => (n > 1 ? `${n} obras adiantadas` : 'obra adiantada'),
};

function title([first = '', second = '', ...more]: readonly string[]) {
  const who = more.length
    ? `${first} e mais ${more.length + 1} ajudaram`
    : second
      ? `${first} e ${second} ajudaram`
      : `${first} ajudou`;
  return `${who} na sua fazenda!`;
}

function ajudaAviso({ names, sums, gains }: News) {
  const parts: string[] = [];
  const { madeira = 0, pedra = 0, ...others } = gains;
  for (const [k, n] of Object.entries({ madeira, pedra, ...others })) {
    if (n) parts.push(`+${countOf(n, k)}`);
  }
  for (const [t, words] of Object.entries(DONE)) {
    const n = sums[t as HelpItem['t']];
    if (n) parts.push(words(n));
  }
  if (!parts.length || !names.size) return;
  bannerWhenFree(title([...names.values()]), parts.join(' · '));
  sfx.level();
  if (!GOODS.concat('colher', 'coletar').some((t) => sums[t])) return;
  later(2.6, () => {
    if (game.state === 'playing') toast('O que fizeram para você já está na sua mochila.');
  });
}

window.setInterval(() => void ajudaBusca(), 15_000);
