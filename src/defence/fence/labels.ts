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
  /** what it shows, as text */
  says: string;
}

const pool: Label[] = [];
const MOST = 64;

/** Metres from the farmer within which a piece shows what is left of it. */
const WITH_HAMMER = 16;
const BESIDE = 7;
const STRUCK = 30;
/** Seconds for which a blow is worth telling. */
const FRESH = 2.5;

/** Pixels at the window's top and bottom that belong to the clock and the tools; a low window has less. */
const top = () => Math.min(80, 0.14 * view.H);
const bottom = () => Math.min(120, 0.18 * view.H);

function wanted(p: FencePiece, hammer: boolean): boolean {
  if (hammering.now?.id === p.id) return false; // there stands how far the work is
  const worn = damaged(p);
  if (p.kind === 'pen' && !worn) return false;
  const { x, z } = player.pos;
  if (hammer) return near(p, x, z, WITH_HAMMER);
  return worn && near(p, x, z, game.time - p.hurtAt < FRESH ? STRUCK : BESIDE);
}

/** Height of the label over a piece, in metres. */
function heightOf({ kind, tier }: FencePiece): number {
  if (kind === 'pen') return 1.1;
  if (kind === 'gate') return tier > 2 ? 2.3 : 1.9;
  return tier === 4 ? 2 : tier === 3 ? 1.5 : 1.55;
}

/** Half of a label's height in pixels: its middle lies over the piece. */
const HALF = 10;
/** Pixels that it may step aside. */
const ASIDE = 40;

/** Says over the fence what is left of its pieces, and with the hammer in hand how strong they are. */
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

/** Shows the label of that number over a piece; how many that took. */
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
