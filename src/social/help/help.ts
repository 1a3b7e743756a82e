import './help.css';
import { html, nothing, render } from 'lit-html';
import * as v from 'valibot';
import { dayText } from '../../engine/core/days';
import { game } from '../../engine/core/game';
import { integer, orDefault, text } from '../../engine/core/outside';
import { $, restartAnim } from '../../engine/core/page';
import { pointAbove } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { floatText } from '../../engine/effects/floaters';
import { ico } from '../../engine/icons/icons';
import { sfx } from '../../engine/sound/sfx';
import type { Animal } from '../../farm/animals/animals';
import { saveGame, toast } from '../../farm/page';
import { player } from '../../farm/player';
import { type ApiReply, api, messageOf } from '../../online/account/api';
import { cloud } from '../../online/account/state';
import { profile } from '../../shell/profile/profile';
import { CARGA } from '../loading/loading';
import { visita } from '../visit/state';
import { decodeHelp, encodeHelp, type HelpItem } from '../wire';

/** The help that the player has given during this visit. */
export const AJUDA = {
  /** construction works that can't be helped with again until the owner has received the help */
  obras: new Set<string>(),
  /** beds planted by visitors, as "i,j": only the owner may harvest them */
  plant: new Set<string>(),
  /** for each house whose trough was filled by a visitor: the animals that had a product before */
  cochos: new Map<number, Set<Animal>>(),
  /** seeds from a video: kind, number, and the tool held before */
  sem: null as { c: string; n: number; antes: string | null } | null,
  semOf: '',
  /** tools that the player didn't want to have repaired */
  consNao: new Set<string>(),
};

export const ajNick = () => visita.dono?.nick ?? 'o dono';

// --- sending help to the owner ---

/** Help that still has to be sent, and the last reason why the server refused some. */
const outbox = { fila: [] as HelpItem[], timer: 0, mandando: false, refused: '' };

/** Maximum number of entries in one request. */
const MAX_BATCH = 40;
/** Delay before the first request, the next one, and the next one after a failure, in ms. */
const SEND_DELAYS = { first: 1200, next: 250, failed: 4000 };

function scheduleSending(ms: number) {
  window.clearTimeout(outbox.timer);
  outbox.timer = window.setTimeout(() => void ajEnvia(), ms);
}

/** Queues help to be sent to the owner. */
export function ajManda(kind: string, key: string, d: HelpItem['d'] = null): void {
  const item = { ...encodeHelp(kind, key), d };
  if (!decodeHelp(item)) console.error(`The server takes no such help: ${kind} ${key}`);
  outbox.fila.push(item);
  if (!outbox.timer && !outbox.mandando) scheduleSending(SEND_DELAYS.first);
}

async function ajEnvia() {
  outbox.timer = 0;
  const { dono } = visita;
  if (!dono || !outbox.fila.length) return;
  const batch = outbox.fila.splice(0, MAX_BATCH);
  outbox.mandando = true;
  const answer = await api('POST', `/ajuda/${dono.id}`, { itens: batch });
  const { ok, status } = answer;
  outbox.mandando = false;
  if (!ok) {
    // the visit ended while the request was running
    if (visita.dono !== dono) tellLost(dono.nick);
    else if (!status || status >= 500) outbox.fila.unshift(...batch);
    else tellRefusal(messageOf(answer, `A sua ajuda não chegou até ${dono.nick}.`));
  }
  if (outbox.fila.length) scheduleSending(ok ? SEND_DELAYS.next : SEND_DELAYS.failed);
}

/** Shows why the server refused help, unless the last message gave the same reason. */
function tellRefusal(why: string) {
  if (outbox.refused !== why) toast(why);
  outbox.refused = why;
}

/** Sends all help that is left, at the end of the visit or when the page is closed. */
export function ajudaSaindo(): void {
  window.clearTimeout(outbox.timer);
  set(outbox, { timer: 0, refused: '' });
  const { dono } = visita;
  const sent: Promise<ApiReply>[] = [];
  while (outbox.fila.length) {
    const itens = outbox.fila.splice(0, MAX_BATCH);
    if (dono) sent.push(api('POST', `/ajuda/${dono.id}`, { itens }, { keepalive: true }));
  }
  void Promise.all(sent).then((answers) => {
    if (answers.some(({ ok }) => !ok)) tellLost(dono?.nick ?? '');
  });
}

/** Tells the player that some help was lost, once they are home and no loading screen hides the message. */
function tellLost(nick: string) {
  if (visita.on || CARGA.on) window.setTimeout(() => tellLost(nick), 1000);
  else toast(`Faltou internet: parte da sua ajuda não chegou até ${nick}.`);
}
window.addEventListener('pagehide', ajudaSaindo);

// --- rewards for helping ---

/** Points needed for a reward. */
const AJ_META = 30;
/** Coins in a reward. */
const AJ_MOEDAS = 50;
/** Maximum number of rewards in a day. */
const AJ_MAX = 10;

const savedCountSchema = v.object({
  dia: text(10),
  pts: orDefault(integer(0, AJ_META - 1), 0),
  premios: orDefault(integer(0, AJ_MAX), 0),
});

declare module '../../shell/profile/profile' {
  interface Profile {
    /** help given on one day: points towards the next reward, and rewards received */
    ajuda?: v.InferOutput<typeof savedCountSchema>;
  }
}

/** Today's points and rewards. */
export function ajConta(): NonNullable<typeof profile.ajuda> {
  const read = v.safeParse(savedCountSchema, profile.ajuda);
  const today = dayText();
  const todaysCount = read.success && read.output.dia === today ? read.output : null;
  profile.ajuda = todaysCount ?? { dia: today, pts: 0, premios: 0 };
  return profile.ajuda;
}

/** Adds points for helping, and gives the reward if there are enough. */
export function ajPonto(n: number): void {
  const count = ajConta();
  const isRewardDue = count.premios < AJ_MAX && count.pts + n >= AJ_META;
  if (count.premios < AJ_MAX) count.pts += n;
  if (isRewardDue) {
    count.premios++;
    count.pts = count.premios === AJ_MAX ? 0 : count.pts - AJ_META;
    giveReward(count.premios === AJ_MAX);
  }
  ajChipPinta(isRewardDue);
}

function giveReward(last: boolean) {
  game.coins += AJ_MOEDAS;
  profile.ganho.Ajuda = (profile.ganho.Ajuda ?? 0) + AJ_MOEDAS;
  floatText(pointAbove(player.pos, 2.6), `+${AJ_MOEDAS} moedas por ajudar!`, 'gold', 1.8);
  sfx.coin();
  toast(
    last
      ? `Mais ${AJ_MOEDAS} moedas! Você ganhou todos os prêmios de ajuda de hoje.`
      : `Você ganhou ${AJ_MOEDAS} moedas por ajudar ${ajNick()}!`,
  );
  cloud.lastPush = 0; // upload at once: the server already has the help, but a crashed browser would lose the coins
  saveGame();
}

/** Draws the points towards the next reward, and the seeds from a video that are left. */
function ajudaChip() {
  const { pts, premios } = ajConta();
  const isLimitReached = premios >= AJ_MAX;
  const { sem } = AJUDA;
  return html`
    <span
      class="aj-chip ${isLimitReached ? 'full' : ''}"
      title=${
        isLimitReached
          ? 'Você já ganhou os prêmios de hoje'
          : `A cada ${AJ_META} ajudas você ganha ${AJ_MOEDAS} moedas`
      }
      style="--got:${isLimitReached ? 100 : Math.round((100 * pts) / AJ_META)}%"
      >${ico('moeda', 's')}<i></i><b>${isLimitReached ? `${AJ_MAX}/${AJ_MAX} hoje` : `${pts}/${AJ_META}`}</b></span
    >
    ${
      sem?.n
        ? html`<span class="aj-chip seeds" title="Sementes do vídeo para plantar aqui"
            >${ico(`sem_${sem.c}`, 's')}<b>${sem.n}</b></span
          >`
        : nothing
    }
  `;
}

/** Updates the points in the visit's bar; `hop` animates them. */
export function ajChipPinta(hop = false): void {
  const place = $('ajChips');
  if (!place) return;
  render(ajudaChip(), place);
  if (hop) restartAnim(place, 'hop');
}
