import './aim.css';
import { html, render } from 'lit-html';
import { DoubleSide, MeshBasicMaterial, PlaneGeometry } from 'three';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { add } from '../../engine/core/meshes';
import { $, setHidden, view } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { ringGeo, sharedGeometry } from '../../engine/core/shapes';
import { curScene, scene, toScreen } from '../../engine/core/stage';
import { TILE } from '../../engine/world/landmarks';
import { frosted } from '../../engine/world/leaves';
import { getTile } from '../../farm/beds';
import { placement } from '../../farm/building/placing';
import { CLICK_REACH, inside, player } from '../../farm/player';
import { freeSpot } from '../free-spot';
import { isTileTool } from '../hotbar';
import { textForControls } from '../words';
import { distTo, findTarget, groundPoint, isOffMark, type Target } from './targets';
import { touch } from './touch';
import { aimValue } from './use/field-aim';
import { buttonUse } from './use/uses';

/** Pointer position in window pixels, and whether it is over the world. */
export const mouse = { x: 0, y: 0, in: false };

const CREAM = 0xfbf3df;
const RED = 0xd2493f;
const AMBER = 0xffa01e;

/** Returns the colour of a light mark on the ground; on snow, where it would be invisible, it is amber. */
export const markColour = (colour: number) => (frosted.value && !inside.place ? AMBER : colour);

const markMaterial = (opacity: number) =>
  new MeshBasicMaterial({
    color: CREAM,
    transparent: true,
    opacity,
    side: DoubleSide,
    depthWrite: false,
  });

/** Ring around the thing under the pointer. */
const hiRing = add(scene, ringGeo(), markMaterial(0.8), 0, 0.12, 0, false);
/** Marks the square that a click or the phone's Use button would work on. */
const hiTile = add(
  scene,
  sharedGeometry('aim', () => new PlaneGeometry(1.5, 1.5).rotateX(-Math.PI / 2)),
  markMaterial(0.35),
  0,
  0,
  0,
  false,
);
hiRing.visible = hiTile.visible = false;

/** Highlights what the pointer or the phone's Use button aims at. Runs every frame. */
export function updateTarget(): void {
  hiRing.visible = hiTile.visible = false;
  if (game.state === 'playing' && touch.on && !placement.now) showAim();
  const pointing = game.state === 'playing' && !touch.on && mouse.in && !placement.now;
  const pt = pointing && groundPoint(mouse.x, mouse.y);
  if (pt) showTarget(findTarget(pt, mouse.x, mouse.y));
  else showHint();
}

function showTarget(tg: Target) {
  const near = distTo(tg) <= CLICK_REACH;
  const bed = tg.kind === 'tile' ? tg : null;
  if (bed && near) markTile(bed.i, bed.j, isTileTool(player.tool));
  // where nothing can be done, coming closer doesn't help
  const closer = !near && !isOffMark(tg) && (!bed || aimValue(bed.i, bed.j, player.tool) > 0);
  if (tg.r && !tg.rect) showRing(tg, tg.r, near);
  showHint(tg.label, closer ? 'Chegue mais perto' : tg.sub);
}

/** Shows the ring around a place, indoors or on the farm; red if it is out of reach. */
export function showRing({ x, z }: Pos, r: number, near: boolean): void {
  const room = curScene();
  if (hiRing.parent !== room) room.add(hiRing);
  hiRing.visible = true;
  hiRing.position.set(x, 0.12, z);
  hiRing.scale.setScalar(r);
  hiRing.material.color.setHex(near ? markColour(CREAM) : RED);
}

/** Marks a square of the field: red if the held tool can't be used there, unless the soil is already tilled. */
function markTile(i: number, j: number, tool: boolean) {
  const can = aimValue(i, j, player.tool) > 0;
  const soil = getTile(i, j)?.soil ?? false;
  if (!can && (!tool || soil)) return;
  hiTile.visible = true;
  hiTile.position.set(i * TILE, soil ? 0.165 : 0.1, j * TILE); // just over the furrows
  hiTile.material.color.setHex(can ? markColour(CREAM) : RED);
  hiTile.material.opacity = (can ? 0.42 : 0.26) + 0.1 * Math.sin(5 * game.time);
}

/** Marks the square that the phone's Use button would work on. */
export const showAim = hook((): void => {
  if (inside.indoors) return;
  const bed = buttonUse()?.bed;
  if (bed) markTile(bed.i, bed.j, isTileTool(player.tool));
});

/** Current text of the hint, and its size in pixels. */
const hint = { text: '', w: 0, h: 0 };

/** Half the side, in pixels, of the square around the pointer that the hint must not cover. */
const POINTER_MARGIN = 8;

/** Shows the hint's two lines beside the pointer, inside the window. Without a label, hides it. */
function showHint(label = '', sub = '') {
  const box = $('tooltip');
  if (!box) return;
  setHidden(box, !label);
  if (!label) return;
  if (hint.text !== label + sub) {
    hint.text = label + sub;
    render(html`<b>${label}</b><span>${textForControls(sub)}</span>`, box);
    hint.w = box.offsetWidth;
    hint.h = box.offsetHeight;
  }
  // on the side away from the player, so that it covers neither the player nor what lies between
  const { x: fx, y: fy } = toScreen(player.pos.x, 1, player.pos.z);
  const left = mouse.x < fx ? mouse.x - 20 - hint.w : mouse.x + 20;
  const top = mouse.y < fy ? mouse.y - 14 - hint.h : mouse.y + 18;
  const x = left < 0 ? mouse.x + 20 : left + hint.w > view.W ? mouse.x - 20 - hint.w : left;
  const by = freeSpot(
    'ponteiro',
    { left: x, top, right: x + hint.w, bottom: top + hint.h },
    {
      left: mouse.x - POINTER_MARGIN,
      right: mouse.x + POINTER_MARGIN,
      top: mouse.y - POINTER_MARGIN,
      bottom: mouse.y + POINTER_MARGIN,
    },
  );
  box.style.visibility = by.none ? 'hidden' : '';
  box.style.transform = `translate(${x + by.x}px, ${top + by.y}px)`;
}
