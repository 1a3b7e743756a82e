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

/** What the player does for somebody else, and what comes of it on this visit. */
export const AJUDA = {
  /** works that he can't help with again until their owner knows of it */
  obras: new Set<string>(),
  /** beds planted by help, as "i,j": not his to harvest */
  plant: new Set<string>(),
  /** by the house whose trough was filled by help: the animals that had something to give before */
  cochos: new Map<number, Set<Animal>>(),
  /** seeds from a video, and what he held before */
  sem: null as { c: string; n: number; antes: string | null } | null,
  semOf: '',
  /** tools that he doesn't want mended */
  consNao: new Set<string>(),
};

export const ajNick = () => visita.dono?.nick ?? 'o dono';

// --- telling the owner ---

/** What waits to be told, as long as the visit lasts, and why some of it was refused. */
const post = { fila: [] as HelpItem[], timer: 0, mandando: false, refused: '' };

/** Things in one message. */
const MOST = 40;
/** Milliseconds until the first message, the next, and the next after one that failed. */
const WAIT = { first: 1200, next: 250, failed: 4000 };

function sendIn(ms: number) {
  window.clearTimeout(post.timer);
  post.timer = window.setTimeout(() => void ajEnvia(), ms);
}

/** Tells the owner of a thing done for him. */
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
    // it was on its way when he left
    if (visita.dono !== dono) tellLost(dono.nick);
    else if (!status || status >= 500) post.fila.unshift(...batch);
    else refused(wordsOf(answer, `A sua ajuda não chegou até ${dono.nick}.`));
  }
  if (post.fila.length) sendIn(ok ? WAIT.next : WAIT.failed);
}

/** The server takes no more: each reason is told once. */
function refused(why: string) {
  if (post.refused !== why) toast(why);
  post.refused = why;
}

/** The visit ends, or its page: what still waits goes out at once. */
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

/** Told once he is at home again, where it can be read. */
function tellLost(nick: string) {
  if (visita.on || CARGA.on) window.setTimeout(() => tellLost(nick), 1000);
  else toast(`Faltou internet: parte da sua ajuda não chegou até ${nick}.`);
}
window.addEventListener('pagehide', ajudaSaindo);

// --- what the helper gets for it ---

/** Points for a prize, its coins, and prizes in a day. */
const AJ_META = 30;
const AJ_MOEDAS = 50;
const AJ_MAX = 10;

const savedCount = v.object({
  dia: text(10),
  pts: or(whole(0, AJ_META - 1), 0),
  premios: or(whole(0, AJ_MAX), 0),
});

declare module '../../shell/profile/profile' {
  interface Profile {
    /** help given on one day: points towards the next prize, and prizes won */
    ajuda?: v.InferOutput<typeof savedCount>;
  }
}

/** What he has helped today. */
export function ajConta(): NonNullable<typeof profile.ajuda> {
  const read = v.safeParse(savedCount, profile.ajuda);
  const today = dayText();
  const known = read.success && read.output.dia === today ? read.output : null;
  profile.ajuda = known ?? { dia: today, pts: 0, premios: 0 };
  return profile.ajuda;
}

/** Points of helping, which become coins. */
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
  cloud.lastPush = 0; // it goes to the server at once, which has his help already: a killed browser would forget it
  saveGame();
}

/** How far the next prize is, and the seeds from a video that are left. */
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

/** The bar over the farm shows the newest count; it hops when something has come. */
export function ajChipPinta(hop = false): void {
  const place = $('ajChips');
  if (!place) return;
  render(ajudaChip(), place);
  if (hop) restartAnim(place, 'hop');
}
