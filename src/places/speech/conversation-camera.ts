import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { camera, toScreen } from '../../engine/core/stage';
import { foeNear } from '../../farm/actions';
import { isChoosingPlace } from '../../farm/building/arrange';
import { distanceToPlayer, player } from '../../farm/player';
import { cameraOverride, viewShiftInPlay } from '../../shell/camera';
import { interfaceRects, personRect } from '../../shell/label-placement';
import { isAwaitingAnswer } from './answers';
import { bubbleHeight } from './bubble';
import type { Speaker } from './lines';
import { ANSWER_DISTANCE, fala } from './say';

// During a conversation the camera's picture shifts, so that the player's character, the speaker and the bubble stay
// visible between the HUD at the top and the answers at the bottom.

/** Distance in metres within which an enemy prevents the shift, because the player has to see the fight. */
const FIGHT_DISTANCE = 10;
/** Minimum pixels between the two characters and the HUD above and below them. */
const HUD_GAP = 10;
/** Share of the window's width that is reserved for the controls at each side. */
const SIDE_MARGIN = 0.1;
/** Maximum shift of the camera's picture, as a share of the window. */
const MAX_SHIFT = 0.4;

const conversation = {
  /** the speaker for whom the picture is shifted */
  speaker: null as Speaker | null,
  /** top and bottom of the free area, in pixels; it only shrinks during a conversation, to prevent jumps */
  top: 0,
  bottom: 0,
};

const isPlayerBusy = () =>
  game.state !== 'playing' ||
  isChoosingPlace() ||
  cameraOverride.target !== null ||
  foeNear(FIGHT_DISTANCE) !== null;

/**
 * Returns the character who is in conversation with the player, or null. The character must be waiting for an answer or
 * have more to say; short calls and remarks are no conversation.
 */
function findPartner(): Speaker | null {
  const line = fala.currentLine;
  if (
    !line?.hasBubble ||
    isPlayerBusy() ||
    distanceToPlayer(line.speaker.getPosition()) > ANSWER_DISTANCE
  )
    return null;
  const isContinuing =
    !line.ended && (line.onSpoken !== undefined || conversation.speaker === line.speaker);
  return isContinuing || isAwaitingAnswer(line.speaker) ? line.speaker : null;
}

/**
 * Returns the shift that centres the range from `start` to `end` between `min` and `max`. If the range doesn't fit,
 * `end` is moved to `max`.
 */
const shiftToCentre = (start: number, end: number, min: number, max: number) =>
  Math.min((min + max - start - end) / 2, max - end);

viewShiftInPlay.wrap((inner) => () => {
  const speaker = findPartner();
  if (speaker !== conversation.speaker)
    setFields(conversation, { speaker, top: 0, bottom: view.height });
  const playerBox = speaker && personRect(player.pos);
  const speakerBox = speaker && personRect(speaker.getPosition());
  if (!playerBox || !speakerBox) return inner();
  // the current shift of the picture; the boxes contain it, so it is taken out below
  const { offsetX = 0, offsetY = 0 } = camera.view?.enabled ? camera.view : {};
  const left = Math.min(playerBox.left, speakerBox.left);
  const right = Math.max(playerBox.right, speakerBox.right);
  const margin = SIDE_MARGIN * view.width;
  const shiftX = clamp(0, margin - left - offsetX, view.width - margin - right - offsetX);
  for (const box of interfaceRects()) {
    if (box.right < left || box.left > right) continue;
    if (box.top + box.bottom < view.height)
      conversation.top = Math.max(conversation.top, box.bottom);
    else conversation.bottom = Math.min(conversation.bottom, box.top);
  }
  const { x, z } = speaker.getPosition();
  const top = Math.min(
    playerBox.top,
    speakerBox.top,
    toScreen(x, speaker.bubbleY, z).y - bubbleHeight(),
  );
  const bottom = Math.max(playerBox.bottom, speakerBox.bottom);
  const shiftY = shiftToCentre(
    top + offsetY,
    bottom + offsetY,
    conversation.top + HUD_GAP,
    conversation.bottom - HUD_GAP,
  );
  return {
    right: clamp(shiftX / view.width, -MAX_SHIFT, MAX_SHIFT),
    up: clamp(-shiftY / view.height, -MAX_SHIFT, MAX_SHIFT),
  };
});
