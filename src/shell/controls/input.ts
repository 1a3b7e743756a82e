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
  audio.muted = !audio.muted; // until the page is left: the next visit begins as the start screen has it
  toast(audio.muted ? 'Som desligado' : 'Som ligado');
});

/** Keys with which a page or a focused button would do something of its own. */
const TAKEN = new Set([' ', 'arrowup', 'arrowdown', 'arrowleft', 'arrowright']);

/** Names under which keys went down: with others held they may bear another when they come up. */
const names = new Map<string, string>();
const idOf = (e: KeyboardEvent) => e.code || nameOf(e);

function hold(e: KeyboardEvent) {
  const name = names.get(idOf(e)) ?? nameOf(e);
  names.set(idOf(e), name);
  if (!e.shiftKey) controls.keys.delete('shift'); // of two, one may come up unheard
  controls.keys.add(name);
}

/** What is held down counts for walking, whatever else the key does. */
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
  if (name === 'meta') letAllGo(); // while it is down, some systems keep silent about the others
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
  // by its place on the keyboard: who runs holds Shift, and some layouts have no figures there
  const place = /^(?:Digit|Numpad)([1-9])$/.exec(e.code)?.[1] ?? /^[1-9]$/.exec(key)?.[0];
  if (place) selectTool(Number(place) - 1, true);
}

function switchLayout() {
  setTouchMode(!touch.on);
  toast(touch.on ? 'Modo celular ligado (F2 desliga)' : 'Modo celular desligado');
}

/** A laptop with a touch screen is laid out for the hand that plays, unless the player has chosen. */
function followHand(finger: boolean) {
  if (settings.touch === 'auto' && !view.coarse && touch.on !== finger) setTouchMode(finger);
}

/** A click or a tap on the world. */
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

/** Gives the game to keyboard, mouse and fingers. */
export function bindInput(): void {
  applyTouch();
  listenKeys('held', heldKey);
  listenKeys('game', gameKey);
  window.addEventListener('keydown', pressKey);
  window.addEventListener('keyup', letGo);
  window.addEventListener('blur', letAllGo);
  // the browser's menu would keep from the game which keys and fingers come up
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
