import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { camera, toScreen } from '../../engine/core/stage';
import { WELL } from '../../engine/world/landmarks';
import { buildRocks, rocks } from '../../engine/world/rocks';
import { spots } from '../../engine/world/spots';
import { buildTrees, trees } from '../../engine/world/trees';
import { nearestFoeTo, updateAct } from '../../farm/actions';
import { bag } from '../../farm/bag';
import { clearTiles, getTile, makeTile, plant, setSoil, tiles } from '../../farm/beds';
import type { Deer } from '../../farm/deer/deer';
import { bedsidePoint, enterHouse } from '../../farm/house';
import { exitHouse } from '../../farm/interior/doorway';
import { toast } from '../../farm/page';
import { distanceToPlayer, inside, player } from '../../farm/player';
import { toolReady } from '../../farm/tools';
import { snapCamera, updateCamera } from '../camera';
import { buildHotbar, loadHotbar, selectTool } from '../hotbar';
import '../household/indoors';
import '../market/market';
import '../night/hunting';
import { act } from './act';
import { autoWork } from './auto-work';
import { bindInput } from './input';
import { findTarget } from './targets';
import { touch } from './touch';
import { mobileUse, updateTouch } from './touch-controls';
import { interactNear } from './use/action-finders';
import { findReadyAnimal } from './use/nearest';
import { usoFrame } from './use/points';
import { runNextAction } from './waiting-actions';

const messages: string[] = [];
toast.replace((text) => void messages.push(text));
bindInput();
$('menu')?.remove();
$('hud')?.removeAttribute('hidden');

let now = performance.now();
vi.spyOn(performance, 'now').mockImplementation(() => now);

/** Lets real time and game time pass, in seconds. Game time lags on slow phones. */
function passTime(seconds: number, gameSeconds = seconds) {
  now += 1000 * seconds;
  game.time += gameSeconds;
}

beforeEach(() => passTime(1)); // the next press isn't the second one of a double press

/** Simulates some seconds: the player's current action, those that wait, and automatic work. */
function simulate(seconds: number) {
  for (let elapsed = 0; elapsed < seconds; elapsed += 0.05) {
    passTime(0.05);
    updateAct(0.05);
    runNextAction();
    autoWork(0.05);
  }
}

function placePlayer(x: number, z: number, yaw = 0) {
  player.pos.set(x, 0, z);
  player.yaw = player.targetYaw = yaw;
  snapCamera();
  updateCamera(0);
  camera.updateMatrixWorld();
  usoFrame(2);
}

test.each(['mouse', 'touch'])(
  'each of a new player’s forty presses by %s has its effect',
  (inputDevice) => {
    touch.on = inputDevice === 'touch';
    document.body.classList.toggle('touch', touch.on);
    setFields(game, { state: 'playing', maxBeds: 6, wateringCanCapacity: 10 });
    setFields(bag, { water: 10, wood: 0 });
    setFields(bag.seeds, { cenoura: 6 });
    setFields(player, { act: null, walkAnimationStrength: 0 });
    messages.length = spots.length = trees.length = rocks.length = 0;
    clearTiles();
    loadHotbar();
    buildHotbar();
    updateTouch();

    let pressCount = 0;
    const pressWorld = (x: number, y: number, z: number) => {
      pressCount++;
      const { x: clientX, y: clientY } = toScreen(x, y, z);
      const eventInit = { pointerType: inputDevice, clientX, clientY, bubbles: true };
      $('game')?.dispatchEvent(new PointerEvent('pointerdown', eventInit));
      $('game')?.dispatchEvent(new PointerEvent('pointerup', eventInit));
      simulate(0.7);
    };
    const pressUse = () => {
      pressCount++;
      if (touch.on) {
        const button = $('mUse');
        button?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
        button?.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
      } else dispatchEvent(new KeyboardEvent('keydown', { key: 'e' }));
      simulate(0.7);
    };
    const bedSquares = [
      [-1, 0],
      [1, 0],
      [-1, 1],
      [0, 1],
      [1, 1],
    ] as const;
    const pressBeds = () => {
      for (const [i, j] of bedSquares) pressWorld(1.6 * i, 0, 1.6 * j);
    };

    placePlayer(0, 0);
    for (const slot of [0, 4, 1]) {
      selectTool(slot); // hoe, carrots, can
      pressBeds();
      pressUse(); // the Use action finds the sixth bed itself
    }
    expect([tiles.size, bag.seeds.cenoura, bag.water]).toEqual([6, 0, 4]);

    spots.push({ id: 'poco', ...WELL, radius: 2, label: 'Poço', hint: '' });
    placePlayer(WELL.x, WELL.z + 1.9, Math.PI);
    pressUse();
    bag.water = 3;
    pressWorld(WELL.x, 2, WELL.z); // the well's roof
    expect([bag.water, messages.splice(0).length]).toEqual([10, 2]); // a message says that the can is full

    const treeFields = {
      y: 0,
      size: 1,
      pine: false,
      yaw: 0,
      timer: 0,
      shake: 0,
      reach: true,
      trunkIndex: 0,
      crownIndex: 0,
    };
    trees.push({ ...treeFields, x: 20, z: 20, stage: 'tree', hp: 6 });
    buildTrees();
    placePlayer(20, 21.5, Math.PI);
    selectTool(2);
    for (let press = 0; press < 5; press++) pressWorld(20, 1, 20);
    const rockFields = { size: 1, yaw: 0, timer: 0, shake: 0, isBig: true, instanceIndex: 0 };
    rocks.push({ ...rockFields, x: 20, z: 24, stage: 'rock', hp: 5 });
    buildRocks();
    selectTool(3);
    placePlayer(20, 22.6, 0);
    for (let press = 0; press < 4; press++) pressWorld(20, 0.3, 24);
    simulate(5);
    expect([trees[0]?.stage, rocks[0]?.stage, player.act]).toEqual(['stump', 'gone', null]);

    for (const tile of tiles.values()) if (tile.crop) tile.crop.stage = 3;
    placePlayer(0, 0);
    selectTool(4); // ripe crops can be harvested with an empty seed pouch in hand
    for (let press = 0; press < 6; press++) pressUse();
    expect([...tiles.values()].some((tile) => tile.crop)).toBe(false);
    selectTool(1);
    pressBeds();
    expect(getTile(0, 1)?.wet).toBe(true);

    expect(pressCount).toBe(40);
    expect(messages).toEqual([]);
  },
);

test('pressing Use repeatedly works on one bed after another', () => {
  setFields(game, { state: 'playing', maxBeds: 6 });
  setFields(player, { act: null, walkAnimationStrength: 0, tool: 'enxada' });
  spots.length = trees.length = rocks.length = 0;
  clearTiles();
  placePlayer(0, 0);
  for (let press = 0; press < 14; press++) {
    dispatchEvent(new KeyboardEvent('keydown', { key: 'e' }));
    simulate(0.1);
  }
  simulate(1);
  expect([...tiles.values()].filter((tile) => tile.isTilled).length).toBeGreaterThan(2);
});

test('with the sword in hand, the player can use the bed in the house, even if a haunt is at the same point of the farm', () => {
  const restoreNearestFoe = nearestFoeTo.replace((x, z) => ({ x, z }));
  setFields(game, { state: 'playing', timeOfDay: 0 });
  setFields(player, { act: null, tool: 'espada' });
  enterHouse();
  const { x, z } = bedsidePoint();
  player.pos.set(x, 0, z);
  messages.length = 0;
  mobileUse();
  simulate(0.1);
  expect([messages, player.act, distanceToPlayer({ x, z })]).toEqual([
    ['Ainda é cedo. A cama fica liberada depois das 18h.'],
    null,
    Number.POSITIVE_INFINITY,
  ]);
  exitHouse();
  restoreNearestFoe();
  expect(distanceToPlayer(player.pos)).toBe(0);
});

test('filling the watering can with the sword in hand doesn’t also strike', () => {
  setFields(game, { state: 'playing' });
  setFields(player, { act: null, tool: 'espada' });
  spots.push({
    id: 'poco',
    x: player.pos.x,
    z: player.pos.z,
    radius: 2,
    label: '',
    hint: '',
    usePoint: null,
  });
  bag.water = 0;
  mobileUse();
  expect([bag.water, player.act]).toEqual([game.wateringCanCapacity, null]);
  spots.length = 0;
});

function placeHouseDoor() {
  const usePoint = { id: 'casa', uso: true, x: 0, z: 0, radius: 0.8, faceX: 0, faceZ: -2 } as const;
  spots.length = trees.length = 0;
  spots.push({ id: 'casa', x: 0, z: -2, radius: 1.5, label: 'Casa', hint: '', usePoint });
}

test('a double press on a door leads through it only once', () => {
  setFields(game, { state: 'playing' });
  setFields(player, { act: null, tool: '' });
  placeHouseDoor();
  player.pos.set(0, 0, 0);
  const isInsideAfterPress = (pause: number, gameSeconds = pause) => {
    passTime(pause, gameSeconds);
    mobileUse();
    return inside.isAwayFromFarm;
  };
  expect([0, 0.3, 1].map((pause) => isInsideAfterPress(pause))).toEqual([true, true, false]);
  // a slow phone, which handles the second press only after it has drawn the house; then a calm press
  player.pos.set(0, 0, 0);
  expect([isInsideAfterPress(1), isInsideAfterPress(0.9, 0.05)]).toEqual([true, true]);
  expect(isInsideAfterPress(0.7, 0.2)).toBe(false);
});

test('a double press of E on the market opens it, and another one closes it', () => {
  setFields(game, { state: 'playing' });
  setFields(player, { act: null, tool: '' });
  player.pos.set(0, 0, 0);
  spots.length = trees.length = 0;
  spots.push({ id: 'barraca', x: 0, z: -1, radius: 1, label: 'Mercado', hint: '' });
  const stateAfterPress = (pause: number) => {
    passTime(pause);
    dispatchEvent(new KeyboardEvent('keydown', { key: 'e' }));
    return game.state;
  };
  expect([0, 0.2, 1, 0.2].map(stateAfterPress)).toEqual(['panel', 'panel', 'playing', 'playing']);
  spots.length = 0;
});

test('farm work counts right after other work, such as feeding the hens after taking an egg', () => {
  setFields(game, { state: 'playing' });
  setFields(player, { act: null, tool: 'enxada' });
  player.pos.set(0, 0, 0);
  spots.length = trees.length = bag.water = 0;
  spots.push({ id: 'poco', x: 0, z: -1, radius: 1, label: 'Poço', hint: '' });
  let eggs = 0;
  findReadyAnimal.replace(() => (eggs ? { distance: 0, collect: () => eggs-- } : null));
  const pressWithEggs = (count: number) => {
    eggs = count;
    passTime(0.4);
    mobileUse();
    return [eggs, bag.water];
  };
  expect([1, 0, 1].map(pressWithEggs)).toEqual([
    [0, 0],
    [0, 10],
    [0, 10],
  ]);
  findReadyAnimal.replace(() => null);
});

test('players who press Use all the way to the door get in at the first press there', () => {
  setFields(game, { state: 'playing' });
  setFields(player, { act: null, tool: 'espada' });
  placeHouseDoor();
  const isInsideAfterPress = [5, 0].map((distanceToDoor) => {
    player.pos.set(0, 0, distanceToDoor);
    passTime(0.3);
    dispatchEvent(new KeyboardEvent('keydown', { key: 'e' }));
    return inside.isAwayFromFarm;
  });
  expect(isInsideAfterPress).toEqual([false, true]);
  exitHouse();
});

test('with the sword in hand, the player can flee through the door, but a fight at the door goes on', () => {
  setFields(game, { state: 'playing' });
  placeHouseDoor();
  const fleeInside = (press: () => void, foeDistance: number) => {
    setFields(player, { act: null, tool: 'espada' });
    player.pos.set(1.4, 0, 0); // the player's body covers the mark's edge
    const restoreNearestFoe = nearestFoeTo.replace((x, z, maxDistance) =>
      foeDistance < maxDistance ? { x: x + foeDistance, z } : null,
    );
    press();
    restoreNearestFoe();
    const isInside = inside.isAwayFromFarm;
    exitHouse();
    return isInside;
  };
  const pressUseKey = () => void dispatchEvent(new KeyboardEvent('keydown', { key: 'e' }));
  expect([
    fleeInside(pressUseKey, 9),
    fleeInside(pressUseKey, 2),
    fleeInside(mobileUse, 9),
  ]).toEqual([true, true, true]);
  expect(fleeInside(mobileUse, 2)).toBe(false); // the phone has one button for both, and a stroke would hit
  expect(fleeInside(mobileUse, 9)).toBe(false);
  spots.length = 0;
});

test('a broken sword can’t strike, neither over a growing bed nor at a deer', () => {
  const restoreToolReady = toolReady.replace(() => false);
  setFields(game, { state: 'playing' });
  setFields(player, { act: null, tool: 'espada' });
  spots.length = 0;
  clearTiles();
  placePlayer(0, 0);
  const tile = makeTile(0, 1);
  setSoil(tile, true);
  plant(tile, 'cenoura', 10);
  const deer = { pos: { x: 0, z: 1 }, isDead: false } as Deer;
  const presses = [
    () => interactNear(),
    mobileUse,
    () => act(findTarget(tile)),
    () => act({ kind: 'deer', deer, ...deer.pos }),
  ];
  const strokeKinds = () =>
    presses.map((press) => {
      setFields(player, { act: null });
      press();
      return player.act?.toolKey;
    });
  expect(strokeKinds()).toEqual(Array(4).fill(undefined));
  restoreToolReady();
  expect(strokeKinds()).toEqual(Array(4).fill('espada'));
});

test('with the sword in hand, a click on a growing bed strikes', () => {
  setFields(game, { state: 'playing' });
  setFields(player, { act: null, tool: 'espada' });
  clearTiles();
  placePlayer(0, 0);
  const tile = makeTile(0, 3);
  setSoil(tile, true);
  plant(tile, 'cenoura', 10);
  messages.length = 0;
  act(findTarget(tile));
  expect([player.act?.toolKey, messages]).toEqual(['espada', []]);
});

test('with the sword in hand, the phone’s button says “Atacar”, and lights up when a foe is near', () => {
  setFields(game, { state: 'playing' });
  setFields(player, { act: null, tool: 'espada' });
  spots.length = 0;
  clearTiles();
  touch.on = true;
  const buttonLook = () => {
    updateTouch();
    const button = $('mUse');
    return [button?.textContent?.trim(), button?.classList.contains('idle')];
  };
  expect(buttonLook()).toEqual(['Atacar', true]);
  const restoreNearestFoe = nearestFoeTo.replace((x, z) => ({ x, z }));
  expect(buttonLook()).toEqual(['Atacar', false]);
  mobileUse();
  restoreNearestFoe();
  // just after a stroke, the button still attacks instead of using the well
  spots.push({
    id: 'poco',
    x: player.pos.x,
    z: player.pos.z,
    radius: 2,
    label: '',
    hint: '',
    usePoint: null,
  });
  expect(buttonLook()).toEqual(['Atacar', true]);
  spots.length = 0;
  touch.on = false;
});
