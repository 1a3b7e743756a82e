import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { startAct, updateAct } from '../../farm/actions';
import { controls } from '../../farm/controls';
import { netMode } from '../../farm/deed';
import { housePlace } from '../../farm/interior/room';
import { closePanels } from '../../farm/page';
import { inside, player } from '../../farm/player';
import { buildHotbar, hotbar, loadHotbar } from '../hotbar';
import { runNextAction, runWhenFree } from './in-turn';
import { bindInput } from './input';
import { type KeyGroup, listenKeys, panelKey } from './keys';
import { touch } from './touch';
import { updateTouch } from './touch-controls';
import { interactNear } from './use/uses';

const heard: string[] = [];
const done: string[] = [];
interactNear.replace(() => void done.push('usar'));
closePanels.replace(() => void done.push('fechar'));

let busy = false;
const hear = (place: KeyGroup, name: string, takes = (_e: KeyboardEvent) => false) =>
  listenKeys(place, (e) => {
    heard.push(name);
    return takes(e);
  });
// bound in an order of its own: the chain decides, not who came first
hear('game', 'bolsa');
bindInput();
hear('menu', 'início');
hear('fishing', 'pesca', (e) => busy && e.key === ' ');
hear('tutorial', 'aula');

const key = (name: string, more: KeyboardEventInit = {}, on: EventTarget = document.body) => {
  const down = new KeyboardEvent('keydown', {
    key: name,
    bubbles: true,
    cancelable: true,
    ...more,
  });
  on.dispatchEvent(down);
  return down;
};

beforeEach(() => {
  heard.length = done.length = 0;
  busy = false;
  controls.keys.clear();
  game.state = 'playing';
  player.tool = 'machado';
  player.act = null;
  loadHotbar();
});

test('keys go down one chain, and whoever takes one keeps it', () => {
  key('a');
  expect(heard).toEqual(['aula', 'pesca', 'início', 'bolsa']);
  expect(controls.keys).toEqual(new Set(['a']));
  heard.length = 0;
  busy = true;
  key(' ');
  expect(heard).toEqual(['aula', 'pesca']);
  expect(player.act).toBeNull();
});

test.each(['v', 'w', '3'])('a second thing can’t answer the key "%s"', (name) => {
  expect(() => panelKey(name, () => false, vi.fn())).toThrow(name);
});

test('what keys do depends on the state of the game', () => {
  key('E');
  key('E', { repeat: true });
  key('8');
  key('1');
  expect([done, player.tool]).toEqual([['usar'], 'enxada']);
  expect(key('ArrowUp').defaultPrevented).toBe(true);
  window.dispatchEvent(new Event('blur'));
  expect(controls.keys.size).toBe(0);

  done.length = 0;
  game.state = 'panel';
  for (const name of ['w', 'e', '2']) key(name);
  expect([done, player.tool, controls.keys.size]).toEqual([[], 'enxada', 0]);
  key('Escape');
  expect(done).toEqual(['fechar']);

  game.state = 'playing';
  const field = document.createElement('input');
  document.body.append(field);
  key('e', {}, field);
  key('r', { ctrlKey: true });
  expect([done, controls.keys.size]).toEqual([['fechar'], 0]);
  heard.length = 0;
  busy = true;
  for (const name of ['p', ' ', 'Tab']) key(name, {}, field);
  expect(heard).toEqual(['início', 'início', 'início']); // which has fields of its own
  field.remove();
});

test('the wheel passes over food and empty places', () => {
  const roll = (deltaY: number) => {
    $('game')?.dispatchEvent(new WheelEvent('wheel', { deltaY }));
    return player.tool;
  };
  loadHotbar(['enxada', null, 'cenoura', 'machado', null, null, 'ovo']);
  expect([roll(100), roll(100), roll(-100)]).toEqual(['enxada', 'machado', 'enxada']);
  hotbar.fill(null);
  expect(roll(100)).toBe('enxada');
});

test('the stick has a dead zone, belongs to one thumb, and is let go when the layer hides', () => {
  touch.on = true;
  updateTouch();
  const zone = $('stickZone') as HTMLElement;
  const { left, top, width } = ($('stickBase') as HTMLElement).getBoundingClientRect();
  const at = (type: string, dx: number, dy: number, pointerId = 1) => {
    const place = { clientX: left + width / 2 + dx, clientY: top + width / 2 + dy };
    zone.dispatchEvent(new PointerEvent(type, { pointerId, buttons: 1, ...place }));
  };
  at('pointerdown', 8, 0);
  expect(controls.stick).toEqual({ on: true, x: 0, y: 0 });
  at('pointermove', 0, 200);
  expect(controls.stick).toEqual({ on: true, x: 0, y: 1 });
  at('pointerdown', 0, 0, 2);
  at('pointermove', 0, -100, 2);
  at('pointerup', 0, -100, 2);
  expect(controls.stick.y).toBe(1);

  game.state = 'panel';
  updateTouch();
  at('pointermove', 0, 100);
  expect(controls.stick).toEqual({ on: false, x: 0, y: 0 });
  game.state = 'playing';
  updateTouch();
  at('pointermove', 28, 0); // the thumb has stayed where it was
  expect(controls.stick).toEqual({ on: true, x: 0.5, y: 0 });
  at('pointerup', 28, 0);
  expect(controls.stick.on).toBe(false);
  touch.on = false;
});

test('a finger beside the stick means the world, however long it rests, unless it pushes', async () => {
  touch.on = true;
  updateTouch();
  const heard = vi.fn();
  $('game')?.addEventListener('pointerdown', heard);
  const { right, top, height } = ($('stickBase') as HTMLElement).getBoundingClientRect();
  const finger = (type: string, slip = 0, clientY = top) =>
    $('stickZone')?.dispatchEvent(
      new PointerEvent(type, { pointerId: 1, clientX: right + 40 + slip, clientY }),
    );
  finger('pointerdown');
  await new Promise((done) => setTimeout(done, 300));
  finger('pointermove', 5); // no hand is quite still
  expect(controls.stick.on).toBe(false);
  finger('pointerup', 5);
  expect(heard).toHaveBeenCalledOnce();

  finger('pointerdown');
  finger('pointermove', 20);
  expect(controls.stick.on).toBe(true);
  finger('pointermove');
  finger('pointerup');

  // at the ring itself a thumb that stays holds the stick
  const middle = top + height / 2;
  finger('pointerdown', -20, middle);
  expect(controls.stick.on).toBe(false);
  await vi.waitUntil(() => controls.stick.on);
  finger('pointerup', -18, middle);
  expect(heard).toHaveBeenCalledOnce();
  $('game')?.removeEventListener('pointerdown', heard);
  touch.on = false;
});

test('a second finger taps the hotbar while a thumb holds the stick', () => {
  buildHotbar();
  $('hud')?.removeAttribute('hidden');
  $('menu')?.remove(); // it would lie over all
  const slot = $('slot3') as HTMLElement;
  const { left, top } = slot.getBoundingClientRect();
  const finger = (identifier: number, target: EventTarget, slip = 0) =>
    new Touch({ identifier, target, clientX: left + 20 + slip, clientY: top + 20 });
  const thumb = finger(1, document.body);
  const send = (type: string, changed: Touch, touches: Touch[]) =>
    changed.target.dispatchEvent(
      new TouchEvent(type, { bubbles: true, cancelable: true, touches, changedTouches: [changed] }),
    );
  const tap = (slip = 0) => {
    player.tool = 'machado';
    send('touchstart', finger(2, slot), [thumb, finger(2, slot)]);
    send('touchend', finger(2, slot, slip), [thumb]);
    return player.tool;
  };
  send('touchstart', thumb, [thumb]);
  expect([tap(), tap(18)]).toEqual(['picareta', 'machado']); // the other has slipped off
  send('touchend', thumb, []);
  send('touchstart', finger(2, slot), [finger(2, slot)]);
  send('touchend', finger(2, slot), []);
  expect(player.tool).toBe('machado'); // alone, the browser clicks for it
});

test('a key that comes up under another name is let go', () => {
  key('w', { code: 'KeyW' });
  key('∑', { code: 'KeyW', altKey: true, repeat: true });
  expect(controls.keys).toEqual(new Set(['w']));
  window.dispatchEvent(new KeyboardEvent('keyup', { key: '∑', code: 'KeyW' }));
  expect(controls.keys.size).toBe(0);
});

test('while the farmer is busy the last wish waits, but a double click is one deed', () => {
  const wish = (name: string, x: number) => runWhenFree(() => void done.push(name), { x, z: 0 });
  const pass = (dt: number) => {
    updateAct(dt);
    runNextAction();
  };
  wish('canteiro', 1);
  startAct('semente');
  wish('canteiro', 1);
  pass(1);
  expect(done).toEqual(['canteiro']);

  startAct('semente');
  wish('poço', 2);
  wish('mercado', 3);
  expect(done).toEqual(['canteiro']);
  pass(1);
  expect(done).toEqual(['canteiro', 'mercado']);

  startAct('semente');
  pass(0.3); // the hand has been there
  wish('mercado', 3);
  pass(1);
  pass(1);
  expect(done).toEqual(['canteiro', 'mercado', 'mercado']);
});

test('quick clicks along a row of beds leave none out, until he wants something else', () => {
  const bed = (x: number, arms = () => startAct('semente')) =>
    runWhenFree(
      () => {
        done.push(`${x}`);
        arms();
      },
      { x, z: 0 },
      true,
    );
  const work = () => {
    for (let n = 0; n < 30; n++) {
      updateAct(0.1);
      runNextAction();
    }
    return done.splice(0).join(' ');
  };
  const row = () => {
    set(player, { tool: 'enxada', act: null });
    player.pos.set(0, 0, 0);
    for (const x of [0, 1, 2, 2, 1]) bed(x);
  };
  row();
  expect(work()).toBe('0 1 2');
  row();
  runWhenFree(() => void done.push('poço'), { x: 2, z: 2 });
  expect(work()).toBe('0 poço');
  row();
  player.tool = 'regador';
  expect(work()).toBe('0');
  row();
  player.pos.x = 5;
  expect(work()).toBe('0 2'); // the others lie too far behind him

  // ploughed and at once watered
  player.pos.x = 0;
  set(player, { tool: 'enxada', act: null });
  bed(1);
  player.tool = 'regador';
  bed(1);
  expect(work()).toBe('1 1');

  // a guest's arms begin to move when the host has answered, and only then does he take the next
  const end = netMode.replace(() => 'guest');
  player.pos.x = 0;
  bed(0, () => {});
  bed(1, () => {});
  expect(done).toEqual(['0']);
  startAct('semente');
  expect(work()).toBe('0 1');
  end();
});

test('what waits outside is not done in the house', () => {
  startAct('semente');
  runWhenFree(() => void done.push('poço'), { x: 2, z: 0 });
  const out = inside.place;
  inside.place = housePlace;
  updateAct(1);
  runNextAction();
  inside.place = out;
  expect(done).toEqual([]);
});
