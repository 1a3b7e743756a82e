import { Vector3 } from 'three';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { buildWorld } from '../../engine/world/build';
import { resolveObstacles, setStaticSolid } from '../../engine/world/solid';
import { trees } from '../../engine/world/trees';
import { cancelPlacing, startPlacing } from '../../farm/building/placing';
import { navFind } from '../../farm/nav/search';
import { hauntPositions } from '../../farm/night';
import { player } from '../../farm/player';
import { camGoal } from '../../shell/camera';
import { findNeighbour, vizL2W, vizWorld } from './neighbours';
import './view';

beforeAll(() => buildWorld());
afterEach(() => cancelPlacing());

const at = new Vector3();
const look = new Vector3();
const height = () => {
  camGoal(at, look);
  return at.y;
};
const stands = ({ x, z }: { x: number; z: number }) => void player.pos.set(x, 0, z);

test('the camera comes down to a neighbour, but not where one must see far around', () => {
  const ze = findNeighbour('ze')?.v;
  if (!ze) throw new Error('Nobody lives there.');
  game.state = 'playing';
  stands({ x: 0, z: 0 });
  expect(height()).toBe(12);
  stands(vizL2W(ze, 0, 4));
  const low = height();
  expect(low).toBeLessThan(10);
  expect(look.z).toBe(player.pos.z);

  const haunt = { x: player.pos.x + 5, z: player.pos.z };
  const end = hauntPositions.replace(() => [haunt]);
  expect(height()).toBe(12);
  haunt.x += 40;
  expect(height()).toBe(low);
  end();

  startPlacing('galinheiro');
  expect(height()).toBe(12);
  cancelPlacing();
  expect(height()).toBe(low);
  stands({ x: ze.x, z: ze.z - 8 }); // behind the house
  expect(height()).toBe(12);
});

test('one walks from the farm to every neighbour, and nothing stands where he does', () => {
  for (const { v, body } of vizWorld) {
    const before = vizL2W(v, 0, 2);
    const route = navFind(0, 12, before.x, before.z, 0.6);
    expect(route?.pts.length, v.name).toBeGreaterThan(0);
    const free = { x: body.x, z: body.z };
    setStaticSolid(body, false);
    resolveObstacles(free, 0.4);
    setStaticSolid(body, true);
    expect([free.x, free.z], v.name).toEqual([body.x, body.z]);
    const growing = trees.filter(
      (t) => t.stage !== 'gone' && Math.hypot(t.x - v.x, t.z - v.z) < 11,
    );
    expect(growing, v.name).toEqual([]);
  }
});
