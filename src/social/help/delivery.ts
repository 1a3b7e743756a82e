import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { integer, listSkippingInvalid, text } from '../../engine/core/schemas';
import { setFields } from '../../engine/core/set';
import { runLater } from '../../engine/core/timers';
import { bannerWhenFree } from '../../engine/effects/banner';
import { sfx } from '../../engine/sound/sfx';
import { findVisitorHelp } from '../../farm/help';
import { itemCountText } from '../../farm/items';
import { isTutorialOn, saveGame, toast } from '../../farm/page';
import { api, readReply } from '../../online/account/api';
import { uploadSoloFarm } from '../../online/account/cloud';
import { acct, cloud } from '../../online/account/state';
import { isFarmUpToDate } from '../../online/account/sync';
import { profile } from '../../shell/profile/profile';
import { isPlayerActive, markFarmAsPlayed, peekCurrentFarm } from '../../shell/save-file';
import { isAloneOnOwnFarm } from '../visit/state';
import { decodeHelp, HELP_KEY_PATTERNS, helpItemSchema } from '../wire';
import { ajAplica, type GainedGoods } from './apply';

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
  /** account id of the visitor who helped */
  de: integer(1),
  nick: text(40),
});
const replySchema = v.object({ itens: listSkippingInvalid(receivedHelpSchema) });
/**
 * Reads only the ids from the response, even those of entries that `replySchema` skips as invalid. The game confirms
 * these, too; otherwise the server would send them again and again.
 */
const replyIdsSchema = v.object({ itens: listSkippingInvalid(v.object({ id: integer(1) })) });
const knownIdsSchema = listSkippingInvalid(integer(1));

const lastRequest = { isRunning: false, startedAt: Number.NEGATIVE_INFINITY };

/** True if visitors' help can be applied now: the player is on their own farm, and there to read who has helped. */
const ajudaPode = () =>
  game.state === 'playing' && // from a panel or the World map, they may visit another farm before they have read it
  !!acct.user &&
  isAloneOnOwnFarm() &&
  !isTutorialOn() &&
  isPlayerActive() &&
  !cloud.busy; // the farm may be about to be replaced by the one from another device

/** Fetches and applies the help that visitors have given to this farm. */
export async function ajudaBusca(ignoresInterval = false): Promise<void> {
  if (
    !ajudaPode() ||
    lastRequest.isRunning ||
    (!ignoresInterval && performance.now() - lastRequest.startedAt < POLL_INTERVAL)
  )
    return;
  setFields(lastRequest, { isRunning: true, startedAt: performance.now() });
  try {
    const response = await api('GET', '/ajuda/pendentes');
    const newHelp = readReply(response, replySchema)?.itens ?? [];
    const ids = readReply(response, replyIdsSchema)?.itens.map(({ id }) => id) ?? [];
    if (!ids.length || !(await isFarmUpToDate()) || !ajudaPode()) return;
    const summary = applyNewHelp(newHelp);
    const isSaved = saveGame() || willBeUploaded(newHelp);
    // show the summary after the messages that the help itself causes
    runLater(1.5, () => ajudaAviso(summary));
    // Confirm only when the server has the farm with the goods and the ids of the help: a browser that is killed may
    // lose what it stored last.
    if (isSaved && (await uploadSoloFarm())) await api('POST', '/ajuda/entregue', { ids });
  } finally {
    lastRequest.isRunning = false;
  }
}

const savedFarmSchema = v.object({ profile: v.object({ ajudaIds: knownIdsSchema }) });

/**
 * True if the next upload will include this help. That is possible even if saving failed: when the device's storage is
 * full, the farm is uploaded from memory. False if another tab has played on with the farm.
 */
function willBeUploaded(helpList: readonly { id: number }[]): boolean {
  const parsed = v.safeParse(savedFarmSchema, peekCurrentFarm());
  const knownIds = parsed.success ? parsed.output.profile.ajudaIds : [];
  return helpList.every(({ id }) => knownIds.includes(id));
}

interface HelpSummary {
  /** names of the helpers by account id, in the order of their help */
  helperNames: Map<number, string>;
  /** how much was done, by kind of help, such as the number of watered beds; without the help counted in `gains` */
  yieldsByKind: Map<string, number>;
  /** goods from help that the banner lists by item, such as wood from felled trees */
  gains: GainedGoods;
  /** true if the help has put goods into the backpack */
  hasNewGoods: boolean;
}

/** Applies help that hasn't been received before. */
function applyNewHelp(helpList: readonly v.InferOutput<typeof receivedHelpSchema>[]): HelpSummary {
  const summary: HelpSummary = {
    helperNames: new Map(),
    yieldsByKind: new Map(),
    gains: {},
    hasNewGoods: false,
  };
  const parsed = v.safeParse(knownIdsSchema, profile.ajudaIds);
  const knownIds = new Set(parsed.success ? parsed.output : []);
  for (const help of helpList) {
    if (knownIds.has(help.id)) continue;
    knownIds.add(help.id);
    const [helpKind = ''] = decodeHelp(help) ?? [];
    const isListedByItem = findVisitorHelp(helpKind)?.ownerMessage === 'goods';
    const gains = isListedByItem ? summary.gains : {};
    const yieldCount = ajAplica(help, gains);
    if (!yieldCount) continue;
    if (!isListedByItem)
      summary.yieldsByKind.set(helpKind, (summary.yieldsByKind.get(helpKind) ?? 0) + yieldCount);
    if (Object.keys(gains).length) summary.hasNewGoods = true;
    if (!summary.helperNames.has(help.de)) summary.helperNames.set(help.de, help.nick);
  }
  profile.ajudaIds = [...knownIds].slice(-MAX_REMEMBERED_IDS);
  markFarmAsPlayed();
  return summary;
}

// --- telling the player ---

function helpBannerTitle([firstName = '', secondName = '', ...otherNames]: readonly string[]) {
  const helpersText = otherNames.length
    ? `${firstName} e mais ${otherNames.length + 1} ajudaram`
    : secondName
      ? `${firstName} e ${secondName} ajudaram`
      : `${firstName} ajudou`;
  return `${helpersText} na sua fazenda!`;
}

/** Shows a banner that tells the player who has helped, what they have done, and which goods that has brought. */
function ajudaAviso({ helperNames, yieldsByKind, gains, hasNewGoods }: HelpSummary) {
  const textParts: string[] = [];
  const { madeira = 0, pedra = 0, ...otherGains } = gains;
  for (const [item, count] of Object.entries({ madeira, pedra, ...otherGains })) {
    if (count) textParts.push(`+${itemCountText(count, item)}`);
  }
  for (const helpKind of new Set([...Object.keys(HELP_KEY_PATTERNS), ...yieldsByKind.keys()])) {
    const yieldCount = yieldsByKind.get(helpKind);
    const ownerMessage = findVisitorHelp(helpKind)?.ownerMessage;
    if (yieldCount && ownerMessage && ownerMessage !== 'goods')
      textParts.push(ownerMessage(yieldCount));
  }
  if (!textParts.length || !helperNames.size) return;
  bannerWhenFree(helpBannerTitle([...helperNames.values()]), textParts.join(' · '));
  sfx.level();
  if (!hasNewGoods) return;
  runLater(2.6, () => {
    if (game.state === 'playing') toast('O que fizeram para você já está na sua mochila.');
  });
}

window.setInterval(() => void ajudaBusca(), 15_000);
