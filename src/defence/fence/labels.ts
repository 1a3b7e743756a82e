import './labels.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { whenLeaving } from '../../engine/core/later';
import { $, hide, view } from '../../engine/core/page';
import { near } from '../../engine/core/points';
import { toScreen } from '../../engine/core/stage';
import { inside, player } from '../../farm/player';
import { floatOver } from '../../shell/free-spot';
import { fence } from './fence';
import { fenceOn } from './hammer';
import { damaged, type FencePiece, hpPct } from './piece';
import { hammering } from './work';

interface Label {
  element: HTMLElement;
  /** what the label shows, as text */
  says: string;
}

const pool: Label[] = [];
const MOST = 64;

/**
 * Distance from the player, in metres, within which a piece shows its hit points: with the hammer in hand, without it,
 * and just after a blow.
 */
const WITH_HAMMER = 16;
const BESIDE = 7;
const STRUCK = 30;
/** Seconds for which a piece counts as just hit. */
const FRESH = 2.5;

/**
 * Height in pixels of the strips at the window's top and bottom that the clock and the tool bar cover; less in a low
 * window.
 */
const top = () => Math.min(80, 0.14 * view.H);
const bottom = () => Math.min(120, 0.18 * view.H);

function wanted(p: FencePiece, hammer: boolean): boolean {
  if (hammering.now?.id === p.id) return false; // the progress bar of the work is shown there
  const worn = damaged(p);
  if (p.kind === 'pen' && !worn) return false;
  const { x, z } = player.pos;
  if (hammer) return near(p, x, z, WITH_HAMMER);
  return worn && near(p, x, z, game.time - p.hurtAt < FRESH ? STRUCK : BESIDE);
}

/** Returns the height of the label above the ground, in metres. */
function heightOf({ kind, tier }: FencePiece): number {
  if (kind === 'pen') return 1.1;
  if (kind === 'gate') return tier > 2 ? 2.3 : 1.9;
  return tier === 4 ? 2 : tier === 3 ? 1.5 : 1.55;
}

/** Half of a label's height in pixels, to centre it over the piece. */
const HALF = 10;
/** Distance in pixels by which a label may move aside to avoid others. */
const ASIDE = 40;

/** Shows labels over the fence with the hit points of its pieces and, with the hammer in hand, their tiers. */
export function fenceLabels(): void {
  let n = 0;
  if (game.state === 'playing' && !inside.indoors) {
    const hammer = fenceOn();
    for (const list of [fence.secs, fence.doors, fence.pens]) {
      for (const p of list) if (n < MOST && wanted(p, hammer)) n += put(n, p, hammer);
    }
  }
  for (let i = n; i < pool.length; i++) hide((pool[i] as Label).element, true);
}

/** Shows the label with index `i` over a piece. Returns the number of labels used: 0 if the piece is off screen. */
function put(i: number, p: FencePiece, hammer: boolean): 0 | 1 {
  const at = toScreen(p.x, heightOf(p), p.z);
  if (!at.ok || at.y < top() || at.y > view.H - bottom() || at.x < 0 || at.x > view.W) return 0;
  const label = pool[i] ?? newLabel();
  hide(label.element, false);
  floatOver(`cerca ${p.id}`, label.element, { x: at.x, y: at.y + HALF }, ASIDE);
  const pct = hpPct(p);
  const says = p.built ? `${pct} ${hammer && p.kind !== 'pen' ? p.tier : ''}` : '+';
  if (label.says === says) return 1;
  label.says = says;
  label.element.className = `fence-label ${p.built ? '' : 'free'}`;
  render(p.built ? bar(pct, hammer && p.kind !== 'pen' ? p.tier : 0) : '+', label.element);
  return 1;
}

const bar = (pct: number, tier: number) => {
  const tone = pct > 60 ? 'leaf' : pct > 30 ? 'sun' : 'berry';
  return html`${tier ? html`<b>${tier}</b>` : nothing}<i style="--left:${pct}%;--tone:var(--${tone})"></i>${
    tier && tone === 'leaf' ? nothing : html`<span>${pct}%</span>`
  }`;
};

function newLabel(): Label {
  const element = document.createElement('div');
  $('floaters')?.append(element);
  const label = { element, says: '' };
  pool.push(label);
  return label;
}

whenLeaving(() => {
  for (const { element } of pool.splice(0)) element.remove();
});
