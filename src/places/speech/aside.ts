import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { camera, toScreen } from '../../engine/core/stage';
import { foeNear } from '../../farm/actions';
import { arrange } from '../../farm/building/arrange';
import { placement } from '../../farm/building/placing';
import { distanceToPlayer, player } from '../../farm/player';
import { glance, playShift } from '../../shell/camera';
import { interfaceBoxes, personBox } from '../../shell/free-spot';
import { isAwaitingAnswer } from './answers';
import { bubbleHeight } from './bubble';
import type { Speaker } from './lines';
import { ANSWER_DISTANCE, fala } from './say';

// During a conversation the camera's picture shifts, so that the player's character, the speaker and the bubble stay
// visible between the HUD at the top and the answers at the bottom.

/** Distance in metres within which an enemy stops the shift, because the player has to fight. */
const FIGHT_DISTANCE = 10;
/** Minimum pixels between the two characters and the HUD above and below them. */
const HUD_GAP = 10;
/** Share of the window's width at each side that is left to the controls. */
const SIDE_MARGIN = 0.1;
/** Maximum shift, as a share of the window. */
const MAX_SHIFT = 0.4;

const conversation = {
  /** the speaker for whom the picture is shifted */
  w: null as Speaker | null,
  /** top and bottom of the free area, in pixels; it only shrinks during a conversation, to prevent jumps */
  top: 0,
  low: 0,
};

const isBusy = () =>
  game.state !== 'playing' ||
  placement.now !== null ||
  arrange.now !== null ||
  glance.at !== null ||
  foeNear(FIGHT_DISTANCE) !== null;

/**
 * Returns the character in conversation with the player: one who waits for an answer or has more to say. Calls and
 * remarks in passing don't count.
 */
function findPartner(): Speaker | null {
  const line = fala.cur;
  if (!line?.bub || isBusy() || distanceToPlayer(line.w.at()) > ANSWER_DISTANCE) return null;
  const goesOn = !line.ended && (line.then !== undefined || conversation.w === line.w);
  return goesOn || isAwaitingAnswer(line.w) ? line.w : null;
}

/** Shift that centres the range from–to between `first` and `last`. If it doesn't fit, `to` is moved to `last`. */
const shiftToCentre = (from: number, to: number, first: number, last: number) =>
  Math.min((first + last - from - to) / 2, last - to);

playShift.wrap((inner) => () => {
  const speaker = findPartner();
  if (speaker !== conversation.w) set(conversation, { w: speaker, top: 0, low: view.H });
  const playerBox = speaker && personBox(player.pos);
  const speakerBox = speaker && personBox(speaker.at());
  if (!playerBox || !speakerBox) return inner();
  // positions as they would be without the current shift
  const { offsetX = 0, offsetY = 0 } = camera.view?.enabled ? camera.view : {};
  const left = Math.min(playerBox.left, speakerBox.left);
  const right = Math.max(playerBox.right, speakerBox.right);
  const side = SIDE_MARGIN * view.W;
  const across = clamp(0, side - left - offsetX, view.W - side - right - offsetX);
  for (const box of interfaceBoxes()) {
    if (box.right < left || box.left > right) continue;
    if (box.top + box.bottom < view.H) conversation.top = Math.max(conversation.top, box.bottom);
    else conversation.low = Math.min(conversation.low, box.top);
  }
  const { x, z } = speaker.at();
  const top = Math.min(
    playerBox.top,
    speakerBox.top,
    toScreen(x, speaker.headY, z).y - bubbleHeight(),
  );
  const low = Math.max(playerBox.bottom, speakerBox.bottom);
  const down = shiftToCentre(
    top + offsetY,
    low + offsetY,
    conversation.top + HUD_GAP,
    conversation.low - HUD_GAP,
  );
  return {
    right: clamp(across / view.W, -MAX_SHIFT, MAX_SHIFT),
    up: clamp(-down / view.H, -MAX_SHIFT, MAX_SHIFT),
  };
});
