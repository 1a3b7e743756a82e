import * as v from 'valibot';
import { game, inPlay } from '../../engine/core/game';
import { later } from '../../engine/core/later';
import { rows, text, whole } from '../../engine/core/outside';
import { set } from '../../engine/core/set';
import { bannerWhenFree } from '../../engine/effects/banner';
import { sfx } from '../../engine/sound/sfx';
import { netMode } from '../../farm/deed';
import { helpOf } from '../../farm/help';
import { countOf } from '../../farm/items';
import { saveGame, toast, tutorialOn } from '../../farm/page';
import { api, readReply } from '../../online/account/api';
import { cloudKeeps } from '../../online/account/cloud';
import { playsHere } from '../../online/account/compare';
import { acct, cloud } from '../../online/account/state';
import { profile } from '../../shell/profile/profile';
import { countsAsPlayed, keptFarm, playerIsHere } from '../../shell/save-file';
import { visita } from '../visit/state';
import { AJUDAS, helpItem, unpacked } from '../wire';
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
  inPlay() &&
  !!acct.user &&
  !netMode() &&
  !visita.on &&
  !tutorialOn() &&
  playerIsHere() &&
  !cloud.busy; // the farm from another device may be about to take its place

/** Fetches what visitors have done for this farm. */
export async function ajudaBusca(now = false): Promise<void> {
  if (!ajudaPode() || look.busy || (!now && performance.now() - look.at < EVERY)) return;
  set(look, { busy: true, at: performance.now() });
  try {
    const answer = await api('GET', '/ajuda/pendentes');
    const itens = readReply(answer, reply)?.itens ?? [];
    const ids = readReply(answer, numbers)?.itens.map(({ id }) => id) ?? [];
    if (!ids.length || !(await playsHere()) || !ajudaPode()) return;
    const news = receive(itens);
    const kept = saveGame() || isHeld(itens);
    // what the help has set off is told first
    later(1.5, () => ajudaAviso(news));
    // goods and numbers lie on the server in one piece before it forgets the help: a browser that is killed
    // has lost what it kept last
    if (kept && (await cloudKeeps())) await api('POST', '/ajuda/entregue', { ids });
  } finally {
    look.busy = false;
  }
}

const knowing = v.object({ profile: v.object({ ajudaIds: known }) });

/**
 * A full device keeps nothing, and the farm goes to the server all the same. Where another page has gone on with it,
 * that one's goes there, without this help.
 */
function isHeld(itens: readonly { id: number }[]): boolean {
  const read = v.safeParse(knowing, keptFarm());
  const had = read.success ? read.output.profile.ajudaIds : [];
  return itens.every(({ id }) => had.includes(id));
}

interface News {
  /** who helped, by account, in the order of their help */
  names: Map<number, string>;
  /** how much came of each kind of help that has its own words */
  sums: Map<string, number>;
  /** what came of the others, by item */
  gains: Gains;
  /** something lies in the backpack now */
  goods: boolean;
}

/** Lays help that is new on the farm. */
function receive(itens: readonly v.InferOutput<typeof received>[]): News {
  const news: News = { names: new Map(), sums: new Map(), gains: {}, goods: false };
  const read = v.safeParse(known, profile.ajudaIds);
  const had = new Set(read.success ? read.output : []);
  for (const item of itens) {
    if (had.has(item.id)) continue;
    had.add(item.id);
    const [kind = ''] = unpacked(item) ?? [];
    const byItem = helpOf(kind)?.told === 'goods';
    const gains = byItem ? news.gains : {};
    const n = ajAplica(item, gains);
    if (!n) continue;
    if (!byItem) news.sums.set(kind, (news.sums.get(kind) ?? 0) + n);
    if (Object.keys(gains).length) news.goods = true;
    if (!news.names.has(item.de)) news.names.set(item.de, item.nick);
  }
  profile.ajudaIds = [...had].slice(-REMEMBERED);
  countsAsPlayed();
  return news;
}

// --- telling the player ---

function title([first = '', second = '', ...more]: readonly string[]) {
  const who = more.length
    ? `${first} e mais ${more.length + 1} ajudaram`
    : second
      ? `${first} e ${second} ajudaram`
      : `${first} ajudou`;
  return `${who} na sua fazenda!`;
}

function ajudaAviso({ names, sums, gains, goods }: News) {
  const parts: string[] = [];
  const { madeira = 0, pedra = 0, ...others } = gains;
  for (const [k, n] of Object.entries({ madeira, pedra, ...others })) {
    if (n) parts.push(`+${countOf(n, k)}`);
  }
  for (const kind of new Set([...Object.keys(AJUDAS), ...sums.keys()])) {
    const n = sums.get(kind);
    const told = helpOf(kind)?.told;
    if (n && told && told !== 'goods') parts.push(told(n));
  }
  if (!parts.length || !names.size) return;
  bannerWhenFree(title([...names.values()]), parts.join(' · '));
  sfx.level();
  if (!goods) return;
  later(2.6, () => {
    if (game.state === 'playing') toast('O que fizeram para você já está na sua mochila.');
  });
}

window.setInterval(() => void ajudaBusca(), 15_000);
