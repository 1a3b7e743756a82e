import './aim.css';
import { html, render } from 'lit-html';
import { DoubleSide, MeshBasicMaterial, PlaneGeometry } from 'three';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { add } from '../../engine/core/meshes';
import { $, view } from '../../engine/core/page';
import { ringGeo, shared } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { TILE } from '../../engine/world/places';
import { getTile } from '../../farm/beds';
import { player, REACH } from '../../farm/player';
import { isTileTool } from '../hotbar';
import { aimTile } from './field-aim';
import { nearVerb } from './near';
import { distTo, findTarget, groundPoint, type Target } from './targets';
import { touch } from './touch';

/** Where the pointer is, in window pixels, and whether it points at the world. */
export const mouse = { x: 0, y: 0, in: false };

const CREAM = 0xfbf3df;
const RED = 0xd2493f;

const light = (opacity: number) =>
  new MeshBasicMaterial({
    color: CREAM,
    transparent: true,
    opacity,
    side: DoubleSide,
    depthWrite: false,
  });

/** Lies around what the pointer is on. */
const hiRing = add(scene, ringGeo(), light(0.8), 0, 0.12, 0, false);
/** Lies on the square that the phone's Use button would work on. */
const hiTile = add(
  scene,
  shared('aim', () => new PlaneGeometry(1.5, 1.5).rotateX(-Math.PI / 2)),
  light(0.35),
  0,
  0,
  0,
  false,
);
hiRing.visible = hiTile.visible = false;

/** Shows what the pointer or the phone's Use button aims at; once for each frame. */
export const updateTarget = hook((): void => {
  hiRing.visible = hiTile.visible = false;
  if (game.state === 'playing' && touch.on) showAim();
  const pointing = game.state === 'playing' && !touch.on && mouse.in;
  const pt = pointing && groundPoint(mouse.x, mouse.y);
  if (pt) showTarget(findTarget(pt, mouse.x, mouse.y));
  else showHint();
});

function showTarget(tg: Target) {
  const near = distTo(tg) <= REACH;
  if (tg.r && !tg.rect) {
    hiRing.visible = true;
    hiRing.position.set(tg.x, 0.12, tg.z);
    hiRing.scale.setScalar(tg.r);
    hiRing.material.color.setHex(near ? CREAM : RED);
  }
  showHint(tg.label, near ? tg.sub : 'Chegue mais perto');
}

/** What the Use action says while it works on a square of the crop grid. */
const FIELD_VERBS = new Set(['Arar', 'Plantar', 'Regar', 'Adubar', 'Colher']);

/** Marks the square before the farmer, red where the item in hand can do nothing. */
export const showAim = hook((): void => {
  const verb = nearVerb();
  if (verb ? !FIELD_VERBS.has(verb) : !isTileTool(player.tool)) return;
  const { i, j } = aimTile();
  hiTile.visible = true;
  hiTile.position.set(i * TILE, getTile(i, j)?.soil ? 0.2 : 0.1, j * TILE);
  hiTile.material.color.setHex(verb ? CREAM : RED);
  hiTile.material.opacity = 0.42 + 0.1 * Math.sin(5 * game.time);
});

/** The hint as it was last written: its text, and its size in pixels. */
const hint = { text: '', w: 0, h: 0 };

/** The two lines beside the pointer, inside the window; none hides them. */
function showHint(label = '', sub = '') {
  const box = $('tooltip');
  if (!box) return;
  box.hidden = !label;
  if (!label) return;
  if (hint.text !== label + sub) {
    hint.text = label + sub;
    render(html`<b>${label}</b><span>${sub}</span>`, box);
    hint.w = box.offsetWidth;
    hint.h = box.offsetHeight;
  }
  const x = mouse.x + 16 + hint.w > view.W ? mouse.x - 16 - hint.w : mouse.x + 16;
  const y = Math.min(mouse.y + 14, view.H - hint.h);
  box.style.transform = `translate(${x}px, ${y}px)`;
}
