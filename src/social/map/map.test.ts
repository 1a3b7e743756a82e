import { afterEach, beforeEach, expect, test } from 'vitest';
import { setFields } from '../../engine/core/set';
import { setTouchMode } from '../../shell/controls/touch';
import type { Person } from '../wire';
import { MUNDO, mwCartao } from '../world/state';
import { fitCamera, groundAtPixel, mapCamera, pointCameraAt, projectToScreen } from './camera';
import { cancelDrag, continueDrag, endDrag, startDrag } from './dragging';
import { flyCameraTo, isMapMoving, mapMotion, resetMotion } from './motion';
import { planMap } from './plan';
import { moveDeveloperToBackRow } from './scene';
import { mapa } from './state';

const person = (id: number, extraFields: Partial<Person> = {}): Person => ({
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
  ...extraFields,
});
const round = (n: number) => Math.round(n * 100) / 100;

test('the number of villages grows with the number of farms, and the first farms are in the middle', () => {
  const sizes = [0, 1, 7, 17, 18, 201, 500].map((n) => {
    const { farmCount, villageCount, columnCount, brooks } = planMap(n);
    return [n, farmCount, villageCount, columnCount, brooks.length];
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
  const { lots, cameraTargetZ } = planMap(7);
  expect(lots.map(({ x, isInBackRow }) => [round(x), isInBackRow])).toEqual([
    [-0.76, false],
    [-6.16, true],
    [11.84, true],
    [17.24, false],
    [-28.76, false],
    [29.84, true],
    [-34.16, true],
    [35.24, false],
  ]);
  expect([lots[0]?.z, lots[1]?.z, lots[0]?.cameraTargetZ, cameraTargetZ]).toEqual([
    9.5, -9.5, 3, 3,
  ]);
});

test("the developer's castle moves to a back row, but never swaps with the player's own farm", () => {
  const lots = [false, true, false, false, true].map((isInBackRow) => ({
    x: 0,
    z: 0,
    isInBackRow,
    cameraTargetZ: 0,
  }));
  const orderOfIds = (developerId: number, ownId = 0) =>
    moveDeveloperToBackRow(
      lots.map((_, id) => person(id, { dev: id === developerId, eu: id === ownId })),
      lots,
    ).map(({ id }) => id);
  expect(orderOfIds(2)).toEqual([0, 2, 1, 3, 4]);
  expect(orderOfIds(3)).toEqual([0, 1, 2, 4, 3]);
  expect(orderOfIds(2, 1)).toEqual([0, 1, 4, 3, 2]);
  expect(orderOfIds(1)).toEqual([0, 1, 2, 3, 4]);
  expect(orderOfIds(0)).toEqual([0, 1, 2, 3, 4]);
});

// --- the camera and dragging ---

const openedFarmIds: number[] = [];
mwCartao.after((_, { id }) => openedFarmIds.push(id));

const layer = document.createElement('div');
layer.style.cssText = 'position:fixed;left:0;top:0;width:1280px;height:720px';
for (const [name, handler] of Object.entries({
  pointerdown: startDrag,
  pointermove: continueDrag,
})) {
  layer.addEventListener(name, (e) => handler(e as PointerEvent));
}
for (const name of ['pointerup', 'pointercancel']) {
  layer.addEventListener(name, (e) => endDrag(e as PointerEvent));
}

const sendPointerEvent = (type: string, x: number, y: number, target: Element = layer) =>
  target.dispatchEvent(
    new PointerEvent(type, { clientX: x, clientY: y, pointerId: 7, bubbles: true }),
  );
const waitFor = (ms: number) => new Promise((done) => setTimeout(done, ms));

beforeEach(() => {
  document.body.append(layer);
  MUNDO.mapLayer = layer;
  mapa.farms = [person(1), person(2)].map((owner, i) => ({
    owner,
    x: 20 * i,
    z: 0,
    namePlateY: 5,
    namePlateX: 20 * i,
    namePlateZ: 0,
    cameraTargetZ: 3,
  }));
  mapCamera.limits = { x0: -60, x1: 60, z0: -60, z1: 60 };
  mapCamera.target = { x: 0, z: 0 };
  mapCamera.isFar = false;
  fitCamera(1280, 720);
  openedFarmIds.length = 0;
});
afterEach(() => {
  cancelDrag();
  resetMotion();
  setTouchMode(false);
  layer.replaceChildren();
  layer.remove();
  setFields(mapa, { farms: [] });
  MUNDO.mapLayer = null;
});

const pixelOf = (x: number, z: number) => {
  const screenPoint = projectToScreen(x, 0, z, 1280, 720);
  return [screenPoint?.x ?? 0, screenPoint?.y ?? 0] as const;
};

test('a village fits between the bars of the screen on computers and phones', () => {
  expect(mapCamera.distance).toBe(94);
  setTouchMode(true);
  fitCamera(844, 390);
  expect(mapCamera.distance).toBe(90);
  mapCamera.isFar = true;
  fitCamera(844, 390);
  expect(mapCamera.distance).toBe(216);
});

test('a tap opens the card of the farm below it, or of the name plate that was tapped', () => {
  const tap = (x: number, z: number, endEvent = 'pointerup', dragDistance = 0) => {
    const [pixelX, pixelY] = pixelOf(x, z);
    sendPointerEvent('pointerdown', pixelX, pixelY);
    sendPointerEvent('pointermove', pixelX + dragDistance, pixelY);
    sendPointerEvent(endEvent, pixelX + dragDistance, pixelY);
    return openedFarmIds.splice(0);
  };
  expect(tap(7.4, 1)).toEqual([1]);
  expect(tap(0, 1 + 7.6)).toEqual([]);
  expect(tap(20, 3, 'pointerup', 8)).toEqual([2]);
  expect(tap(20, 3, 'pointerup', 10)).toEqual([]);
  expect(tap(20, 3, 'pointercancel')).toEqual([]);

  layer.innerHTML = '<div data-farm="1"><b>Bia</b></div>';
  const plate = layer.querySelector('b') as Element;
  sendPointerEvent('pointerdown', 640, 360, plate);
  sendPointerEvent('pointerup', 640, 360);
  expect(openedFarmIds).toEqual([2]);
});

test('the ground stays under the finger while dragging, within the limits of the map', () => {
  const pressedGround = groundAtPixel(600, 400);
  sendPointerEvent('pointerdown', 600, 400);
  sendPointerEvent('pointermove', 700, 420);
  expect(isMapMoving()).toBe(true);
  const before = { ...mapCamera.target };
  sendPointerEvent('pointermove', 700, 420);
  expect(mapCamera.target.x).toBeCloseTo(before.x);
  pointCameraAt(mapCamera.target);
  const groundUnderPointer = groundAtPixel(700, 420);
  expect([groundUnderPointer?.x, groundUnderPointer?.z].map((n) => round(n ?? 0))).toEqual(
    [pressedGround?.x, pressedGround?.z].map((n) => round(n ?? 0)),
  );
  sendPointerEvent('pointermove', 5000, 420);
  expect(mapCamera.target.x).toBe(mapCamera.limits.x0);
});

test('the map glides on after a flick, stops after a pause, and flies to a farm', async () => {
  const dragAndRelease = async (releaseDelay: number) => {
    sendPointerEvent('pointerdown', 600, 400);
    sendPointerEvent('pointermove', 620, 400);
    await waitFor(5);
    sendPointerEvent('pointermove', 700, 400);
    if (releaseDelay) await waitFor(releaseDelay);
    sendPointerEvent('pointerup', 700, 400);
    return isMapMoving();
  };
  expect(await dragAndRelease(150)).toBe(false);
  expect(await dragAndRelease(0)).toBe(true);
  expect(Math.abs(mapMotion.glideSpeed.x)).toBeLessThanOrEqual(0.25);
  sendPointerEvent('pointerdown', 600, 400);
  expect(isMapMoving()).toBe(false);
  sendPointerEvent('pointerup', 600, 400);

  mapCamera.target = { x: 0, z: 0 };
  flyCameraTo({ x: 50, z: 0 });
  expect(mapMotion.flight?.duration).toBe(450);
  await expect.poll(() => isMapMoving(), { timeout: 5000 }).toBe(false);
  expect(mapCamera.target).toEqual({ x: 50, z: 0 });
});
