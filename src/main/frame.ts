import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { camera, SUN_OFF, scene, stage, sun } from '../engine/core/stage';
import { updateFloaters } from '../engine/effects/floaters';
import { updateParticles } from '../engine/effects/particles';
import { updateFx } from '../engine/effects/rings';
import { flushRocks } from '../engine/world/rocks';
import { flushTrees } from '../engine/world/trees';
import { seaFrame } from '../engine/world/water';
import { updateCrops } from '../farm/beds';
import { updateClock } from '../farm/clock';
import { netMode, saveGame } from '../farm/hooks';
import { updateFeeding } from '../farm/house';
import { updateLighting } from '../farm/lighting';
import { inside, player } from '../farm/player';
import { poseFarmer } from '../farm/poses';
import { updatePlayer } from '../farm/walking';
import { updateRocks, updateTrees } from '../farm/woods';
import { updateTarget } from '../shell/aim';
import { updateCamera } from '../shell/camera';
import { updateHUD } from '../shell/hud';
import { paused } from '../shell/panels';
import { updateTouch } from '../shell/touch-controls';
import { guard, runAll, type Steps } from './steps';

/** The world's own course, while somebody plays. */
const LIVE: Steps = [
  ['relógio', updateClock],
  ['fazendeiro', updatePlayer],
  ['canteiros', updateCrops],
];

/** What only the device that runs the farm moves on; a guest draws what it was sent. */
const OWN: Steps = [
  ['árvores', updateTrees],
  ['pedras', updateRocks],
  ['cochos', updateFeeding],
];
const GUEST: Steps = [
  ['árvores', flushTrees],
  ['pedras', flushRocks],
];

/** What never stands still, up to the picture. */
const ALWAYS: Steps = [
  ['partículas', updateParticles],
  ['anéis', updateFx],
  ['luz', updateLighting],
  ['mar', seaFrame],
  ['câmera', updateCamera],
  ['sol', moveSun],
  ['mira', updateTarget],
  ['imagem', () => stage.renderer?.render(curScene(), camera)],
  ['textos', updateFloaters],
];

/** The scene on show: the farm, until a room has one of its own. */
export const curScene = hook(() => scene);

/** Slows the world for a moment after a heavy blow; gets and returns the step in seconds. */
export const hitStop = hook((dt: number): number => dt);

/** Seconds of play between two savings. */
const AUTOSAVE = 15;
/** The longest step of the world: a pause must not make it jump. */
const LONGEST = 0.05;

export const loop = {
  /** time stamp of the last frame, in ms */
  last: 0,
  /** seconds played since the last saving */
  saveT: 0,
};

/** One step of the whole game, once for each picture of the display. */
export const frame = hook((now: number): void => {
  requestAnimationFrame(frame);
  if (document.hidden && !netMode()) {
    loop.last = now;
    return;
  }
  const dt = hitStop(clamp((now - loop.last) / 1000, 0, LONGEST));
  loop.last = now;
  game.time += dt;

  if ((game.state === 'playing' || game.state === 'panel') && !paused()) {
    runAll(LIVE, dt);
    runAll(netMode() === 'guest' ? GUEST : OWN, dt);
  } else guard('pose', poseFarmer, dt);

  runAll(ALWAYS, dt);
  if (game.state !== 'menu') guard('painel', updateHUD);
  guard('toque', updateTouch);
  if (game.state === 'playing') autosave(dt);
});

function autosave(dt: number) {
  loop.saveT += dt;
  if (loop.saveT <= AUTOSAVE) return;
  loop.saveT = 0;
  saveGame();
}

/** The sun lights the ground around the player, and the sky goes with the camera. */
function moveSun() {
  const menu = game.state === 'menu';
  const { x, z } = inside.indoors ? player.outPos : player.pos;
  const [fx, fz] = menu ? [0, 0] : [x, z];
  sun.position.set(fx + SUN_OFF.x, SUN_OFF.y, fz + SUN_OFF.z);
  sun.target.position.set(fx, 0, fz);
  stage.sky?.position.copy(camera.position);
}
