import './preview.css';
import * as v from 'valibot';
import { game, inPlay } from '../../engine/core/game';
import { or, text, whole } from '../../engine/core/outside';
import { set } from '../../engine/core/set';
import { hush, speak, stand } from '../../engine/page/says';
import { fetched, tellMissing } from '../../farm/fetched';
import { toast, tutorialOn } from '../../farm/page';
import { api, readReply } from '../../online/account/api';
import { acct } from '../../online/account/state';
import { TO_SIGN_IN } from '../../online/home/ways';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { H2 } from '../../shell/layout';
import { upTo9 } from '../people/news';
import { type Aba, CHAT, chTwice, chVisto, type Partner } from './channel';

const closed = `Entre numa conta para usar o chat: ${TO_SIGN_IN}`;

/** Opens the chat, optionally on a tab or in the conversation with a friend. Loads its panel the first time. */
export async function chatAbre(aba?: Aba, com?: Partner): Promise<void> {
  if (!acct.user) toast(closed);
  else if (game.state === 'playing' && !CHAT.aberto) {
    hush(box);
    try {
      (await fetched(() => import('./panel'))).chatMostra(aba, com);
    } catch (error) {
      tellMissing(error);
    }
  }
}

/** Opens the private conversation with a friend. */
export const chatConversa = (friend: Partner) => chatAbre('priv', friend);

const unread = () =>
  upTo9(acct.user && !CHAT.aberto ? CHAT.nov.mundo + CHAT.nov.amigos + CHAT.nov.priv : 0);

HUD_BUTTONS.push({
  id: 'chBtn',
  label: 'Chat',
  icon: 'fala',
  press: () => !chTwice() && chatAbre(),
  shown: () => H2.on && !tutorialOn(),
  news: unread,
});

// --- new messages while the chat is closed ---

const line = v.object({
  id: whole(1),
  de: whole(1),
  nick: text(40),
  look: v.optional(v.unknown()),
  texto: v.string(),
  canal: v.string(),
  em: or(whole(), 0),
});
const news = v.object({
  mundo: or(whole(), 0),
  amigos: or(whole(), 0),
  priv: or(whole(), 0),
  ultima: v.optional(line),
  ultimaPriv: v.optional(line),
  /** current time of the server: this device's clock may be wrong */
  agora: or(whole(), 0),
});

/** Minimum interval between two requests for new messages, in ms. */
const EVERY = 25_000;
/** Age in ms from which a message is no longer previewed. */
const OLD = 600_000;
/** Seconds for which the preview of a message is shown. */
const SHOWN = 5;
/** Id of the newest message that was previewed. */
const seen = { id: 0 };

async function look() {
  if (!acct.user || CHAT.aberto || document.hidden || !inPlay() || tutorialOn()) return;
  if (performance.now() - CHAT.novAt < EVERY) return;
  CHAT.novAt = performance.now();
  const { mundo, amigos } = chVisto();
  const told = readReply(await api('GET', `/chat/novidades?vm=${mundo}&va=${amigos}`), news);
  if (!told || CHAT.aberto) return;
  set(CHAT.nov, { mundo: told.mundo, amigos: told.amigos, priv: told.priv });
  const { ultima, ultimaPriv } = told;
  const next =
    ultimaPriv && ultimaPriv.id > seen.id
      ? ultimaPriv
      : ultima && ultima.id > Math.max(seen.id, amigos)
        ? ultima
        : null;
  if (!next) return;
  seen.id = next.id;
  if (!next.em || (told.agora || Date.now()) - next.em < OLD) preview(next);
}
window.setInterval(() => void look(), 5000);

const box = document.createElement('button');
box.id = 'chPrev';
box.hidden = true;
box.setAttribute('role', 'status');
stand(box, 'saysTop', 'chPrev');
let from: Partner | null = null;
box.addEventListener('click', () => void (from ? chatConversa(from) : chatAbre('amigos')));

function preview({ canal, de, nick, look, texto }: v.InferOutput<typeof line>) {
  if (game.state !== 'playing') return;
  const mine = canal === 'priv';
  from = mine ? { id: de, nick, look } : null;
  const name = document.createElement('b');
  name.textContent = nick;
  box.replaceChildren(name, `${mine ? ' (só para você)' : ''}: ${texto}`);
  speak(box, SHOWN);
}
