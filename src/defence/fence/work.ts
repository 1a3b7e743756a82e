import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { whenLeaving } from '../../engine/core/later';
import { clamp } from '../../engine/core/maths';
import { once } from '../../engine/core/once';
import { $, hide } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { sfx } from '../../engine/sound/sfx';
import { faceTo, onImpact, startAct } from '../../farm/actions';
import { closePanels, toast } from '../../farm/page';
import { player, toPlayer } from '../../farm/player';
import { toolReady } from '../../farm/tools';
import { rooted } from '../../farm/walking';
import { act } from '../../shell/controls/act';
import { interactNear } from '../../shell/controls/use/uses';
import { floatOver } from '../../shell/free-spot';
import { chips } from './damage';
import { findPiece } from './fence';
import { FENCE_DEEDS, type FenceJob, fenceOn, whyNot } from './hammer';
import type { FencePiece } from './piece';

/** Duration of each kind of work, in seconds. */
const FENCE_WORK: Record<FenceJob, number> = { up: 3, gate: 2.5, fix: 1.5 };

/**
 * Distance in metres from the piece beyond which the work is cancelled: the player was moved away, for example carried
 * home.
 */
const GONE = 4;

interface FenceWork {
  id: string;
  kind: FenceJob;
  /** the piece's tier when the work began */
  tier: number;
  /** seconds worked so far */
  t: number;
  /** point that the hammer hits */
  at: Pos;
}

/** The player's current work on the fence, or null. */
export const hammering = { now: null as FenceWork | null };

/** Returns the point of a piece that is nearest to a given point. A gate is worked on in its middle. */
export function pointOn(p: FencePiece, { x, z }: Pos): Pos {
  if (p.kind === 'gate') return { x: p.x, z: p.z };
  return {
    x: clamp(x, Math.min(p.ax, p.bx), Math.max(p.ax, p.bx)),
    z: clamp(z, Math.min(p.az, p.bz), Math.max(p.az, p.bz)),
  };
}

/** Starts work on a piece, or tells the player why it isn't possible. The price is paid when the work is done. */
export function fenceWorkStart(p: FencePiece, kind: FenceJob): void {
  if (hammering.now || !toolReady('martelo')) return;
  const why = whyNot(p, kind);
  if (why) toast(why);
  if (why !== null) return;
  closePanels();
  player.tool = 'martelo';
  player.act = null;
  hammering.now = { id: p.id, kind, tier: p.tier, t: 0, at: pointOn(p, player.pos) };
}

/** Continues the work on the fence, and completes it when its time is up. */
export function fenceWorkFrame(dt: number): void {
  const { now } = hammering;
  const p = now && findPiece(now.id);
  // the piece no longer exists, or the player has gone indoors, moved away or taken another tool
  if (!now || !p || !fenceOn() || toPlayer(now.at) > GONE) {
    fenceWorkStop();
    return;
  }
  if (game.state !== 'playing') return;
  const { x, z } = now.at;
  now.t += dt;
  faceTo(x, z);
  if (!player.act) {
    startAct('martelo', x, z);
    onImpact(() => {
      chips(p, 5, 0.55, now.at, true);
      sfx.chop();
    });
  }
  if (now.t < FENCE_WORK[now.kind]) return;
  fenceWorkStop();
  player.act = null;
  FENCE_DEEDS[now.kind]({ id: p.id, tier: now.tier });
}

/** Cancels the work. Nothing is paid. */
export function fenceWorkStop(): void {
  if (!hammering.now) return;
  hammering.now = null;
  bubble().hidden = true;
}
whenLeaving(fenceWorkStop);

// while hammering, the player can't walk or do anything else
rooted.wrap((inner) => () => hammering.now !== null || inner());
act.wrap((inner) => (tg) => {
  if (!hammering.now) inner(tg);
});
interactNear.wrap((inner) => () => {
  if (!hammering.now) inner();
});

const bubble = once(() => {
  const element = document.createElement('div');
  element.className = 'build-label work';
  $('floaters')?.append(element);
  return element;
});

/** Shows the progress of the work over the piece. */
export function showWork(): void {
  const { now } = hammering;
  const p = now && findPiece(now.id);
  if (!p) return;
  const element = bubble();
  const at = toScreen(p.x, p.kind === 'gate' ? 2.2 : 1.7, p.z);
  hide(element, game.state !== 'playing' || !at.ok);
  if (!element.hidden) floatOver('martelo', element, at);
  const pct = Math.min(100, Math.round((100 * now.t) / FENCE_WORK[now.kind]));
  render(
    html`${ico('martelo', 's')}<span class="bar"><i style="width:${pct}%"></i></span>`,
    element,
  );
}
