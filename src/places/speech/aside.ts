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

// While somebody talks with the player, the picture stands aside: farmer and speaker are seen between
// what hangs at the top and the answers, with the bubble over the speaker's head.

/** Metres within which a haunt is a fight. */
const FIGHT = 10;
/** Pixels between them and what lies over and under them. */
const GAP = 10;
/** Controls hang at the sides: so much of the window is left to them. */
const SIDE = 0.1;
/** No picture moves farther, as a share of the window. */
const FARTHEST = 0.4;

const talk = {
  /** for whom the picture stands aside */
  w: null as Speaker | null,
  /** where it is free from and down to: what has once needed room in a talk may come again */
  top: 0,
  low: 0,
};

const busy = () =>
  game.state !== 'playing' ||
  placement.now !== null ||
  arrange.now !== null ||
  glance.at !== null ||
  foeNear(FIGHT) !== null;

/** Who talks with the player: he waits for an answer, or has more to say. A call or a remark in passing is none. */
function partner(): Speaker | null {
  const line = fala.cur;
  if (!line?.bub || busy() || toPlayer(line.w.at()) > WAITS) return null;
  const goesOn = !line.ended && (line.then !== undefined || talk.w === line.w);
  return goesOn || hasAnswers(line.w) ? line.w : null;
}

/** The way to the middle between two ends; who doesn't fit stands at the far one. */
const toMiddle = (from: number, to: number, first: number, last: number) =>
  Math.min((first + last - from - to) / 2, last - to);

playAside.wrap((inner) => () => {
  const w = partner();
  if (w !== talk.w) set(talk, { w, top: 0, low: view.H });
  const me = w && bodyAt(player.pos);
  const him = w && bodyAt(w.at());
  if (!me || !him) return inner();
  // where they would stand if the picture had not moved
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
