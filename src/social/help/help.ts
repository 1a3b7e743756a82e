import './help.css';
import { html, nothing, render } from 'lit-html';
import * as v from 'valibot';
import { dayText } from '../../engine/core/days';
import { game } from '../../engine/core/game';
import { or, text, whole } from '../../engine/core/outside';
import { $, restartAnim } from '../../engine/core/page';
import { over } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { floatText } from '../../engine/effects/floaters';
import { ico } from '../../engine/icons/icons';
import { sfx } from '../../engine/sound/sfx';
import type { Animal } from '../../farm/animals/animals';
import { saveGame, toast } from '../../farm/page';
import { player } from '../../farm/player';
import { type ApiReply, api, wordsOf } from '../../online/account/api';
import { cloud } from '../../online/account/state';
import { profile } from '../../shell/profile/profile';
import { CARGA } from '../loading/loading';
import { visita } from '../visit/state';
import { type HelpItem, packed, unpacked } from '../wire';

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
const post = { fila: [] as HelpItem[], timer: 0, mandando: false, refused: '' };

/** Maximum number of entries in one request. */
const MOST = 40;
/** Delay before the first request, the next one, and the next one after a failure, in ms. */
const WAIT = { first: 1200, next: 250, failed: 4000 };

function sendIn(ms: number) {
  window.clearTimeout(post.timer);
  post.timer = window.setTimeout(() => void ajEnvia(), ms);
}

/** Queues help to be sent to the owner. */
export function ajManda(kind: string, key: string, d: HelpItem['d'] = null): void {
  const item = { ...packed(kind, key), d };
  if (!unpacked(item)) console.error(`The server takes no such help: ${kind} ${key}`);
  post.fila.push(item);
  if (!post.timer && !post.mandando) sendIn(WAIT.first);
}

async function ajEnvia() {
  post.timer = 0;
  const { dono } = visita;
  if (!dono || !post.fila.length) return;
  const batch = post.fila.splice(0, MOST);
  post.mandando = true;
  const answer = await api('POST', `/ajuda/${dono.id}`, { itens: batch });
  const { ok, status } = answer;
  post.mandando = false;
  if (!ok) {
    // the visit ended while the request was running
    if (visita.dono !== dono) tellLost(dono.nick);
    else if (!status || status >= 500) post.fila.unshift(...batch);
    else refused(wordsOf(answer, `A sua ajuda não chegou até ${dono.nick}.`));
  }
  if (post.fila.length) sendIn(ok ? WAIT.next : WAIT.failed);
}

/** Shows why the server refused help, unless the last message gave the same reason. */
function refused(why: string) {
  if (post.refused !== why) toast(why);
  post.refused = why;
}

/** Sends all help that is left, at the end of the visit or when the page is closed. */
export function ajudaSaindo(): void {
  window.clearTimeout(post.timer);
  set(post, { timer: 0, refused: '' });
  const { dono } = visita;
  const sent: Promise<ApiReply>[] = [];
  while (post.fila.length) {
    const itens = post.fila.splice(0, MOST);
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

const savedCount = v.object({
  dia: text(10),
  pts: or(whole(0, AJ_META - 1), 0),
  premios: or(whole(0, AJ_MAX), 0),
});

declare module '../../shell/profile/profile' {
  interface Profile {
    /** help given on one day: points towards the next reward, and rewards received */
    ajuda?: v.InferOutput<typeof savedCount>;
  }
}

/** Today's points and rewards. */
export function ajConta(): NonNullable<typeof profile.ajuda> {
  const read = v.safeParse(savedCount, profile.ajuda);
  const today = dayText();
  const known = read.success && read.output.dia === today ? read.output : null;
  profile.ajuda = known ?? { dia: today, pts: 0, premios: 0 };
  return profile.ajuda;
}

/** Adds points for helping, and gives the reward if there are enough. */
export function ajPonto(n: number): void {
  const count = ajConta();
  const won = count.premios < AJ_MAX && count.pts + n >= AJ_META;
  if (count.premios < AJ_MAX) count.pts += n;
  if (won) {
    count.premios++;
    count.pts = count.premios === AJ_MAX ? 0 : count.pts - AJ_META;
    prize(count.premios === AJ_MAX);
  }
  ajChipPinta(won);
}

function prize(last: boolean) {
  game.coins += AJ_MOEDAS;
  profile.ganho.Ajuda = (profile.ganho.Ajuda ?? 0) + AJ_MOEDAS;
  floatText(over(player.pos, 2.6), `+${AJ_MOEDAS} moedas por ajudar!`, 'gold', 1.8);
  sfx.coin();
  toast(
    last
      ? `Mais ${AJ_MOEDAS} moedas! Você ganhou todos os prêmios de ajuda de hoje.`
      : `Você ganhou ${AJ_MOEDAS} moedas por ajudar ${ajNick()}!`,
  );
  cloud.lastPush = 0; // upload at once: the server already has the help, so the coins could get lost on their own
  saveGame();
}

/** Draws the points towards the next reward, and the seeds from a video that are left. */
function ajudaChip() {
  const { pts, premios } = ajConta();
  const full = premios >= AJ_MAX;
  const { sem } = AJUDA;
  return html`
    <span
      class="aj-chip ${full ? 'full' : ''}"
      title=${
        full
          ? 'Você já ganhou os prêmios de hoje'
          : `A cada ${AJ_META} ajudas você ganha ${AJ_MOEDAS} moedas`
      }
      style="--got:${full ? 100 : Math.round((100 * pts) / AJ_META)}%"
      >${ico('moeda', 's')}<i></i><b>${full ? `${AJ_MAX}/${AJ_MAX} hoje` : `${pts}/${AJ_META}`}</b></span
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
