import './ground';
import { pageOpens, view } from '../engine/core/page';
import { camera, frame, openStage, scene, stage } from '../engine/core/stage';
import { applyIcons, renderIcons } from '../engine/icons/factory';
import { buildFarmHouse } from '../engine/models/farm-house';
import { buildFarmer } from '../engine/models/farmer';
import { readyFarm } from '../engine/world/ahead';
import { buildNext, buildWorld, LONGEST } from '../engine/world/build';
import { buildFence } from '../engine/world/fence';
import { START } from '../engine/world/landmarks';
import { house } from '../farm/house';
import { player } from '../farm/player';
import { updateCamera } from '../shell/camera';
import { bindInput } from '../shell/controls/input';
import { openGate } from '../shell/home/home';
import { buildHotbar } from '../shell/hotbar';
import { guardPresses } from '../shell/panels';
import { armMusic } from '../shell/sound/music';
import { arrival } from './arrival';
import { loop } from './frame';
import { SHOWCASE } from './showcase';

/**
 * Builds the farm behind the start screen, piece by piece, and shows it; then the upper floors come,
 * and what was pressed meanwhile happens. Without a renderer the start screen says why there is no game.
 */
export async function boot(): Promise<void> {
  armMusic();
  guardPresses();
  bindInput();
  await picture(); // the buttons are seen
  if (!openStage()) return;
  fetchUpstairs();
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
  play();
  await picture();
  await openUpstairs();
  play();
  pageOpens();
  openGate();
  await picture();
  applyIcons(); // what play begins with is pictured while the player still chooses
  buildHotbar();
}

/** What is made before the world is put together, one by one. */
const AHEAD = [...LONGEST, () => buildFarmHouse(house.lvl), buildFarmer];

/** Lets the page answer a press. */
const breath = () => new Promise((done) => setTimeout(done));

/** Waits until the display has shown what there is now. */
const picture = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));

function play() {
  loop.last = performance.now();
  loop.next = requestAnimationFrame(frame);
}

/** Their files come while the farm is built, and run only when they are asked for. */
function fetchUpstairs() {
  const files = document.querySelector<HTMLTemplateElement>('#upstairs');
  if (files) document.head.append(files.content);
}

/** Brings the floors above into a world that stands; no picture shows it half done. */
async function openUpstairs() {
  await arrival(() => import('./floors'));
  cancelAnimationFrame(loop.next);
  buildFence(); // a fence with a life of its own takes the plain one's place
  while (buildNext()) await breath();
  await readyFarm().catch(() => {});
  const { saveOnLeaving } = await arrival(() => import('./farm'));
  saveOnLeaving();
  renderIcons();
}

/** Fits the picture to the window. */
export function resize(): void {
  view.W = window.innerWidth;
  view.H = window.innerHeight;
  stage.renderer?.setSize(view.W, view.H, false);
  camera.aspect = view.W / Math.max(1, view.H);
  camera.updateProjectionMatrix();
}
