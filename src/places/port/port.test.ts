import { Box3, Raycaster, Vector3 } from 'three';
import * as v from 'valibot';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { SAVED_SECTIONS } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { buildFarmer } from '../../engine/models/farmer';
import { HAIR_TYPES, HAT_TYPES } from '../../engine/models/look';
import { buildWorld } from '../../engine/world/build';
import { SEA } from '../../engine/world/sea';
import { spotOf } from '../../engine/world/spots';
import { bag, newBag } from '../../farm/bag';
import { moveTo } from '../../farm/doors';
import { toast } from '../../farm/page';
import { placeAt } from '../../farm/place';
import { inside, player } from '../../farm/player';
import { useSpot } from '../../farm/use';
import { profile } from '../../shell/profile/profile';
import { crossing } from '../crossing/crossing';
import { AREA, AREAS, toInnerWorld } from '../inner/areas';
import { exitMine, exitPause } from '../inner/walk';
import { groundOf, preloadArea } from '../inner/world';
import { falaGuest } from '../neighbours/tonico';
import { story } from '../story/mission';
import './area';
import { porto } from './port';
import { buildSquare, TABLES } from './square';
import { PORTO_NODES, portoPush, portoSteer } from './streets';
import './trips';

const said: string[] = [];
toast.replace((text) => void said.push(text));

beforeAll(async () => {
  buildWorld();
  await preloadArea(AREA.porto);
});
beforeEach(() => {
  vi.useFakeTimers();
  set(bag, newBag());
  set(game, { state: 'playing', t: 100 });
  set(story, { missao: null, missoesFeitas: ['bosque'] });
  profile.stats = {};
  player.pos.set(SEA.boatSpot.x, 0, SEA.boatSpot.z);
  said.length = 0;
});
afterEach(() => {
  vi.useRealTimers();
  if (inside.place) moveTo(null);
});

const crossed = () => vi.advanceTimersByTimeAsync(6000);

test('Tonico takes along only who has helped him', async () => {
  const sub = spotOf('barco')?.sub;
  story.missoesFeitas = [];
  useSpot('barco');
  const back = falaGuest.replace(() => true);
  useSpot('barco');
  back();
  expect([typeof sub === 'function' && sub(), ...said, crossing.travel]).toEqual([
    'O Tonico leva você ao porto depois da missão do bosque',
    'O barco é do Tonico. Ajude ele com a porta do vovô e ele leva você ao porto.',
    'Só quem cuida da fazenda viaja de barco.',
    false,
  ]);
});

test('one sails to the port and back to the pier, by the boat or by any way out', async () => {
  for (const home of [() => useSpot('barco_volta'), exitMine]) {
    useSpot('barco');
    useSpot('barco');
    await crossed();
    expect(inside.place?.area).toBe(AREA.porto);
    expect(player.pos).toMatchObject(toInnerWorld(AREA.porto, 0, 19));
    // nobody walks off the pier's end
    exitPause.until = 0;
    set(player.pos, toInnerWorld(AREA.porto, 0, 40));
    inside.place?.walls(player.pos, 0.42);
    expect(player.pos.z).toBeCloseTo(toInnerWorld(AREA.porto, 0, 23.58).z);
    home();
    await crossed();
    expect([inside.place, player.pos.x, player.pos.z]).toEqual([
      null,
      SEA.boatSpot.x,
      SEA.boatSpot.z,
    ]);
  }
  expect([bag.porto.visitas, profile.stats.portoVisita, game.state]).toEqual([2, 2, 'playing']);
});

test('what a player did there is kept, without what is no count', () => {
  const section = SAVED_SECTIONS.porto;
  if (!section) throw new Error('Nothing is kept.');
  const again = (saved: unknown) => {
    const read = v.safeParse(section.read, saved);
    section.load(read.success ? read.output : undefined, { fresh: false, raw: {} });
    return [bag.porto.day, bag.porto.sold, bag.porto.visitas];
  };
  set(bag.porto, { day: 15, sold: { ovo: 3 }, visitas: 4 });
  const kept = structuredClone(section.write());
  expect(again(undefined)).toEqual([0, {}, 0]);
  expect(again(kept)).toEqual([15, { ovo: 3 }, 4]);
  expect(again({ day: '15', sold: { ovo: -2, leite: 5 } })).toEqual([0, { leite: 5 }, 0]);
});

test('every hat and every hair fits under the parasols', () => {
  const size = new Box3();
  const heights = HAT_TYPES.flatMap(([hat]) =>
    HAIR_TYPES.map(([hairS]) => {
      const { root } = buildFarmer({ hat, hairS }, { tools: false });
      return size.setFromObject(root, true).max.y;
    }),
  );
  const square = buildSquare();
  const look = new Raycaster();
  const above = TABLES.flatMap(([x, z]) =>
    Array.from({ length: 16 }, (_, k) => {
      const turn = (k * Math.PI) / 8;
      const sky = new Vector3(x + 1.2 * Math.sin(turn), 9, z + 1.2 * Math.cos(turn));
      look.set(sky, new Vector3(0, -1, 0));
      return look.intersectObject(square)[0]?.point.y ?? 0;
    }),
  );
  const step = 0.07; // he bobs as he walks
  expect(Math.min(...above)).toBeGreaterThan(Math.max(...heights) + step);
});

test('two who meet pass each other on the right', () => {
  const a = { x: -4, z: 0 };
  const b = { x: 4, z: 0 };
  const street = { npcs: [a, b] as unknown as typeof porto.npcs, obs: [] };
  const far = { x: 99, z: 99 };
  for (let k = 0; k < 200; k++) {
    for (const [n, way] of [
      [a, 1],
      [b, -1],
    ] as const) {
      const { x, z } = portoSteer(n, way, 0, street, far);
      n.x += 0.05 * x;
      n.z += 0.05 * z;
      portoPush(n, street);
    }
    if (a.x < b.x) expect(Math.hypot(a.x - b.x, a.z - b.z)).toBeGreaterThan(0.6);
  }
  expect(a.x).toBeGreaterThan(3);
  expect(b.x).toBeLessThan(-3);
  expect(a.z).toBeGreaterThan(b.z);
});

test('nothing on the square keeps one from its streets, shops and boat', () => {
  const o = toInnerWorld(AREA.porto, 0, 0);
  const place = placeAt(2, AREA.porto);
  exitPause.until = Infinity;
  const STEP = 0.4;
  const seen = new Set(['0,0']);
  const todo = [[0, 0]];
  const reached: Pos[] = [];
  for (const [i = 0, j = 0] of todo) {
    const x = o.x + STEP * i;
    const z = o.z + STEP * j;
    reached.push({ x, z });
    for (const next of [
      [i + 1, j],
      [i - 1, j],
      [i, j + 1],
      [i, j - 1],
    ]) {
      const to = new Vector3(o.x + STEP * (next[0] ?? 0), 0, o.z + STEP * (next[1] ?? 0));
      const at = to.clone();
      place?.walls(at, 0.42);
      if (seen.has(`${next}`) || at.distanceTo(to) > 0.01) continue;
      seen.add(`${next}`);
      todo.push(next);
    }
  }
  const near = (p: Pos, r: number) => reached.some(({ x, z }) => Math.hypot(p.x - x, p.z - z) < r);
  const shops = groundOf(AREA.porto).spots.filter(({ id }) => !id.startsWith('aldeao'));
  const corners = PORTO_NODES.map(({ x, z }) => toInnerWorld(AREA.porto, x, z));
  expect(shops.filter((spot) => !near(spot, spot.r))).toEqual([]);
  expect(corners.filter((corner) => !near(corner, 1))).toEqual([]);
});

test('in ten minutes everybody gets about, and nobody into a wall or onto the pier', () => {
  const { frame } = AREAS[AREA.porto] ?? {};
  const seen = porto.npcs.map(() => new Set<number>());
  const wrong: string[] = [];
  set(player.pos, toInnerWorld(AREA.porto, 0, 19));
  for (let k = 0; k < 12000; k++) {
    game.time += 0.05;
    frame?.(0.05);
    porto.npcs.forEach(({ x, z, at, d }, i) => {
      seen[i]?.add(at);
      if (z > 8.01 || Math.abs(x) > 27.01) wrong.push(`${d.name} ${x} ${z}`);
    });
  }
  const stuck = porto.npcs.filter((_, i) => (seen[i]?.size ?? 0) < 4).map(({ d }) => d.name);
  expect([wrong.slice(0, 3), stuck]).toEqual([[], []]);
  expect(new Set(seen.flatMap((nodes) => [...nodes])).size).toBe(PORTO_NODES.length);
});

test('who is spoken to stands and looks at the player', () => {
  const [bento] = porto.npcs;
  if (!bento) throw new Error('Nobody lives there.');
  const { frame } = AREAS[AREA.porto] ?? {};
  const x = bento.x;
  const z = bento.z;
  set(player.pos, toInnerWorld(AREA.porto, x + 1, z));
  useSpot('aldeao:0');
  for (let k = 0; k < 60; k++) frame?.(0.05);
  expect([bento.x, bento.z]).toEqual([x, z]);
  expect(Math.sin(bento.rig.root.rotation.y)).toBeCloseTo(1, 2);
  const spot = groundOf(AREA.porto).spots.find(({ id }) => id === 'aldeao:0');
  expect(spot).toMatchObject(toInnerWorld(AREA.porto, x, z));
});
