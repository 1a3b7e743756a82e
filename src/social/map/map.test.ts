import { afterEach, beforeEach, expect, test } from 'vitest';
import { set } from '../../engine/core/set';
import { setTouchMode } from '../../shell/controls/touch';
import type { Person } from '../wire';
import { MUNDO, mwCartao } from '../world/state';
import { eye, fitCamera, groundAtPixel, lookAt, projectToScreen } from './eye';
import { cancelDrag, continueDrag, endDrag, startDrag } from './hands';
import { flyTo, isMoving, motion, resetMotion } from './motion';
import { planMap } from './plan';
import { devInBack } from './scene';
import { mapa } from './state';

const person = (id: number, more: Partial<Person> = {}): Person => ({
  id,
  nick: `n${id}`,
  lvl: 3,
  casa: 2,
  jogou: 0,
  amigo: null,
  curtidas: 0,
  dev: false,
  eu: false,
  em: 0,
  curtiu: false,
  novo: false,
  valor: 0,
  curti: false,
  ...more,
});
const round = (n: number) => Math.round(n * 100) / 100;

test('villages grow with the number of farms, and the first ones lie in the middle', () => {
  const sizes = [0, 1, 7, 17, 18, 201, 500].map((n) => {
    const { farms, villages, columns, brooks } = planMap(n);
    return [n, farms, villages, columns, brooks.length];
  });
  expect(sizes).toEqual([
    [0, 0, 1, 3, 1],
    [1, 1, 1, 3, 1],
    [7, 7, 1, 4, 1],
    [17, 17, 1, 9, 2],
    [18, 18, 2, 5, 1],
    [201, 201, 5, 21, 3],
    [500, 201, 5, 21, 3],
  ]);
  const { lots, zc } = planMap(7);
  expect(lots.map(({ x, back }) => [round(x), back])).toEqual([
    [-0.76, false],
    [-6.16, true],
    [11.84, true],
    [17.24, false],
    [-28.76, false],
    [29.84, true],
    [-34.16, true],
    [35.24, false],
  ]);
  expect([lots[0]?.z, lots[1]?.z, lots[0]?.zc, zc]).toEqual([9.5, -9.5, 3, 3]);
});

test('the castle stands in a back row, and never in place of the own farm', () => {
  const lots = [false, true, false, false, true].map((back) => ({ x: 0, z: 0, back, zc: 0 }));
  const order = (dev: number, eu = 0) =>
    devInBack(
      lots.map((_, id) => person(id, { dev: id === dev, eu: id === eu })),
      lots,
    ).map(({ id }) => id);
  expect(order(2)).toEqual([0, 2, 1, 3, 4]);
  expect(order(3)).toEqual([0, 1, 2, 4, 3]);
  expect(order(2, 1)).toEqual([0, 1, 4, 3, 2]);
  expect(order(1)).toEqual([0, 1, 2, 3, 4]);
  expect(order(0)).toEqual([0, 1, 2, 3, 4]);
});

// --- with an eye and hands on it ---

const opened: number[] = [];
mwCartao.after((_, { id }) => opened.push(id));

const layer = document.createElement('div');
layer.style.cssText = 'position:fixed;left:0;top:0;width:1280px;height:720px';
for (const [name, hand] of Object.entries({ pointerdown: startDrag, pointermove: continueDrag })) {
  layer.addEventListener(name, (e) => hand(e as PointerEvent));
}
for (const name of ['pointerup', 'pointercancel']) {
  layer.addEventListener(name, (e) => endDrag(e as PointerEvent));
}

const point = (type: string, x: number, y: number, on: Element = layer) =>
  on.dispatchEvent(new PointerEvent(type, { clientX: x, clientY: y, pointerId: 7, bubbles: true }));
const soon = (ms: number) => new Promise((done) => setTimeout(done, ms));

beforeEach(() => {
  document.body.append(layer);
  MUNDO.mapa = layer;
  mapa.casas = [person(1), person(2)].map((g, i) => ({
    g,
    x: 20 * i,
    z: 0,
    y: 5,
    px: 20 * i,
    pz: 0,
    zc: 3,
  }));
  eye.lim = { x0: -60, x1: 60, z0: -60, z1: 60 };
  eye.at = { x: 0, z: 0 };
  eye.far = false;
  fitCamera(1280, 720);
  opened.length = 0;
});
afterEach(() => {
  cancelDrag();
  resetMotion();
  setTouchMode(false);
  layer.replaceChildren();
  layer.remove();
  set(mapa, { casas: [] });
  MUNDO.mapa = null;
});

const pixelOf = (x: number, z: number) => {
  const at = projectToScreen(x, 0, z, 1280, 720);
  return [at?.x ?? 0, at?.y ?? 0] as const;
};

test('a village fits between the bars of a computer and of a phone', () => {
  expect(eye.dist).toBe(94);
  setTouchMode(true);
  fitCamera(844, 390);
  expect(eye.dist).toBe(90);
  eye.far = true;
  fitCamera(844, 390);
  expect(eye.dist).toBe(216);
});

test('a tap opens the farm under it or the one whose name plate it met', () => {
  const tap = (x: number, z: number, end = 'pointerup', aside = 0) => {
    const [px, py] = pixelOf(x, z);
    point('pointerdown', px, py);
    point('pointermove', px + aside, py);
    point(end, px + aside, py);
    return opened.splice(0);
  };
  expect(tap(7.4, 1)).toEqual([1]);
  expect(tap(0, 1 + 7.6)).toEqual([]);
  expect(tap(20, 3, 'pointerup', 8)).toEqual([2]);
  expect(tap(20, 3, 'pointerup', 10)).toEqual([]);
  expect(tap(20, 3, 'pointercancel')).toEqual([]);

  layer.innerHTML = '<div data-farm="1"><b>Bia</b></div>';
  const plate = layer.querySelector('b') as Element;
  point('pointerdown', 640, 360, plate);
  point('pointerup', 640, 360);
  expect(opened).toEqual([2]);
});

test('the ground stays under the finger, and goes no farther than the map', () => {
  const held = groundAtPixel(600, 400);
  point('pointerdown', 600, 400);
  point('pointermove', 700, 420);
  expect(isMoving()).toBe(true);
  const before = { ...eye.at };
  point('pointermove', 700, 420);
  expect(eye.at.x).toBeCloseTo(before.x);
  lookAt(eye.at);
  const under = groundAtPixel(700, 420);
  expect([under?.x, under?.z].map((n) => round(n ?? 0))).toEqual(
    [held?.x, held?.z].map((n) => round(n ?? 0)),
  );
  point('pointermove', 5000, 420);
  expect(eye.at.x).toBe(eye.lim.x0);
});

test('it glides on after a flick, stays where it was put down, and flies to a farm', async () => {
  const drag = async (wait: number) => {
    point('pointerdown', 600, 400);
    point('pointermove', 620, 400);
    await soon(5);
    point('pointermove', 700, 400);
    if (wait) await soon(wait);
    point('pointerup', 700, 400);
    return isMoving();
  };
  expect(await drag(150)).toBe(false);
  expect(await drag(0)).toBe(true);
  expect(Math.abs(motion.vel.x)).toBeLessThanOrEqual(0.25);
  point('pointerdown', 600, 400);
  expect(isMoving()).toBe(false);
  point('pointerup', 600, 400);

  eye.at = { x: 0, z: 0 };
  flyTo({ x: 50, z: 0 });
  expect(motion.fly?.time).toBe(450);
  await expect.poll(() => isMoving(), { timeout: 5000 }).toBe(false);
  expect(eye.at).toEqual({ x: 50, z: 0 });
});
