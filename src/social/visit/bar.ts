import './bar.css';
import { html, nothing, render } from 'lit-html';
import * as v from 'valibot';
import { integer } from '../../engine/core/outside';
import { pointAbove } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { floatText } from '../../engine/effects/floaters';
import { placeBox } from '../../engine/page/says';
import { sfx } from '../../engine/sound/sfx';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { api, messageOf, readReply } from '../../online/account/api';
import { topButtonsHeight } from '../../shell/building/site-labels';
import { ajChipPinta } from '../help/help';
import { facesDrawn, mwImg } from '../people/faces';
import { visita } from './state';

// The bar at the top during a visit: the farm's owner, buttons to like the farm and to befriend them, and the way home.

const bar = document.createElement('div');
bar.id = 'visBar';
bar.hidden = true;
placeBox(bar, 'saysTop', 'visBar');
bar.addEventListener('pointerdown', (e) => e.stopPropagation());
bar.addEventListener('click', ({ target }) => {
  if (target instanceof Element) target.closest('button')?.blur(); // otherwise it would receive keys meant for the game
});

/** Requests that are running. */
const runningRequests = { like: false, friend: false };
let goHome = () => {};

const HEART_ICON = html`<svg viewBox="0 0 24 24" aria-hidden="true"><path d="M12 21 3.6 12.4a5.4 5.4 0 0 1 0-7.6 5.2 5.2 0 0 1 7.5 0l.9.9.9-.9a5.2 5.2 0 0 1 7.5 0 5.4 5.4 0 0 1 0 7.6Z" /></svg>`;
const PEOPLE_ICON = html`<svg viewBox="0 0 24 24" aria-hidden="true"><circle cx="9" cy="8" r="4" /><path d="M1.5 20a7.5 7.5 0 0 1 15 0ZM18 7v3h-3v2.4h3v3h2.4v-3h3V10h-3V7Z" /></svg>`;
const HOUSE_ICON = html`<svg viewBox="0 0 24 24" aria-hidden="true"><path d="M12 3 2 11.5h3V20h5v-5.5h4V20h5v-8.500h3Z" /></svg>`;

const barButton = (
  cls: string,
  art: unknown,
  label: string,
  press: () => void,
  off = false,
) => html`
  <button class="btn small ${cls}" title=${label} aria-label=${label} ?disabled=${off} @click=${press}>
    ${art}<span>${label}</span>
  </button>
`;

function friendButton() {
  const { amigo } = visita.dono ?? {};
  if (amigo === 'sim') return nothing;
  if (amigo === 'pedi') return barButton('plain', PEOPLE_ICON, 'Pedido enviado', () => {}, true);
  const [cls, label] = amigo === 'pediu' ? ['sun', 'Aceitar amizade'] : ['plain', 'Pedir amizade'];
  return barButton(cls, PEOPLE_ICON, label, visitaAmigo, runningRequests.friend);
}

/** Draws the bar again. */
export function visitaBarraDesenha(): void {
  const { dono, curti } = visita;
  if (!dono) return;
  render(
    html`
      ${mwImg(dono.nick, dono.look)}
      <p><small>Ajudando na</small><b>Fazenda de ${dono.nick}</b></p>
      <span id="ajChips"></span>
      ${barButton(
        curti ? 'liked' : 'plain',
        HEART_ICON,
        curti ? 'Curtido' : 'Curtir',
        visitaCurtir,
        curti || runningRequests.like,
      )}
      ${friendButton()} ${barButton('home', HOUSE_ICON, 'Voltar', goHome)}
    `,
    bar,
  );
  ajChipPinta();
}
facesDrawn.after(visitaBarraDesenha);

/** Distance in pixels from the top of the window to the area below the bar. */
const areaBelow = { from: 0 };
topButtonsHeight.wrap((inner) => () => (visita.on ? areaBelow.from : inner()));

new ResizeObserver(() => {
  areaBelow.from = Math.round(bar.getBoundingClientRect().bottom + 10);
}).observe(bar);

/** Shows or hides the bar; `back` is called by its button "Voltar". */
export function visitaBarra(on: boolean, back = goHome): void {
  goHome = back;
  document.body.classList.toggle('visitando', on);
  bar.hidden = !on;
  if (!on) return;
  set(runningRequests, { like: false, friend: false });
  visitaBarraDesenha();
}

/** Sends a request about the owner; null if it failed or the visit has ended meanwhile. */
async function sendRequest(what: keyof typeof runningRequests, path: string, otherwise: string) {
  const { dono } = visita;
  if (!dono || runningRequests[what]) return null;
  runningRequests[what] = true;
  visitaBarraDesenha();
  const answer = await api('POST', `${path}/${dono.id}`);
  if (visita.dono !== dono) return null;
  runningRequests[what] = false;
  if (!answer.ok) toast(messageOf(answer, otherwise));
  visitaBarraDesenha();
  return answer.ok ? { dono, answer } : null;
}

const likeReplySchema = v.object({ curtidas: integer() });

async function visitaCurtir() {
  const result = await sendRequest(
    'like',
    '/mundo/curtir',
    'Não deu para curtir agora. Tente de novo.',
  );
  if (!result) return;
  const { dono, answer } = result;
  dono.curtidas = readReply(answer, likeReplySchema)?.curtidas ?? dono.curtidas;
  dono.curti = visita.curti = true;
  visitaBarraDesenha();
  floatText(pointAbove(player.pos, 2.6), '♥', 'gold', 1.4);
  sfx.coin();
  toast(`Você curtiu a fazenda de ${dono.nick}!`);
}

async function visitaAmigo() {
  const result = await sendRequest('friend', '/amigos', 'Não deu certo. Tente de novo.');
  if (!result) return;
  const { dono, answer } = result;
  dono.amigo = answer.data.amigo === 'sim' ? 'sim' : 'pedi';
  visitaBarraDesenha();
  toast(
    dono.amigo === 'sim'
      ? `Agora você e ${dono.nick} são amigos!`
      : `Pedido de amizade enviado para ${dono.nick}.`,
  );
}
