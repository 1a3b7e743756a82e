import * as v from 'valibot';
import { game, inPlay } from '../../engine/core/game';
import { runLater } from '../../engine/core/later';
import { integer, lenientList, text } from '../../engine/core/outside';
import { set } from '../../engine/core/set';
import { bannerWhenFree } from '../../engine/effects/banner';
import { sfx } from '../../engine/sound/sfx';
import { netMode } from '../../farm/deed';
import { findHelp } from '../../farm/help';
import { itemCountText } from '../../farm/items';
import { saveGame, toast, tutorialOn } from '../../farm/page';
import { api, readReply } from '../../online/account/api';
import { uploadNow } from '../../online/account/cloud';
import { isFarmUpToDate } from '../../online/account/compare';
import { acct, cloud } from '../../online/account/state';
import { profile } from '../../shell/profile/profile';
import { isPlayerHere, keptFarm, markPlayed } from '../../shell/save-file';
import { visita } from '../visit/state';
import { decodeHelp, HELP_KEYS, helpItemSchema } from '../wire';
import { ajAplica, type Gains } from './apply';

declare module '../../shell/profile/profile' {
  interface Profile {
    /** ids of the help that was received, oldest first */
    ajudaIds?: number[];
  }
}

/** Minimum interval between two requests for new help, in ms. */
const POLL_INTERVAL = 90_000;
/** Number of ids that are remembered: more than can wait on the server at once. */
const MAX_REMEMBERED_IDS = 600;

const receivedHelpSchema = v.object({
  ...helpItemSchema.entries,
  id: integer(1),
  de: integer(1),
  nick: text(40),
});
const replySchema = v.object({ itens: lenientList(receivedHelpSchema) });
/** Ids of all help in the response. Entries that can't be read are confirmed, too, so that the server forgets them. */
const idsSchema = v.object({ itens: lenientList(v.object({ id: integer(1) })) });
const knownIdsSchema = lenientList(integer(1));

const lastRequest = { busy: false, at: Number.NEGATIVE_INFINITY };

/** True if the player's own farm is loaded, and the player is there to be told of the help. */
const ajudaPode = () =>
  inPlay() &&
  !!acct.user &&
  !netMode() &&
  !visita.on &&
  !tutorialOn() &&
  isPlayerHere() &&
  !cloud.busy; // the farm may be about to be replaced by the one from another device

/** Fetches and applies the help that visitors have given to this farm. */
export async function ajudaBusca(now = false): Promise<void> {
  if (
    !ajudaPode() ||
    lastRequest.busy ||
    (!now && performance.now() - lastRequest.at < POLL_INTERVAL)
  )
    return;
  set(lastRequest, { busy: true, at: performance.now() });
  try {
    const answer = await api('GET', '/ajuda/pendentes');
    const itens = readReply(answer, replySchema)?.itens ?? [];
    const ids = readReply(answer, idsSchema)?.itens.map(({ id }) => id) ?? [];
    if (!ids.length || !(await isFarmUpToDate()) || !ajudaPode()) return;
    const summary = applyNewHelp(itens);
    const isSaved = saveGame() || isInSavedFarm(itens);
    // after the messages that the help itself causes
    runLater(1.5, () => ajudaAviso(summary));
    // Confirm only when the server has the farm with the goods and the ids of the help: a browser that is killed may
    // lose what it stored last.
    if (isSaved && (await uploadNow())) await api('POST', '/ajuda/entregue', { ids });
  } finally {
    lastRequest.busy = false;
  }
}

const savedFarmSchema = v.object({ profile: v.object({ ajudaIds: knownIdsSchema }) });

/**
 * True if the farm that would be uploaded now includes this help. That holds on a device whose storage is full, because
 * the farm is uploaded from memory; it doesn't if another tab has played on with the farm.
 */
function isInSavedFarm(itens: readonly { id: number }[]): boolean {
  const read = v.safeParse(savedFarmSchema, keptFarm());
  const knownIds = read.success ? read.output.profile.ajudaIds : [];
  return itens.every(({ id }) => knownIds.includes(id));
}

interface HelpSummary {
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
function applyNewHelp(itens: readonly v.InferOutput<typeof receivedHelpSchema>[]): HelpSummary {
  const summary: HelpSummary = { names: new Map(), sums: new Map(), gains: {}, goods: false };
  const read = v.safeParse(knownIdsSchema, profile.ajudaIds);
  const knownIds = new Set(read.success ? read.output : []);
  for (const item of itens) {
    if (knownIds.has(item.id)) continue;
    knownIds.add(item.id);
    const [kind = ''] = decodeHelp(item) ?? [];
    const byItem = findHelp(kind)?.told === 'goods';
    const gains = byItem ? summary.gains : {};
    const n = ajAplica(item, gains);
    if (!n) continue;
    if (!byItem) summary.sums.set(kind, (summary.sums.get(kind) ?? 0) + n);
    if (Object.keys(gains).length) summary.goods = true;
    if (!summary.names.has(item.de)) summary.names.set(item.de, item.nick);
  }
  profile.ajudaIds = [...knownIds].slice(-MAX_REMEMBERED_IDS);
  markPlayed();
  return summary;
}

// --- telling the player ---

function bannerTitle([first = '', second = '', ...more]: readonly string[]) {
  const who = more.length
    ? `${first} e mais ${more.length + 1} ajudaram`
    : second
      ? `${first} e ${second} ajudaram`
      : `${first} ajudou`;
  return `${who} na sua fazenda!`;
}

function ajudaAviso({ names, sums, gains, goods }: HelpSummary) {
  const parts: string[] = [];
  const { madeira = 0, pedra = 0, ...others } = gains;
  for (const [k, n] of Object.entries({ madeira, pedra, ...others })) {
    if (n) parts.push(`+${itemCountText(n, k)}`);
  }
  for (const kind of new Set([...Object.keys(HELP_KEYS), ...sums.keys()])) {
    const n = sums.get(kind);
    const told = findHelp(kind)?.told;
    if (n && told && told !== 'goods') parts.push(told(n));
  }
  if (!parts.length || !names.size) return;
  bannerWhenFree(bannerTitle([...names.values()]), parts.join(' · '));
  sfx.level();
  if (!goods) return;
  runLater(2.6, () => {
    if (game.state === 'playing') toast('O que fizeram para você já está na sua mochila.');
  });
}

window.setInterval(() => void ajudaBusca(), 15_000);
