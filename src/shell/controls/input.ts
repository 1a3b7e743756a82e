import './touch-controls';
import '../land-panel';
import { game } from '../../engine/core/game';
import { $, view } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { audio, initAudio } from '../../engine/sound/audio';
import { attack, turnPlayerTo } from '../../farm/actions';
import { controls } from '../../farm/controls';
import { closePanels, toast } from '../../farm/page';
import { inside, player } from '../../farm/player';
import { cycleZoom } from '../camera';
import { selectTool } from '../hotbar';
import { settings } from '../settings';
import { act, swordPress, swordRelease } from './act';
import { mouse } from './aim';
import { enableMultiTouchClicks } from './fingers';
import { runWhenFree } from './in-turn';
import { isTyping, keyName, listenKeys, onKey, pressKey } from './keys';
import { isPressHandled } from './presses';
import { findTarget, groundPoint } from './targets';
import { applyTouch, setTouchMode, touch } from './touch';
import { interactNear } from './use/uses';
import { selectToolByWheel } from './wheel';

onKey(' ', () => swordPress());
onKey('e', () => interactNear());
onKey('v', cycleZoom);
onKey('m', () => {
  audio.muted = !audio.muted; // not saved: the next visit starts with the start screen's setting
  toast(audio.muted ? 'Som desligado' : 'Som ligado');
});

/** Keys whose default action, such as scrolling or pressing the focused button, is suppressed during play. */
const SUPPRESSED_KEYS = new Set([' ', 'arrowup', 'arrowdown', 'arrowleft', 'arrowright']);

/** Name under which each physical key was pressed: with a modifier held, keyup may report a different one. */
const pressedNames = new Map<string, string>();
const physicalKey = (e: KeyboardEvent) => e.code || keyName(e);

function recordKey(e: KeyboardEvent) {
  const name = pressedNames.get(physicalKey(e)) ?? keyName(e);
  pressedNames.set(physicalKey(e), name);
  if (!e.shiftKey) controls.keys.delete('shift'); // with both held, the release of one may not be reported
  controls.keys.add(name);
}

/** Records the keys that are held down, for walking. The event still reaches the other listeners. */
function handleHeldKey(e: KeyboardEvent): undefined {
  if (game.state === 'menu' || game.state === 'panel') return;
  recordKey(e);
  if (SUPPRESSED_KEYS.has(keyName(e))) e.preventDefault();
}

function releaseKey(e: KeyboardEvent) {
  const name = pressedNames.get(physicalKey(e)) ?? keyName(e);
  pressedNames.delete(physicalKey(e));
  controls.keys.delete(name);
  if (name === ' ' && !isTyping(e)) swordRelease();
  if (name === 'meta') releaseAllKeys(); // while Meta is held, macOS doesn't report the release of other keys
}

function releaseAllKeys() {
  if (controls.keys.has(' ')) swordRelease();
  pressedNames.clear();
  controls.keys.clear();
}

function handleGameKey(e: KeyboardEvent): undefined {
  const key = keyName(e);
  if (key === 'f2' && !e.repeat) switchLayout();
  if (game.state === 'panel') {
    const leaves = key === 'escape' || (key === 'e' && $('shop')?.hidden === false);
    if (leaves && !e.repeat) closePanels();
    return;
  }
  if (game.state !== 'playing' || e.repeat) return;
  // by position on the keyboard: Shift, which is held for running, changes `key`, and some layouts have no digits there
  const place = /^(?:Digit|Numpad)([1-9])$/.exec(e.code)?.[1] ?? /^[1-9]$/.exec(key)?.[0];
  if (place) selectTool(Number(place) - 1, true);
}

function switchLayout() {
  setTouchMode(!touch.on);
  toast(touch.on ? 'Modo celular ligado (F2 desliga)' : 'Modo celular desligado');
}

/** Switches the layout of a laptop with a touch screen to the input in use, unless the player has chosen one. */
function matchLayoutToInput(finger: boolean) {
  if (settings.touch === 'auto' && !view.coarse && touch.on !== finger) setTouchMode(finger);
}

/** Handles a click or tap on the world. */
function handleWorldPress(e: PointerEvent): void {
  if (game.state !== 'playing') return;
  initAudio();
  matchLayoutToInput(e.pointerType !== 'mouse');
  const pt = groundPoint(e.clientX, e.clientY);
  if (!pt || isPressHandled(pt, e)) return;
  if (e.button === 2 && !inside.indoors) {
    turnPlayerTo(pt.x, pt.z);
    runWhenFree(attack);
    return;
  }
  const tg = findTarget(pt, e.clientX, e.clientY);
  const isBed = tg.kind === 'tile' && (tg.s === 'ripe' || player.tool !== 'espada');
  runWhenFree(() => act(tg), tg, isBed);
}

/** Binds keyboard, mouse and touch input. */
export function bindInput(): void {
  applyTouch();
  listenKeys('held', handleHeldKey);
  listenKeys('game', handleGameKey);
  window.addEventListener('keydown', pressKey);
  window.addEventListener('keyup', releaseKey);
  window.addEventListener('blur', releaseAllKeys);
  // the context menu would keep the next keyup and pointerup events from the game
  window.addEventListener('contextmenu', (e) => isTyping(e) || e.preventDefault());
  enableMultiTouchClicks();

  const world = $('game');
  const follow = (e: PointerEvent) =>
    set(mouse, { x: e.clientX, y: e.clientY, in: e.pointerType === 'mouse' });
  world?.addEventListener('pointermove', follow);
  world?.addEventListener('pointerdown', (e) => {
    follow(e);
    handleWorldPress(e);
  });
  world?.addEventListener('pointerleave', () => {
    mouse.in = false;
  });
  world?.addEventListener('wheel', selectToolByWheel, { passive: true });
}
