import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { nowSeconds } from '../../engine/core/later';
import { integer, lenientList, orDefault } from '../../engine/core/outside';
import { STEPS } from '../../engine/core/steps';
import { netMode } from '../../farm/deed';
import { api, readReply } from '../../online/account/api';
import { isFarmUpToDate } from '../../online/account/compare';
import { acct } from '../../online/account/state';
import { isPlayerHere } from '../../shell/save-file';
import { CALLERS } from '../windows';
import { lojaFesta, lojaPendentes, retryDeliveries } from './buying';
import { lojaEntregar, lojaSalvaAgora, saveDelivery } from './delivery';
import { giftKey, LOJA_PROD } from './products';

// Product packages that the game's team gives to a player.

const giftSchema = v.object({
  id: integer(1),
  produto: v.string(),
  motivo: orDefault(v.string(), ''),
});
const replySchema = v.object({ presentes: lenientList(giftSchema) });

/** Seconds between two requests to the server for gifts. */
const REQUEST_INTERVAL = 90;
/** Seconds between two attempts to deliver purchases that had to wait. */
const RETRY_INTERVAL = 6;
/** Maximum length of the message that comes with a gift. */
const MAX_REASON_LENGTH = 200;

let waiting: v.InferOutput<typeof giftSchema>[] = [];
/** when to ask for gifts and when to retry purchases, on the page's clock, in seconds */
const nextAt = { ask: 0, again: 0 };

const canGetGifts = () => !!acct.user && lojaSalvaAgora() && isPlayerHere();

async function lojaPresentes() {
  const read = readReply(await api('GET', '/presentes'), replySchema);
  if (!read) return;
  // a product that this version doesn't know waits for a newer version
  const known = read.presentes.filter(({ produto }) => Object.hasOwn(LOJA_PROD, produto));
  // a shared farm is on the server in any case; a single-player farm may be newer on another device
  waiting = known.length && (netMode() || (await isFarmUpToDate())) ? known : [];
}

async function deliverGift() {
  const next = waiting.shift();
  if (!next || !canGetGifts()) return;
  const { coins } = game;
  const key = giftKey(next.id);
  const why = next.motivo.replace(/\s+/g, ' ').trim().slice(0, MAX_REASON_LENGTH);
  if (lojaEntregar(next.produto, key)) {
    lojaFesta(next.produto, coins, 'Você ganhou um presente!', why);
  }
  if (await saveDelivery(key)) await api('POST', '/presentes/entregue', { id: next.id });
}

CALLERS.loja = { due: () => waiting.length > 0 && canGetGifts(), open: () => void deliverGift() };

STEPS.loja = () => {
  if (game.state !== 'playing') return;
  const time = nowSeconds();
  if (time >= nextAt.again) {
    nextAt.again = time + RETRY_INTERVAL;
    retryDeliveries();
  }
  if (time < nextAt.ask || !canGetGifts()) return;
  const first = !nextAt.ask;
  nextAt.ask = time + REQUEST_INTERVAL;
  void lojaPresentes();
  if (first) lojaPendentes(); // the purchase may have been paid just before the page was closed
};
