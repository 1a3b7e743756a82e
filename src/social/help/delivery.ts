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
    /** ids of the help that was received, oldest first */
    ajudaIds?: number[];
  }
}

/** Minimum interval between two requests for new help, in ms. */
const EVERY = 90_000;
/** Number of ids that are remembered: more than can wait on the server at once. */
const REMEMBERED = 600;

const received = v.object({ ...helpItem.entries, id: whole(1), de: whole(1), nick: text(40) });
const reply = v.object({ itens: rows(received) });
/** Ids of all help in the response. Entries that can't be read are confirmed, too, so that the server forgets them. */
const numbers = v.object({ itens: rows(v.object({ id: whole(1) })) });
const known = rows(whole(1));

const look = { busy: false, at: Number.NEGATIVE_INFINITY };

/** True if the player's own farm is loaded, and the player is there to be told of the help. */
const ajudaPode = () =>
  inPlay() &&
  !!acct.user &&
  !netMode() &&
  !visita.on &&
  !tutorialOn() &&
  playerIsHere() &&
  !cloud.busy; // the farm may be about to be replaced by the one from another device

/** Fetches and applies the help that visitors have given to this farm. */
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
    // after the messages that the help itself causes
    later(1.5, () => ajudaAviso(news));
    // Confirm only when the server has the farm with the goods and the ids of the help: a browser that is killed may
    // lose what it stored last.
    if (kept && (await cloudKeeps())) await api('POST', '/ajuda/entregue', { ids });
  } finally {
    look.busy = false;
  }
}

const knowing = v.object({ profile: v.object({ ajudaIds: known }) });

/**
 * True if the farm that would be uploaded now includes this help. That holds on a device whose storage is full, because
 * the farm is uploaded from memory; it doesn't if another tab has played on with the farm.
 */
function isHeld(itens: readonly { id: number }[]): boolean {
  const read = v.safeParse(knowing, keptFarm());
  const had = read.success ? read.output.profile.ajudaIds : [];
  return itens.every(({ id }) => had.includes(id));
}

interface News {
  /** names of the helpers by account id, in the order of their help */
  names: Map<number, string>;
  /** yield of each kind of help that has its own text */
  sums: Map<string, number>;
  /** yield of all other help, by item */
  gains: Gains;
  /** there are new goods in the backpack */
  goods: boolean;
}

/** Applies help that hasn't been received before. */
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
