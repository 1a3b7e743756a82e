import './touch-controls';
import '../land-panel';
import { game } from '../../engine/core/game';
import { $, view } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { audio, initAudio } from '../../engine/sound/audio';
import { attack, faceTo } from '../../farm/actions';
import { controls } from '../../farm/controls';
import { closePanels, toast } from '../../farm/page';
import { inside, player } from '../../farm/player';
import { cycleZoom } from '../camera';
import { selectTool } from '../hotbar';
import { settings } from '../settings';
import { act, swordPress, swordRelease } from './act';
import { mouse } from './aim';
import { clickWithEveryFinger } from './fingers';
import { inTurn } from './in-turn';
import { isTyping, listenKeys, nameOf, onKey, pressKey } from './keys';
import { pressTaken } from './presses';
import { findTarget, groundPoint } from './targets';
import { applyTouch, setTouchMode, touch } from './touch';
import { interactNear } from './use/uses';
import { turnWheel } from './wheel';

onKey(' ', () => swordPress());
onKey('e', () => interactNear());
onKey('v', cycleZoom);
onKey('m', () => {
  audio.muted = !audio.muted; // not saved: the next visit starts with the start screen's setting
  toast(audio.muted ? 'Som desligado' : 'Som ligado');
});

/** Keys whose default action, such as scrolling or pressing the focused button, is suppressed during play. */
const TAKEN = new Set([' ', 'arrowup', 'arrowdown', 'arrowleft', 'arrowright']);

/** Name under which each physical key was pressed: with a modifier held, keyup may report a different one. */
const names = new Map<string, string>();
const idOf = (e: KeyboardEvent) => e.code || nameOf(e);

function hold(e: KeyboardEvent) {
  const name = names.get(idOf(e)) ?? nameOf(e);
  names.set(idOf(e), name);
  if (!e.shiftKey) controls.keys.delete('shift'); // with both held, the release of one may not be reported
  controls.keys.add(name);
}

/** Records the keys that are held down, for walking. The event still reaches the other listeners. */
function heldKey(e: KeyboardEvent): undefined {
  if (game.state === 'menu' || game.state === 'panel') return;
  hold(e);
  if (TAKEN.has(nameOf(e))) e.preventDefault();
}

function letGo(e: KeyboardEvent) {
  const name = names.get(idOf(e)) ?? nameOf(e);
  names.delete(idOf(e));
  controls.keys.delete(name);
  if (name === ' ' && !isTyping(e)) swordRelease();
  if (name === 'meta') letAllGo(); // while Meta is held, macOS doesn't report the release of other keys
}

function letAllGo() {
  if (controls.keys.has(' ')) swordRelease();
  names.clear();
  controls.keys.clear();
}

function gameKey(e: KeyboardEvent): undefined {
  const key = nameOf(e);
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
function followHand(finger: boolean) {
  if (settings.touch === 'auto' && !view.coarse && touch.on !== finger) setTouchMode(finger);
}

/** Handles a click or tap on the world. */
function pointAt(e: PointerEvent): void {
  if (game.state !== 'playing') return;
  initAudio();
  followHand(e.pointerType !== 'mouse');
  const pt = groundPoint(e.clientX, e.clientY);
  if (!pt || pressTaken(pt, e)) return;
  if (e.button === 2 && !inside.indoors) {
    faceTo(pt.x, pt.z);
    inTurn(attack);
    return;
  }
  const tg = findTarget(pt, e.clientX, e.clientY);
  const isBed = tg.kind === 'tile' && (tg.s === 'ripe' || player.tool !== 'espada');
  inTurn(() => act(tg), tg, isBed);
}

/** Binds keyboard, mouse and touch input. */
export function bindInput(): void {
  applyTouch();
  listenKeys('held', heldKey);
  listenKeys('game', gameKey);
  window.addEventListener('keydown', pressKey);
  window.addEventListener('keyup', letGo);
  window.addEventListener('blur', letAllGo);
  // the context menu would keep the next keyup and pointerup events from the game
  window.addEventListener('contextmenu', (e) => isTyping(e) || e.preventDefault());
  clickWithEveryFinger();

  const world = $('game');
  const follow = (e: PointerEvent) =>
    set(mouse, { x: e.clientX, y: e.clientY, in: e.pointerType === 'mouse' });
  world?.addEventListener('pointermove', follow);
  world?.addEventListener('pointerdown', (e) => {
    follow(e);
    pointAt(e);
  });
  world?.addEventListener('pointerleave', () => {
    mouse.in = false;
  });
  world?.addEventListener('wheel', turnWheel, { passive: true });
}
