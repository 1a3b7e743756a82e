import { Group } from 'three';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { moveTo } from '../../farm/doors';
import { inside, player } from '../../farm/player';
import { useSpot } from '../../farm/use';
import { entrarCais } from '../cove/cove';
import { crossing } from '../crossing/crossing';
import { AREA, AREAS, toInnerWorld } from '../inner/areas';
import { exitPause, hereArea } from '../inner/walk';
import { groundOf, preloadArea } from '../inner/world';
import { campEvento } from '../story/mission';
import { ilhaRede, ilhaRedeFrame } from './cast-net';
import { ilhaPescado, ilhaPescFrame } from './catch';
import { ILHA_PIER_ROOM, ilhaObra, obra } from './island';

beforeAll(() => preloadArea(AREA.cais));

const DOOR = { x: -30, z: 40 };

beforeEach(() => {
  if (inside.place) moveTo(null);
  game.state = 'playing';
  player.pos.set(DOOR.x, 0, DOOR.z);
});

const landed = () => expect.poll(() => crossing.travel).toBe(false);

test('a repair shows what belongs to its stage, and lets one walk on the pier once it stands', () => {
  const ruin = new Group();
  const pier = new Group();
  const stove = { ...toInnerWorld(AREA.ilha, 3, 3), r: 0.8 };
  obra.g.push({ g: ruin, n0: 0, n1: 3 }, { g: pier, n0: 3, n1: 99 });
  obra.obs.push({ o: stove, n0: 4 });
  const seen = () => [
    ruin.visible,
    pier.visible,
    AREAS[AREA.ilha]?.rooms.filter((room) => room === ILHA_PIER_ROOM).length,
    groundOf(AREA.ilha).obs.filter((o) => o === stove).length,
  ];
  for (const [asked, stage, ...shown] of [
    [2.9, 2, true, false, 0, 0],
    [3, 3, false, true, 1, 0],
    [7, 5, false, true, 1, 1],
    [5, 5, false, true, 1, 1],
    [Number.NaN, 0, true, false, 0, 0],
  ] as const) {
    expect([ilhaObra(asked), ...seen()]).toEqual([stage, ...shown]);
  }
  obra.g.length = obra.obs.length = 0;
});

test('through the door to the cove, by boat to the island, and home to the door', async () => {
  game.state = 'panel';
  entrarCais();
  expect(hereArea()).toBe(-1);
  game.state = 'playing';
  entrarCais();
  expect(hereArea()).toBe(AREA.cais);

  const tooEarly = campEvento.replace((event) => event === 'barco_cais');
  useSpot('ilha_barco');
  expect(crossing.travel).toBe(false);
  tooEarly();
  useSpot('ilha_barco');
  useSpot('saida'); // nobody walks away while he sails
  await landed();
  expect(hereArea()).toBe(AREA.ilha);

  useSpot('ilha_volta');
  await landed();
  expect([hereArea(), player.pos.x, player.pos.z]).toEqual([-1, DOOR.x, DOOR.z]);
});

test('who walks up the trail is back at the door, but not the moment he has come', () => {
  entrarCais();
  const walk = () => {
    set(player.pos, toInnerWorld(AREA.cais, 0, 9.5));
    inside.place?.walls(player.pos, 0.42);
  };
  walk();
  expect(hereArea()).toBe(AREA.cais);
  exitPause.until = 0;
  walk();
  expect([hereArea(), player.pos.x, player.pos.z]).toEqual([-1, DOOR.x, DOOR.z]);
});

test('the net comes in by itself, and the catch leaves nothing behind', async () => {
  await preloadArea(AREA.ilha);
  const { group } = groundOf(AREA.ilha);
  const before = group.children.length;
  ilhaRede('agua');
  const [net, rope] = group.children.slice(before);
  expect([net?.visible, rope?.visible]).toEqual([true, true]);
  ilhaRede('puxando');
  ilhaRedeFrame(0.5);
  expect([net?.visible, rope?.visible]).toEqual([true, false]);
  ilhaRedeFrame(0.4);
  expect(net?.visible).toBe(false);

  ilhaPescado(['caranguejo', 'garoupa', 'sardinha']);
  expect(group.children.length).toBe(before + 5);
  for (let t = 0; t < 6; t += 0.05) ilhaPescFrame(0.05);
  expect(group.children.length).toBe(before + 2);
});
