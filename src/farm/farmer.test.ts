import { beforeEach, describe, expect, test, vi } from 'vitest';
import { game } from '../engine/core/game';
import { setFields } from '../engine/core/set';
import { sfx } from '../engine/sound/sfx';
import { fenceObs, obstacles } from '../engine/world/colliders';
import { playerLevel } from '../engine/world/land';
import { type Spot, spots } from '../engine/world/spots';
import { attack, IMPACT, nearestFoeTo, onImpact, startAct, swordHit, updateAct } from './actions';
import { bag, newBag } from './bag';
import { buffs, clearBuffs } from './buffs';
import { paths } from './buildings';
import { controls } from './controls';
import { movePlayerTo } from './doors';
import { bestFood, eatFood } from './eating';
import { housePlace } from './interior/room';
import { toast } from './page';
import { inside, player } from './player';
import { openLand, useSpot } from './use';
import { updatePlayer } from './walking';

const messages: string[] = [];
toast.replace((text) => void messages.push(text));

beforeEach(() => {
  messages.length = 0;
  controls.heldKeys.clear();
  controls.isRunLocked = false;
  obstacles.length = 0;
  fenceObs.length = 0;
  paths.clear();
  setFields(bag, newBag());
  inside.place = null;
  setFields(game, { state: 'playing', wateringCanCapacity: 10 });
  setFields(player, { act: null, hp: 100, maxHp: 100, yaw: 0, targetYaw: 0, tool: 'machado' });
  player.pos.set(0, 0, 0);
  player.pushVelocity.set(0, 0, 0);
});

/** Simulates the player for some seconds, at the given frame rate. */
function simulate(seconds: number, fps = 60) {
  for (let i = 0; i < Math.round(seconds * fps); i++) updatePlayer(1 / fps);
}

const holdKeys = (...keys: string[]) => {
  for (const key of keys) controls.heldKeys.add(key);
};

describe('walking', () => {
  test('the player gets equally far at every frame rate, pushes included', () => {
    const endPositions = [30, 144].map((fps) => {
      player.pos.set(0, 0, 0);
      player.pushVelocity.set(0, 0, 8);
      holdKeys('d', 'arrowright', 'shift');
      simulate(1, fps);
      return [player.pos.x, player.pos.z] as const;
    });
    const [slow, fast] = endPositions as [readonly [number, number], readonly [number, number]];
    expect(slow[0]).toBeCloseTo(5.5 * 1.7, 6);
    expect(fast[0]).toBeCloseTo(slow[0], 6);
    expect(fast[1]).toBeCloseTo(slow[1], 6);
  });

  test.each<[what: string, speed: number, given: () => void]>([
    ['diagonally', 5.5, () => holdKeys('w')],
    ['while using a tool', 5.5 * 0.4, () => startAct('regador')],
    [
      'away from a tree, when the host answers the blow late',
      5.5 * 0.4,
      () => {
        simulate(0.1);
        player.pos.set(0, 0, 0);
        startAct('machado', 4, 0);
      },
    ],
    [
      'in the house, where players can not run',
      5.5 * 0.7,
      () => {
        movePlayerTo(housePlace);
        player.pos.set(0, 0, 0);
      },
    ],
    ['with an open panel', 0, () => setFields(game, { state: 'panel' })],
  ])('%s', (_title, speed, prepare) => {
    holdKeys('a');
    prepare();
    if (inside.isAwayFromFarm) holdKeys('shift');
    simulate(0.2);
    expect(player.pos.length() / 0.2).toBeCloseTo(speed, 6);
  });

  test('the player slides along a fence smoothly, and never gets through it', () => {
    fenceObs.push({ rect: true, x0: -50, x1: 50, z0: 1, z1: 1.1 });
    paths.add('0,0');
    buffs.set('rapido', { timeLeft: 9, dish: 'bolo' });
    holdKeys('s', 'd', 'shift');
    simulate(0.5, 20);
    let x = player.pos.x;
    for (let i = 0; i < 20; i++) {
      simulate(0.05, 20);
      expect(player.pos.z).toBeCloseTo(0.58, 6);
      expect(player.pos.x).toBeGreaterThan(x);
      x = player.pos.x;
    }
    clearBuffs();
  });
});

describe('using a tool', () => {
  test('the tool hits once, at `IMPACT`, and its swish is heard before', () => {
    const playSwing = vi.spyOn(sfx, 'swing').mockReturnValue();
    const hitTimes: number[] = [];
    startAct('machado', 0, -3);
    onImpact(() => hitTimes.push((player.act?.elapsedTime ?? 0) / 0.62));
    simulate(0.7, 144);
    expect(hitTimes.length).toBe(1);
    expect(hitTimes[0]).toBeCloseTo(IMPACT, 1);
    expect([playSwing.mock.calls.length, player.act]).toEqual([1, null]);
    expect(Math.abs(player.targetYaw)).toBeCloseTo(Math.PI, 6);
    playSwing.mockRestore();
  });

  test('without an action, `onImpact` runs its function immediately', () => {
    const onHit = vi.fn();
    onImpact(onHit);
    expect(onHit).toHaveBeenCalledTimes(1);
  });

  test('a new action replaces the current one, whose function never runs', () => {
    const onHit = vi.fn();
    startAct('machado');
    onImpact(onHit);
    startAct('regador');
    updateAct(10);
    expect(onHit).not.toHaveBeenCalled();
  });

  test('the hit can end the action, or start another one, which goes on', () => {
    startAct('enxada');
    onImpact(() => setFields(player, { act: null })); // the tool broke
    updateAct(10);
    expect(player.act).toBeNull();
    startAct('enxada');
    onImpact(() => startAct('picareta'));
    updateAct(10);
    expect(player.act).toMatchObject({ toolKey: 'picareta', elapsedTime: 0 });
  });

  test.each([
    ['machado', 9, false, 0.62],
    ['machado', 12, false, 0.545],
    ['machado', 40, false, 0.38],
    ['picareta', 1, true, 0.252],
    ['espada', 1, true, 0.32],
  ])('%s at level %i, with the buff for faster work: %s', (tool, lvl, hasEatenMeal, duration) => {
    const restoreHook = playerLevel.replace(() => lvl);
    if (hasEatenMeal) buffs.set('trabalho', { timeLeft: 9, dish: 'cafezinho' });
    startAct(tool);
    restoreHook();
    clearBuffs();
    expect(player.act?.duration).toBeCloseTo(duration, 9);
  });

  test('the player turns to the nearest enemy and strikes once with the sword', () => {
    const onStrike = vi.fn();
    const restoreHooks = [swordHit.replace(onStrike), nearestFoeTo.replace(() => ({ x: 2, z: 0 }))];
    attack();
    attack();
    expect(player.targetYaw).toBeCloseTo(Math.PI / 2, 9);
    simulate(0.4);
    for (const restoreHook of restoreHooks) restoreHook();
    expect([onStrike.mock.calls.length, player.act]).toEqual([1, null]);
  });
});

describe('eating', () => {
  test.each([
    [30, 'cenoura'],
    [60, 'bolo'],
    [5, 'cenoura'],
  ])('a player who lacks %i health should eat %s', (missingHealth, food) => {
    setFields(bag.inv, { cenoura: 1, leite: 1, bolo: 1, cuscuz: 1, torta: 1 });
    player.hp = 100 - missingHealth;
    expect(bestFood()).toBe(food);
  });

  test('eating restores health, and a message says how much', () => {
    setFields(bag.inv, { fuba: 2, bolo: 2, pedra: 1 });
    expect([eatFood('pedra'), eatFood('torta'), eatFood('fuba')]).toEqual([false, false, false]);
    player.hp = 90;
    expect(eatFood('fuba')).toBe(true);
    expect(eatFood('bolo')).toBe(true);
    player.hp = 80;
    eatFood('bolo');
    clearBuffs();
    expect([player.hp, bag.inv.fuba, bag.inv.bolo]).toEqual([100, 1, 0]);
    expect(messages).toEqual([
      'Sua vida já está cheia.',
      'Você comeu fubá: +10 de vida',
      'Você comeu bolo de cenoura: energia por 2 min',
      'Você comeu bolo de cenoura: +20 de vida e energia por 2 min',
    ]);
  });
});

test('the well fills the can, a land sign works only from its mark, and unknown spots do nothing', () => {
  const offeredLands: string[] = [];
  const restoreHook = openLand.replace((cell) => void offeredLands.push(cell));
  const landSign: Spot = { id: 'terreno:1,0', x: 6, z: 0, radius: 1, label: '', hint: '' };
  spots.push(landSign);
  bag.water = 3;
  useSpot('poco');
  useSpot('poco');
  useSpot(landSign.id);
  landSign.usePoint = { x: 5, z: 0, radius: 0.8, faceX: 6, faceZ: 0, id: landSign.id, uso: true };
  useSpot(landSign.id);
  player.pos.x = 4;
  useSpot(landSign.id);
  restoreHook();
  for (const id of ['', 'nada', 'constructor:x']) useSpot(id);
  expect(bag.water).toBe(10);
  expect(offeredLands).toEqual(['1,0', '1,0']);
  expect(messages).toEqual([
    'Regador cheio (10 usos).',
    'O regador já está cheio.',
    'Para comprar, fique na marca em frente à placa.',
  ]);
});
