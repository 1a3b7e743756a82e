import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { whole } from '../../engine/core/outside';
import { $, restartAnim, view } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { atEdge, toScreen } from '../../engine/core/stage';
import { inside, player } from '../../farm/player';
import { net, netRelay, onRelay, type Peer } from '../net';

const EMOS: readonly (readonly [emoji: string, text?: string])[] = [
  ['👋', 'Oi!'],
  ['😂'],
  ['❤️'],
  ['👍', 'Beleza!'],
  ['🙋', 'Vem cá!'],
  ['🆘', 'Socorro!'],
];

/** Seconds that a balloon stays. */
const SHOWN = 3.2;

interface Balloon {
  box: HTMLElement;
  /** seconds left */
  t: number;
}

/** One for each player who ever showed one; this player's is under 0. */
const balloons = new Map<number, Balloon>();

function emoShow(id: number, i: number) {
  const emo = EMOS[i];
  if (!emo) return;
  let balloon = balloons.get(id);
  if (!balloon) {
    balloon = { box: document.createElement('div'), t: 0 };
    balloon.box.className = 'emo';
    $('floaters')?.append(balloon.box);
    balloons.set(id, balloon);
  }
  render(html`<i>${emo[0]}</i>${emo[1] ? html`<b>${emo[1]}</b>` : nothing}`, balloon.box);
  balloon.t = SHOWN;
  balloon.box.hidden = false;
  restartAnim(balloon.box, 'pop');
}

onRelay('emo', 'peer', { e: whole(0, 99) }, ({ e }, from) => emoShow(from, e));

const menu = document.createElement('div');
menu.id = 'emoBox';
menu.hidden = true;
render(
  EMOS.map(
    ([emoji, text], i) => html`
      <button
        title=${text ?? emoji}
        @click=${() => {
          menu.hidden = true;
          netRelay({ k: 'emo', e: i });
          emoShow(0, i);
        }}
      >
        <i>${emoji}</i>${text ? html`<small>${text}</small>` : nothing}
      </button>
    `,
  ),
  menu,
);
$('hud')?.append(menu);

/** Opens the choice of reactions, or closes it. */
export function toggleEmos(): void {
  menu.hidden = !menu.hidden;
}

document.addEventListener('pointerdown', ({ target }) => {
  const on = target instanceof Element && target.closest('#emoBox, [data-emo]');
  if (!on) menu.hidden = true;
});

/** Where a player's head is on the screen; nothing while this player can't see him. */
function headOf(at: Pos, high: number) {
  const on = toScreen(at.x, high, at.z);
  return on.ok ? on : null;
}

const unseen = (p: Peer) => inside.indoors || p.in || !p.seen;

/** Keeps balloons over their players' heads, and arrows toward those who are off the screen. */
export function reactionsFrame(dt: number): void {
  for (const [id, balloon] of balloons) {
    if (balloon.t <= 0) continue;
    balloon.t -= dt;
    const peer = net.peers.get(id);
    const hidden = id ? !peer || unseen(peer) : inside.indoors;
    const at = hidden ? null : headOf(peer ?? player.pos, 3);
    balloon.box.hidden = balloon.t <= 0;
    balloon.box.style.opacity = at ? '1' : '0';
    if (at) balloon.box.style.transform = `translate(${at.x}px, ${at.y}px) translate(-50%, -100%)`;
  }
  if (game.state !== 'playing') menu.hidden = true;
  const on = net.mode !== null && game.state !== 'menu';
  for (const peer of net.peers.values()) if (on) pointTo(peer);
  for (const [id, arrow] of arrows) {
    if (on && net.peers.has(id)) continue;
    arrow.remove();
    arrows.delete(id);
  }
}

// --- arrows at the edge of the screen ---

const arrows = new Map<number, HTMLElement>();
/** From the window's edge, in pixels. */
const MARGIN = 46;

function pointTo(peer: Peer) {
  let arrow = arrows.get(peer.id);
  if (!arrow) {
    arrow = document.createElement('div');
    arrow.className = 'friend-arrow';
    render(html`<i>➤</i><b>${peer.nick}</b>`, arrow);
    $('floaters')?.append(arrow);
    arrows.set(peer.id, arrow);
  }
  const { W, H } = view;
  const at = toScreen(peer.x, 1.2, peer.z);
  const { x, y, ok } = at;
  const near = ok && x > MARGIN && x < W - MARGIN && y > MARGIN + 30 && y < H - MARGIN - 60;
  arrow.hidden = unseen(peer) || near;
  if (arrow.hidden) return;
  const edge = atEdge(at, MARGIN, MARGIN + 40);
  arrow.style.transform = `translate(${edge.x}px, ${edge.y}px) translate(-50%, -50%)`;
  const glyph = arrow.firstElementChild as HTMLElement | null;
  if (glyph) glyph.style.transform = `rotate(${edge.turn}rad)`;
}
