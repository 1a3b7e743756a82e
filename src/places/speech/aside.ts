import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { camera, toScreen } from '../../engine/core/stage';
import { foeNear } from '../../farm/actions';
import { arrange } from '../../farm/building/arrange';
import { placement } from '../../farm/building/placing';
import { player, toPlayer } from '../../farm/player';
import { glance, playAside } from '../../shell/camera';
import { bodyAt, keptBoxes } from '../../shell/free-spot';
import { hasAnswers } from './answers';
import { bubbleHigh } from './bubble';
import type { Speaker } from './lines';
import { fala, WAITS } from './say';

// During a conversation the camera's picture shifts, so that the player's character, the speaker and the bubble stay
// visible between the HUD at the top and the answers at the bottom.

/** Distance in metres within which an enemy stops the shift, because the player has to fight. */
const FIGHT = 10;
/** Minimum pixels between the two characters and the HUD above and below them. */
const GAP = 10;
/** Share of the window's width at each side that is left to the controls. */
const SIDE = 0.1;
/** Maximum shift, as a share of the window. */
const FARTHEST = 0.4;

const talk = {
  /** the speaker for whom the picture is shifted */
  w: null as Speaker | null,
  /** top and bottom of the free area, in pixels; it only shrinks during a conversation, to prevent jumps */
  top: 0,
  low: 0,
};

const busy = () =>
  game.state !== 'playing' ||
  placement.now !== null ||
  arrange.now !== null ||
  glance.at !== null ||
  foeNear(FIGHT) !== null;

/**
 * Returns the character in conversation with the player: one who waits for an answer or has more to say. Calls and
 * remarks in passing don't count.
 */
function partner(): Speaker | null {
  const line = fala.cur;
  if (!line?.bub || busy() || toPlayer(line.w.at()) > WAITS) return null;
  const goesOn = !line.ended && (line.then !== undefined || talk.w === line.w);
  return goesOn || hasAnswers(line.w) ? line.w : null;
}

/** Shift that centres the range from–to between `first` and `last`. If it doesn't fit, `to` is moved to `last`. */
const toMiddle = (from: number, to: number, first: number, last: number) =>
  Math.min((first + last - from - to) / 2, last - to);

playAside.wrap((inner) => () => {
  const w = partner();
  if (w !== talk.w) set(talk, { w, top: 0, low: view.H });
  const me = w && bodyAt(player.pos);
  const him = w && bodyAt(w.at());
  if (!me || !him) return inner();
  // positions as they would be without the current shift
  const { offsetX = 0, offsetY = 0 } = camera.view?.enabled ? camera.view : {};
  const left = Math.min(me.left, him.left);
  const right = Math.max(me.right, him.right);
  const side = SIDE * view.W;
  const across = clamp(0, side - left - offsetX, view.W - side - right - offsetX);
  for (const box of keptBoxes()) {
    if (box.right < left || box.left > right) continue;
    if (box.top + box.bottom < view.H) talk.top = Math.max(talk.top, box.bottom);
    else talk.low = Math.min(talk.low, box.top);
  }
  const { x, z } = w.at();
  const top = Math.min(me.top, him.top, toScreen(x, w.headY, z).y - bubbleHigh());
  const low = Math.max(me.bottom, him.bottom);
  const down = toMiddle(top + offsetY, low + offsetY, talk.top + GAP, talk.low - GAP);
  return {
    right: clamp(across / view.W, -FARTHEST, FARTHEST),
    up: clamp(-down / view.H, -FARTHEST, FARTHEST),
  };
});
