import './labels.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { onLeaveFarm } from '../../engine/core/later';
import { $, setHidden, view } from '../../engine/core/page';
import { isNear } from '../../engine/core/points';
import { toScreen } from '../../engine/core/stage';
import { inside, player } from '../../farm/player';
import { floatLabel } from '../../shell/free-spot';
import { fence } from './fence';
import { fenceOn } from './hammer';
import { type FencePiece, hpPct, isDamaged } from './piece';
import { hammering } from './work';

interface Label {
  element: HTMLElement;
  /** what the label shows, as text */
  says: string;
}

const labels: Label[] = [];
const MAX_LABELS = 64;

/**
 * Distance from the player, in metres, within which a piece shows its hit points: with the hammer in hand, without it,
 * and just after a blow.
 */
const HAMMER_DISTANCE = 16;
const DAMAGE_DISTANCE = 7;
const HIT_DISTANCE = 30;
/** Seconds for which a piece counts as just hit. */
const RECENT_HIT_TIME = 2.5;

/**
 * Height in pixels of the strips at the window's top and bottom that the clock and the tool bar cover; less in a low
 * window.
 */
const topMargin = () => Math.min(80, 0.14 * view.H);
const bottomMargin = () => Math.min(120, 0.18 * view.H);

function shouldShowLabel(piece: FencePiece, hammer: boolean): boolean {
  if (hammering.now?.id === piece.id) return false; // the progress bar of the work is shown there
  const worn = isDamaged(piece);
  if (piece.kind === 'pen' && !worn) return false;
  const { x, z } = player.pos;
  if (hammer) return isNear(piece, x, z, HAMMER_DISTANCE);
  return (
    worn &&
    isNear(piece, x, z, game.time - piece.hurtAt < RECENT_HIT_TIME ? HIT_DISTANCE : DAMAGE_DISTANCE)
  );
}

/** Returns the height of the label above the ground, in metres. */
function labelHeight({ kind, tier }: FencePiece): number {
  if (kind === 'pen') return 1.1;
  if (kind === 'gate') return tier > 2 ? 2.3 : 1.9;
  return tier === 4 ? 2 : tier === 3 ? 1.5 : 1.55;
}

/** Half of a label's height in pixels, to centre it over the piece. */
const HALF_HEIGHT = 10;
/** Distance in pixels by which a label may move aside to avoid others. */
const MAX_SHIFT = 40;

/** Shows labels over the fence with the hit points of its pieces and, with the hammer in hand, their tiers. */
export function fenceLabels(): void {
  let n = 0;
  if (game.state === 'playing' && !inside.indoors) {
    const hammer = fenceOn();
    for (const list of [fence.secs, fence.doors, fence.pens]) {
      for (const piece of list)
        if (n < MAX_LABELS && shouldShowLabel(piece, hammer)) n += showLabel(n, piece, hammer);
    }
  }
  for (let i = n; i < labels.length; i++) setHidden((labels[i] as Label).element, true);
}

/** Shows the label with index `i` over a piece. Returns the number of labels used: 0 if the piece is off screen. */
function showLabel(i: number, piece: FencePiece, hammer: boolean): 0 | 1 {
  const at = toScreen(piece.x, labelHeight(piece), piece.z);
  if (!at.ok || at.y < topMargin() || at.y > view.H - bottomMargin() || at.x < 0 || at.x > view.W)
    return 0;
  const label = labels[i] ?? newLabel();
  setHidden(label.element, false);
  floatLabel(`cerca ${piece.id}`, label.element, { x: at.x, y: at.y + HALF_HEIGHT }, MAX_SHIFT);
  const pct = hpPct(piece);
  const says = piece.built ? `${pct} ${hammer && piece.kind !== 'pen' ? piece.tier : ''}` : '+';
  if (label.says === says) return 1;
  label.says = says;
  label.element.className = `fence-label ${piece.built ? '' : 'free'}`;
  render(
    piece.built ? hpBar(pct, hammer && piece.kind !== 'pen' ? piece.tier : 0) : '+',
    label.element,
  );
  return 1;
}

const hpBar = (pct: number, tier: number) => {
  const tone = pct > 60 ? 'leaf' : pct > 30 ? 'sun' : 'berry';
  return html`${tier ? html`<b>${tier}</b>` : nothing}<i style="--left:${pct}%;--tone:var(--${tone})"></i>${
    tier && tone === 'leaf' ? nothing : html`<span>${pct}%</span>`
  }`;
};

function newLabel(): Label {
  const element = document.createElement('div');
  $('floaters')?.append(element);
  const label = { element, says: '' };
  labels.push(label);
  return label;
}

onLeaveFarm(() => {
  for (const { element } of labels.splice(0)) element.remove();
});
