import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { now } from '../../engine/core/later';
import { or, rows, whole } from '../../engine/core/outside';
import { STEPS } from '../../engine/core/steps';
import { netMode } from '../../farm/deed';
import { api, readReply } from '../../online/account/api';
import { playsHere } from '../../online/account/compare';
import { acct } from '../../online/account/state';
import { playerIsHere } from '../../shell/save-file';
import { CALLERS } from '../windows';
import { lojaFesta, lojaPendentes, lojaTentaDeNovo } from './buying';
import { lojaEntregar, lojaGuarda, lojaSalvaAgora } from './delivery';
import { giftKey, LOJA_PROD } from './products';

// Product packages that the game's team gives to a player.

const gift = v.object({ id: whole(1), produto: v.string(), motivo: or(v.string(), '') });
const reply = v.object({ presentes: rows(gift) });

/** Seconds between two requests to the server for gifts. */
const ASK = 90;
/** Seconds between two attempts to deliver purchases that had to wait. */
const AGAIN = 6;
/** Maximum length of the message that comes with a gift. */
const REASON = 200;

let waiting: v.InferOutput<typeof gift>[] = [];
/** when to ask for gifts and when to retry purchases, on the page's clock, in seconds */
const at = { ask: 0, again: 0 };

const mayGet = () => !!acct.user && lojaSalvaAgora() && playerIsHere();

async function lojaPresentes() {
  const read = readReply(await api('GET', '/presentes'), reply);
  if (!read) return;
  // a product that this version doesn't know waits for a newer version
  const known = read.presentes.filter(({ produto }) => Object.hasOwn(LOJA_PROD, produto));
  // a shared farm is on the server in any case; a single-player farm may be newer on another device
  waiting = known.length && (netMode() || (await playsHere())) ? known : [];
}

async function unwrap() {
  const next = waiting.shift();
  if (!next || !mayGet()) return;
  const { coins } = game;
  const key = giftKey(next.id);
  const why = next.motivo.replace(/\s+/g, ' ').trim().slice(0, REASON);
  if (lojaEntregar(next.produto, key)) {
    lojaFesta(next.produto, coins, 'Você ganhou um presente!', why);
  }
  if (await lojaGuarda(key)) await api('POST', '/presentes/entregue', { id: next.id });
}

CALLERS.loja = { due: () => waiting.length > 0 && mayGet(), open: () => void unwrap() };

STEPS.loja = () => {
  if (game.state !== 'playing') return;
  const time = now();
  if (time >= at.again) {
    at.again = time + AGAIN;
    lojaTentaDeNovo();
  }
  if (time < at.ask || !mayGet()) return;
  const first = !at.ask;
  at.ask = time + ASK;
  void lojaPresentes();
  if (first) lojaPendentes(); // the purchase may have been paid just before the page was closed
};
