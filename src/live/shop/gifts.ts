import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { integer, listSkippingInvalid, orDefault } from '../../engine/core/schemas';
import { FRAME_STEPS } from '../../engine/core/steps';
import { nowSeconds } from '../../engine/core/timers';
import { multiplayerRole } from '../../farm/deed';
import { api, readReply } from '../../online/account/api';
import { acct } from '../../online/account/state';
import { isFarmUpToDate } from '../../online/account/sync';
import { isPlayerActive } from '../../shell/save-file';
import { AUTO_OPENING_WINDOWS } from '../windows';
import { lojaFesta, lojaPendentes, retryDeliveries } from './buying';
import { lojaEntregar, lojaSalvaAgora, saveDelivery } from './delivery';
import { giftDeliveryKey, LOJA_PROD } from './products';

// Product packages that the game's team gives to a player.

const giftSchema = v.object({
  id: integer(1),
  /** id of the product */
  produto: v.string(),
  /** message from the game's team */
  motivo: orDefault(v.string(), ''),
});
const replySchema = v.object({ presentes: listSkippingInvalid(giftSchema) });

/** Seconds between two requests to the server for gifts. */
const REQUEST_INTERVAL = 90;
/** Seconds between two attempts to deliver purchases that had to wait. */
const RETRY_INTERVAL = 6;
/** Maximum length of the message that comes with a gift. */
const MAX_GIFT_MESSAGE_LENGTH = 200;

let waitingGifts: v.InferOutput<typeof giftSchema>[] = [];
/** When to request gifts and when to retry delivering purchases, in seconds since the page was loaded. */
const nextTimes = { giftRequest: 0, purchaseRetry: 0 };

const canGetGifts = () => !!acct.user && lojaSalvaAgora() && isPlayerActive();

/** Requests the player's gifts from the server. */
async function lojaPresentes() {
  const reply = readReply(await api('GET', '/presentes'), replySchema);
  if (!reply) return;
  // a product that this version doesn't know waits for a newer version
  const knownGifts = reply.presentes.filter(({ produto }) => Object.hasOwn(LOJA_PROD, produto));
  // If the player has continued the single-player farm on another device, a gift given here would be missing there. A
  // shared farm needs no such check, because it is stored on the server.
  waitingGifts =
    knownGifts.length && (multiplayerRole() || (await isFarmUpToDate())) ? knownGifts : [];
}

/** Gives the next waiting gift, saves the farm, and reports the delivery to the server. */
async function deliverGift() {
  const gift = waitingGifts.shift();
  if (!gift || !canGetGifts()) return;
  const { coins: coinsBefore } = game;
  const deliveryKey = giftDeliveryKey(gift.id);
  const message = gift.motivo.replace(/\s+/g, ' ').trim().slice(0, MAX_GIFT_MESSAGE_LENGTH);
  if (lojaEntregar(gift.produto, deliveryKey)) {
    lojaFesta(gift.produto, coinsBefore, 'Você ganhou um presente!', message);
  }
  if (await saveDelivery(deliveryKey)) await api('POST', '/presentes/entregue', { id: gift.id });
}

AUTO_OPENING_WINDOWS.loja = {
  isDue: () => waitingGifts.length > 0 && canGetGifts(),
  open: () => void deliverGift(),
};

FRAME_STEPS.loja = () => {
  if (game.state !== 'playing') return;
  const now = nowSeconds();
  if (now >= nextTimes.purchaseRetry) {
    nextTimes.purchaseRetry = now + RETRY_INTERVAL;
    retryDeliveries();
  }
  if (now < nextTimes.giftRequest || !canGetGifts()) return;
  const isFirstRequest = !nextTimes.giftRequest;
  nextTimes.giftRequest = now + REQUEST_INTERVAL;
  void lojaPresentes();
  if (isFirstRequest) lojaPendentes(); // the purchase may have been paid just before the page was closed
};
