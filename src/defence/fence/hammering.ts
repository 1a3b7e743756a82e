import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import { once } from '../../engine/core/once';
import { $, setHidden } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { sfx } from '../../engine/sound/sfx';
import { onImpact, startAct, turnPlayerTo } from '../../farm/actions';
import { closePanels, toast } from '../../farm/page';
import { distanceToPlayer, player, stopPlayer } from '../../farm/player';
import { toolReady } from '../../farm/tools';
import { isHeldInPlace } from '../../farm/walking';
import { act } from '../../shell/controls/act';
import { interactNear } from '../../shell/controls/use/action-finders';
import { placeLabelNear } from '../../shell/label-placement';
import { throwChips } from './damage';
import { findPiece } from './fence';
import { FENCE_DEEDS, type FenceWorkKind, fenceOn, whyWorkCannotStart } from './hammer';
import type { FencePiece } from './piece';

/** Duration of each kind of work, in seconds. */
const FENCE_WORK: Record<FenceWorkKind, number> = { up: 3, gate: 2.5, fix: 1.5 };

/**
 * Distance in metres from the piece of fence beyond which the work is cancelled. The player can't walk meanwhile, but
 * haunts may push them away.
 */
const MAX_WORK_DISTANCE = 4;

interface FenceWork {
  id: string;
  workKind: FenceWorkKind;
  /** the piece's tier when the work began */
  tier: number;
  /** seconds worked so far */
  elapsedTime: number;
  /** point that the hammer hits */
  impactPoint: Pos;
}

/** The player's current work on the fence, or null. */
export const hammering = { currentWork: null as FenceWork | null };

/** Returns the point of a piece of fence that is nearest to a given point; for a gate always its middle. */
export function nearestPointOn(piece: FencePiece, { x, z }: Pos): Pos {
  if (piece.kind === 'gate') return { x: piece.x, z: piece.z };
  return {
    x: clamp(x, Math.min(piece.startX, piece.endX), Math.max(piece.startX, piece.endX)),
    z: clamp(z, Math.min(piece.startZ, piece.endZ), Math.max(piece.startZ, piece.endZ)),
  };
}

/** Starts work on a piece of fence, or tells the player why it isn't possible. The price is paid at the end. */
export function fenceWorkStart(piece: FencePiece, workKind: FenceWorkKind): void {
  if (hammering.currentWork || !toolReady('martelo')) return;
  const reason = whyWorkCannotStart(piece, workKind);
  if (reason) toast(reason);
  if (reason !== null) return;
  closePanels();
  player.tool = 'martelo';
  player.act = null;
  hammering.currentWork = {
    id: piece.id,
    workKind,
    tier: piece.tier,
    elapsedTime: 0,
    impactPoint: nearestPointOn(piece, player.pos),
  };
}

/** Continues the work on the fence, and completes it when its time is up. */
export function fenceWorkFrame(dt: number): void {
  const { currentWork } = hammering;
  const piece = currentWork && findPiece(currentWork.id);
  // cancels the work if the piece no longer exists, or if the player has gone indoors, moved away or taken another tool
  if (
    !currentWork ||
    !piece ||
    !fenceOn() ||
    distanceToPlayer(currentWork.impactPoint) > MAX_WORK_DISTANCE
  ) {
    fenceWorkStop();
    return;
  }
  if (game.state !== 'playing') return;
  const { x, z } = currentWork.impactPoint;
  currentWork.elapsedTime += dt;
  turnPlayerTo(x, z);
  if (!player.act) {
    startAct('martelo', x, z);
    onImpact(() => {
      throwChips(piece, 5, 0.55, currentWork.impactPoint, true);
      sfx.chop();
    });
  }
  if (currentWork.elapsedTime < FENCE_WORK[currentWork.workKind]) return;
  fenceWorkStop();
  player.act = null;
  FENCE_DEEDS[currentWork.workKind]({ id: piece.id, tier: currentWork.tier });
}

/** Cancels the work. Nothing is paid. */
export function fenceWorkStop(): void {
  if (!hammering.currentWork) return;
  hammering.currentWork = null;
  workProgressLabel().hidden = true;
}
stopPlayer.after(fenceWorkStop);

// while hammering, the player can't walk or do anything else
isHeldInPlace.wrap((inner) => () => hammering.currentWork !== null || inner());
act.wrap((inner) => (target) => {
  if (!hammering.currentWork) inner(target);
});
interactNear.wrap((inner) => () => {
  if (!hammering.currentWork) inner();
});

/** Creates the label that shows the progress of the work on the fence. */
const workProgressLabel = once(() => {
  const element = document.createElement('div');
  element.className = 'build-label work';
  $('floaters')?.append(element);
  return element;
});

/** Shows the progress of the work over the piece of fence. */
export function showWorkProgress(): void {
  const { currentWork } = hammering;
  const piece = currentWork && findPiece(currentWork.id);
  if (!piece) return;
  const element = workProgressLabel();
  const screenPos = toScreen(piece.x, piece.kind === 'gate' ? 2.2 : 1.7, piece.z);
  setHidden(element, game.state !== 'playing' || !screenPos.isInFront);
  if (!element.hidden) placeLabelNear('martelo', element, screenPos);
  const percent = Math.min(
    100,
    Math.round((100 * currentWork.elapsedTime) / FENCE_WORK[currentWork.workKind]),
  );
  render(
    html`${ico('martelo', 's')}<span class="bar"><i style="width:${percent}%"></i></span>`,
    element,
  );
}
