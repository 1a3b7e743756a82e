import './floors';
import { pageOpens, view } from '../engine/core/page';
import { camera, frame, openStage, scene, stage } from '../engine/core/stage';
import { applyIcons, renderIcons } from '../engine/icons/factory';
import { buildFarmHouse } from '../engine/models/farm-house';
import { buildFarmer } from '../engine/models/farmer';
import { readyFarm } from '../engine/world/ahead';
import { buildWorld, LONGEST } from '../engine/world/build';
import { START } from '../engine/world/landmarks';
import { house } from '../farm/house';
import { player } from '../farm/player';
import { startOnline } from '../online/room/playing';
import { updateCamera } from '../shell/camera';
import { guardDoublePresses } from '../shell/controls/double-press';
import { bindInput } from '../shell/controls/input';
import { startGame } from '../shell/home/begin';
import { bindHome, homeMsg, renderHome } from '../shell/home/home';
import { buildHotbar } from '../shell/hotbar';
import { guardPresses } from '../shell/panels';
import { armMusic } from '../shell/sound/music';
import { answerAppShell } from './app-bridge';
import { loop } from './frame';
import { saveOnLeaving } from './saved/saving';
import { SHOWCASE } from './showcase';
import './start';
import './saved/load';

/**
 * Starts the page, once; without a renderer the start screen says why there is no game. Its buttons
 * come first, and the farm is built behind them piece by piece.
 */
export async function boot(): Promise<void> {
  for (const begin of [startGame, startOnline]) begin.wrap(onceItStands);
  armMusic();
  guardPresses();
  guardDoublePresses();
  bindInput();
  bindHome();
  renderHome();
  saveOnLeaving();
  answerAppShell();
  await new Promise((done) => requestAnimationFrame(() => setTimeout(done))); // they are seen
  if (!openStage()) return;
  for (const make of AHEAD) {
    await breath();
    make();
  }
  await breath();
  player.pos.set(START.x, 0, START.z);
  player.outPos.copy(player.pos);
  buildWorld();
  await breath();
  player.rig = buildFarmer();
  scene.add(player.rig.root);
  resize();
  window.addEventListener('resize', resize);
  updateCamera(0);
  await breath();
  const ready = [readyFarm()];
  for (const show of SHOWCASE) {
    await breath();
    show();
  }
  ready.push(readyFarm());
  await Promise.allSettled(ready); // without it the first picture only takes longer
  renderIcons();
  pageOpens();
  startLoop();
  farm.stands = true;
  farm.asked?.();
}

/** What is made before the world is put together, one by one. */
const AHEAD = [...LONGEST, () => buildFarmHouse(house.lvl), buildFarmer];

/** Lets the page answer a press. */
const breath = () => new Promise((done) => setTimeout(done));

const farm = { stands: false, asked: null as (() => void) | null };

/** Who wants to play before the farm stands does so as soon as it does. */
const onceItStands =
  <Asked extends unknown[]>(begin: (...asked: Asked) => void) =>
  (...asked: Asked) => {
    if (farm.stands) begin(...asked);
    else {
      farm.asked = () => begin(...asked);
      homeMsg('Abrindo a porteira…');
    }
  };

/** One picture of the display sets the clock, and the next is the first of the farm. */
function startLoop() {
  requestAnimationFrame((now) => {
    loop.last = now;
    requestAnimationFrame(frame);
    requestAnimationFrame(() => setTimeout(askFirstIcons));
  });
}

/** What play begins with is pictured while the player still chooses, but after the farm. */
function askFirstIcons() {
  applyIcons();
  buildHotbar();
}

/** Fits the picture to the window. */
export function resize(): void {
  view.W = window.innerWidth;
  view.H = window.innerHeight;
  stage.renderer?.setSize(view.W, view.H, false);
  camera.aspect = view.W / Math.max(1, view.H);
  camera.updateProjectionMatrix();
}
