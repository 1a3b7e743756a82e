import { Raycaster, Vector3 } from 'three';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { SAVED_SECTIONS } from '../../engine/core/section';
import { setFields } from '../../engine/core/set';
import { buildFarmer } from '../../engine/models/farmer';
import { buildWorld } from '../../engine/world/build';
import { bag, newBag } from '../../farm/bag';
import { addBuilding } from '../../farm/building/building';
import { DAY_LEN } from '../../farm/clock';
import { controls } from '../../farm/controls';
import { movePlayerTo } from '../../farm/doors';
import { placeAt } from '../../farm/place';
import { inside, player } from '../../farm/player';
import { toolPower } from '../../farm/tools';
import { useSpot } from '../../farm/use';
import { updatePlayer } from '../../farm/walking';
import { updateWorkers } from '../../farm/workers/day';
import { mineEntrancePoint } from '../../farm/workers/mining';
import { makeWorker } from '../../farm/workers/worker';
import '../../shell/position';
import { AREA, AREAS, areaToWorld, originOf } from '../inner/areas';
import { exitBlock, mineDescend } from '../inner/walk';
import { contentsOfArea, preloadArea } from '../inner/world';
import './levels';
import { MINE } from './entrance';
import { mineOre } from './mining';
import { type Ore, ores, updateOres } from './veins';

beforeAll(async () => {
  buildWorld();
  player.rig = buildFarmer();
  await Promise.all([AREA.nivel1, AREA.nivel2, AREA.nivel4, AREA.nivel5].map(preloadArea));
});
beforeEach(() => {
  setFields(bag, newBag());
  game.state = 'playing';
  inside.place = null;
  SAVED_SECTIONS.ores?.load(undefined, { isNew: true, savedData: {} });
});

const localPosition = () => {
  const origin = originOf(inside.place?.areaIndex ?? 0);
  return [player.pos.x - origin.x, player.pos.z - origin.z].map((d) => Number(d.toFixed(2)));
};

test('the levels have the same veins on every device', () => {
  const veinsByArea: Record<number, number> = {};
  for (const vein of ores) veinsByArea[vein.areaIndex] = (veinsByArea[vein.areaIndex] ?? 0) + 1;
  expect(veinsByArea).toEqual({ 0: 20, 1: 49, 2: 73, 3: 83, 8: 73, 9: 81, 10: 98 });
  const deepest = ores.filter(({ areaIndex }) => areaIndex === AREA.nivel7);
  expect(deepest.filter(({ kind }) => kind === 'diamante')).toHaveLength(35);
  expect(
    ores.find(({ areaIndex, kind }) => areaIndex === AREA.nivel4 && kind === 'ouro')?.maxHp,
  ).toBe(26);
});

test('a vein breaks after enough blows, gives its ore once, and comes back when the player is away', () => {
  const copper = ores.findIndex(({ kind }) => kind === 'cobre');
  const vein = ores[copper] as Ore;
  const restorePower = toolPower.replace(() => 1.6);
  for (let blow = 0; blow < 3; blow++) mineOre(vein);
  expect([vein.stage, bag.inv.cobre]).toEqual(['ore', 0]);
  for (let blow = 0; blow < 3; blow++) mineOre(vein);
  restorePower();
  expect([vein.stage, bag.inv.cobre, bag.inv.pedra]).toEqual(['gone', 2, 1]);
  const saved = SAVED_SECTIONS.ores?.write() as number[];
  expect([saved[copper], saved[0]]).toEqual([0, -1]);
  player.pos.set(vein.x, 0, vein.z);
  updateOres(201);
  expect(vein.stage).toBe('gone');
  player.pos.set(0, 0, 0);
  updateOres(0.1);
  expect(vein.stage).toBe('ore');
  SAVED_SECTIONS.ores?.load([-1, 5], { isNew: false, savedData: {} }); // saved before there were deeper levels
  expect(ores.filter(({ stage }) => stage === 'gone')).toEqual([ores[1]]);
});

test('the player goes into the mine, down, up and out again, and never through a wall', () => {
  player.pos.set(MINE.x, 0, MINE.z + 2);
  useSpot('mina');
  expect([inside.place?.areaIndex, localPosition()]).toEqual([AREA.nivel1, [0, 6]]);
  mineDescend();
  expect([inside.place?.areaIndex, localPosition(), player.yaw]).toEqual([
    AREA.nivel2,
    [0, 6],
    Math.PI,
  ]);

  const walkTo = (x: number, z: number) => {
    setFields(player.pos, areaToWorld(inside.place?.areaIndex ?? 0, x, z));
    inside.place?.keepInside(player.pos, 0.42);
  };
  walkTo(-30, 20);
  expect(localPosition()).toEqual([-7.58, 7.58]);
  walkTo(0, 9.5); // nothing happens at the exit, because the player has only just arrived
  expect(inside.place?.areaIndex).toBe(AREA.nivel2);
  exitBlock.until = 0;
  walkTo(0, 9.5);
  expect([inside.place?.areaIndex, localPosition()]).toEqual([AREA.nivel1, [0, -24.4]]);
  exitBlock.until = 0;
  walkTo(0, 9.5);
  expect([inside.place, player.pos.z]).toEqual([null, MINE.z + 1.9]);

  movePlayerTo(placeAt(2, AREA.nivel5));
  exitBlock.until = 0;
  walkTo(0, 9.5);
  expect(inside.place?.areaIndex).toBe(AREA.nivel4);
});

test.each([30, 60, 144])(
  'the player can walk away from the stairs and down them again at %i frames per second',
  (fps) => {
    movePlayerTo(placeAt(2, AREA.nivel1));
    exitBlock.until = 0;
    const walkFrom = (key: string, z: number) => {
      setFields(player.pos, areaToWorld(AREA.nivel1, 0.3, z));
      controls.heldKeys.add(key);
      for (let blow = 0; blow < 3 * fps && inside.place?.areaIndex === AREA.nivel1; blow++)
        updatePlayer(1 / fps);
      controls.heldKeys.delete(key);
    };
    walkFrom('s', -28.5);
    expect(localPosition()[1]).toBeGreaterThan(-26);
    walkFrom('w', -24);
    expect(inside.place?.areaIndex).toBe(AREA.nivel2);
  },
);

test('no vein overlaps a cart, a post or a crate', () => {
  const builtLevels = [AREA.nivel1, AREA.nivel2, AREA.nivel4, AREA.nivel5];
  const stuckVeins = ores.filter(({ areaIndex, x, z }) =>
    builtLevels.some(
      (level) =>
        level === areaIndex &&
        contentsOfArea(areaIndex).obs.some(
          (obstacle) =>
            !('rect' in obstacle) &&
            Math.hypot(obstacle.x - x, obstacle.z - z) < obstacle.radius + 0.5,
        ),
    ),
  );
  expect(stuckVeins.map(({ areaIndex, kind }) => `${areaIndex} ${kind}`)).toEqual([]);
});

test('no boulder covers the supports of a side tunnel', async () => {
  const coveredPosts: string[] = [];
  const raycaster = new Raycaster();
  for (const areaIndex of [0, 1, 2, 3, 8, 9, 10]) {
    await preloadArea(areaIndex);
    const { group } = contentsOfArea(areaIndex);
    group.updateWorldMatrix(true, true);
    for (const { kind, x0, z0, z1 } of AREAS[areaIndex]?.rooms ?? []) {
      if (kind !== 'e' || z1 - z0 > 5) continue; // in wide rooms, veins hide the posts
      const middle = areaToWorld(areaIndex, x0 + 1.6, (z0 + z1) / 2);
      for (const side of [-1, 1]) {
        raycaster.set(new Vector3(middle.x, 0.4, middle.z), new Vector3(0, 0, side));
        const [post] = raycaster.intersectObject(group);
        const error = (post?.distance ?? 0) - (z1 - z0) / 2;
        if (Math.abs(error) > 0.2)
          coveredPosts.push(`${AREAS[areaIndex]?.name}, ${x0}, ${side}: ${error.toFixed(2)}`);
      }
    }
  }
  expect(coveredPosts).toEqual([]);
});

test('a worker brings three ores home, or fewer if the working day ends before that', () => {
  const restoreEntrance = mineEntrancePoint.replace(() => ({ x: 20, z: 0 }));
  const simulate = (seconds: number) => {
    for (let time = 0; time < seconds; time += 1 / 30) {
      game.timeOfDay += 1 / 30;
      updateWorkers(1 / 30);
    }
  };
  addBuilding('casa_trab', 0, 0, 0, { lvl: 6 });
  for (const [hour, oreCount, status] of [
    [8, 3, 'Levando os minérios para a casa'],
    [18, 1, 'Voltando para casa'],
  ] as const) {
    game.timeOfDay = DAY_LEN / 7;
    const worker = makeWorker(`${hour}`, 'mina', true);
    simulate(15);
    expect([worker.status, worker.isHidden]).toEqual(['Minerando lá dentro da mina', true]);
    worker.action = { elapsed: hour === 8 ? 60 : 30, duration: 60 };
    game.timeOfDay = ((hour - 6) / 14) * DAY_LEN;
    simulate(2);
    expect(Object.values(worker.bag).reduce((a, b) => a + b, 0)).toBe(oreCount);
    expect([worker.status, worker.carriedGoods]).toEqual([status, 'pedra']);
    simulate(15);
    expect(worker.bag).toEqual({});
  }
  restoreEntrance();
});
