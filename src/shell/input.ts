import './touch-controls';
import './land-panel';
import { game } from '../engine/core/game';
import { $ } from '../engine/core/page';
import { audio, initAudio } from '../engine/sound/audio';
import { attack, faceTo } from '../farm/actions';
import { closePanels, toast } from '../farm/hooks';
import { controls, inside, player } from '../farm/player';
import { act, swordPress, swordRelease } from './act';
import { mouse } from './aim';
import { cycleZoom } from './camera';
import { isBarTool, SLOTS, selectTool, slotOf } from './hotbar';
import { isTyping, listenKeys, pressKey } from './keys';
import { interactNear } from './near';
import { findTarget, groundPoint } from './targets';
import { applyTouch, setTouchMode, touch } from './touch';

/** What a key does in play, once for each press. */
const KEYS: Record<string, () => void> = {
  ' ': () => swordPress(),
  e: () => interactNear(),
  v: cycleZoom,
  m: () => {
    audio.muted = !audio.muted;
  },
};

/** Keys with which a page or a focused button would do something of its own. */
const TAKEN = new Set([' ', 'arrowup', 'arrowdown', 'arrowleft', 'arrowright']);

const nameOf = (e: KeyboardEvent) => e.key.toLowerCase();

function gameKey(e: KeyboardEvent): undefined {
  const key = nameOf(e);
  if (key === 'f2' && !e.repeat) switchLayout();
  if (game.state === 'panel') {
    const leaves = key === 'escape' || (key === 'e' && $('shop')?.hidden === false);
    if (leaves && !e.repeat) closePanels();
    return;
  }
  if (game.state === 'menu') return;
  controls.keys.add(key);
  if (TAKEN.has(key)) e.preventDefault();
  if (game.state !== 'playing' || e.repeat) return;
  if (/^[1-9]$/.test(key)) selectTool(Number(key) - 1, true);
  else if (Object.hasOwn(KEYS, key)) KEYS[key]?.();
}

function switchLayout() {
  setTouchMode(!touch.on);
  toast(touch.on ? 'Modo celular ligado (F2 desliga)' : 'Modo celular desligado');
}

/** A click or a tap on the world. */
function pointAt(e: PointerEvent): void {
  if (game.state !== 'playing') return;
  initAudio();
  if (e.pointerType !== 'mouse' && !touch.on) setTouchMode(true);
  const pt = groundPoint(e.clientX, e.clientY);
  if (!pt) return;
  if (e.button === 2 && !inside.indoors) {
    faceTo(pt.x, pt.z);
    attack();
  } else act(findTarget(pt, e.clientX, e.clientY));
}

/** The wheel goes along the hotbar, past empty places and food. */
function turnWheel({ deltaY }: WheelEvent): void {
  if (game.state !== 'playing' || !deltaY) return;
  const n = SLOTS.length;
  const from = Math.max(0, slotOf(player.tool));
  for (let step = 1; step <= n; step++) {
    const i = (from + Math.sign(deltaY) * step + n * n) % n;
    if (!isBarTool(SLOTS[i]?.key ?? null)) continue;
    selectTool(i);
    return;
  }
}

/** Gives the game to keyboard, mouse and fingers. */
export function bindInput(): void {
  applyTouch();
  listenKeys('game', gameKey);
  window.addEventListener('keydown', pressKey);
  window.addEventListener('keyup', (e) => {
    controls.keys.delete(nameOf(e));
    if (e.key === ' ' && !isTyping(e)) swordRelease();
  });
  window.addEventListener('blur', () => controls.keys.clear());

  const world = $('game');
  const follow = (e: PointerEvent) =>
    Object.assign(mouse, { x: e.clientX, y: e.clientY, in: e.pointerType === 'mouse' });
  world?.addEventListener('pointermove', follow);
  world?.addEventListener('pointerdown', (e) => {
    follow(e);
    pointAt(e);
  });
  world?.addEventListener('pointerleave', () => {
    mouse.in = false;
  });
  world?.addEventListener('contextmenu', (e) => e.preventDefault());
  world?.addEventListener('wheel', turnWheel, { passive: true });
}
