import './bar.css';
import { html, nothing, render } from 'lit-html';
import * as v from 'valibot';
import { whole } from '../../engine/core/outside';
import { over } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { floatText } from '../../engine/effects/floaters';
import { stand } from '../../engine/page/says';
import { sfx } from '../../engine/sound/sfx';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { api, readReply, wordsOf } from '../../online/account/api';
import { buttonsBelow } from '../../shell/building/site-labels';
import { ajChipPinta } from '../help/help';
import { facesDrawn, mwImg } from '../people/faces';
import { visita } from './state';

// The bar at the top during a visit: the farm's owner, buttons to like the farm and to befriend them, and the way home.

const bar = document.createElement('div');
bar.id = 'visBar';
bar.hidden = true;
stand(bar, 'saysTop', 'visBar');
bar.addEventListener('pointerdown', (e) => e.stopPropagation());
bar.addEventListener('click', ({ target }) => {
  if (target instanceof Element) target.closest('button')?.blur(); // otherwise it would receive keys meant for the game
});

/** Requests that are running. */
const asking = { like: false, friend: false };
let goHome = () => {};

const HEART = html`<svg viewBox="0 0 24 24" aria-hidden="true"><path d="M12 21 3.6 12.4a5.4 5.4 0 0 1 0-7.6 5.2 5.2 0 0 1 7.5 0l.9.9.9-.9a5.2 5.2 0 0 1 7.5 0 5.4 5.4 0 0 1 0 7.6Z" /></svg>`;
const PEOPLE = html`<svg viewBox="0 0 24 24" aria-hidden="true"><circle cx="9" cy="8" r="4" /><path d="M1.5 20a7.5 7.5 0 0 1 15 0ZM18 7v3h-3v2.4h3v3h2.4v-3h3V10h-3V7Z" /></svg>`;
const HOUSE = html`<svg viewBox="0 0 24 24" aria-hidden="true"><path d="M12 3 2 11.5h3V20h5v-5.5h4V20h5v-8.500h3Z" /></svg>`;

const button = (cls: string, art: unknown, label: string, press: () => void, off = false) => html`
  <button class="btn small ${cls}" title=${label} aria-label=${label} ?disabled=${off} @click=${press}>
    ${art}<span>${label}</span>
  </button>
`;

function friendButton() {
  const { amigo } = visita.dono ?? {};
  if (amigo === 'sim') return nothing;
  if (amigo === 'pedi') return button('plain', PEOPLE, 'Pedido enviado', () => {}, true);
  const [cls, label] = amigo === 'pediu' ? ['sun', 'Aceitar amizade'] : ['plain', 'Pedir amizade'];
  return button(cls, PEOPLE, label, visitaAmigo, asking.friend);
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
      ${button(
        curti ? 'liked' : 'plain',
        HEART,
        curti ? 'Curtido' : 'Curtir',
        visitaCurtir,
        curti || asking.like,
      )}
      ${friendButton()} ${button('home', HOUSE, 'Voltar', goHome)}
    `,
    bar,
  );
  ajChipPinta();
}
facesDrawn.after(visitaBarraDesenha);

/** Distance in pixels from the top of the window to the area below the bar. */
const free = { from: 0 };
buttonsBelow.wrap((inner) => () => (visita.on ? free.from : inner()));

new ResizeObserver(() => {
  free.from = Math.round(bar.getBoundingClientRect().bottom + 10);
}).observe(bar);

/** Shows or hides the bar; `back` is called by its button "Voltar". */
export function visitaBarra(on: boolean, back = goHome): void {
  goHome = back;
  document.body.classList.toggle('visitando', on);
  bar.hidden = !on;
  if (!on) return;
  set(asking, { like: false, friend: false });
  visitaBarraDesenha();
}

/** Sends a request about the owner; null if it failed or the visit has ended meanwhile. */
async function ask(what: keyof typeof asking, path: string, otherwise: string) {
  const { dono } = visita;
  if (!dono || asking[what]) return null;
  asking[what] = true;
  visitaBarraDesenha();
  const answer = await api('POST', `${path}/${dono.id}`);
  if (visita.dono !== dono) return null;
  asking[what] = false;
  if (!answer.ok) toast(wordsOf(answer, otherwise));
  visitaBarraDesenha();
  return answer.ok ? { dono, answer } : null;
}

const liked = v.object({ curtidas: whole() });

async function visitaCurtir() {
  const done = await ask('like', '/mundo/curtir', 'Não deu para curtir agora. Tente de novo.');
  if (!done) return;
  const { dono, answer } = done;
  dono.curtidas = readReply(answer, liked)?.curtidas ?? dono.curtidas;
  dono.curti = visita.curti = true;
  visitaBarraDesenha();
  floatText(over(player.pos, 2.6), '♥', 'gold', 1.4);
  sfx.coin();
  toast(`Você curtiu a fazenda de ${dono.nick}!`);
}

async function visitaAmigo() {
  const done = await ask('friend', '/amigos', 'Não deu certo. Tente de novo.');
  if (!done) return;
  const { dono, answer } = done;
  dono.amigo = answer.data.amigo === 'sim' ? 'sim' : 'pedi';
  visitaBarraDesenha();
  toast(
    dono.amigo === 'sim'
      ? `Agora você e ${dono.nick} são amigos!`
      : `Pedido de amizade enviado para ${dono.nick}.`,
  );
}
