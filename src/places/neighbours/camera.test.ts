import { Vector3 } from 'three';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { buildWorld } from '../../engine/world/build';
import { resolveObstacles, setStaticSolid } from '../../engine/world/colliders';
import { trees } from '../../engine/world/trees';
import { cancelPlacing, startPlacing } from '../../farm/building/placing';
import { navFind } from '../../farm/nav/search';
import { hauntPositions } from '../../farm/night';
import { player } from '../../farm/player';
import { camGoal } from '../../shell/camera';
import { findNeighbour, vizL2W, vizWorld } from './neighbours';
import './camera';

beforeAll(() => buildWorld());
afterEach(() => cancelPlacing());

const cameraPos = new Vector3();
const lookTarget = new Vector3();
const cameraHeight = () => {
  camGoal(cameraPos, lookTarget);
  return cameraPos.y;
};
const movePlayer = ({ x, z }: { x: number; z: number }) => void player.pos.set(x, 0, z);

test('the camera moves down near a neighbour, but not near a haunt, while placing a building, or behind the house', () => {
  const zeDef = findNeighbour('ze')?.neighbour;
  if (!zeDef) throw new Error('Nobody lives there.');
  game.state = 'playing';
  movePlayer({ x: 0, z: 0 });
  expect(cameraHeight()).toBe(12);
  movePlayer(vizL2W(zeDef, 0, 4));
  const loweredHeight = cameraHeight();
  expect(loweredHeight).toBeLessThan(10);
  expect(lookTarget.z).toBe(player.pos.z);

  const haunt = { x: player.pos.x + 5, z: player.pos.z };
  const restoreHaunts = hauntPositions.replace(() => [haunt]);
  expect(cameraHeight()).toBe(12);
  haunt.x += 40;
  expect(cameraHeight()).toBe(loweredHeight);
  restoreHaunts();

  startPlacing('galinheiro');
  expect(cameraHeight()).toBe(12);
  cancelPlacing();
  expect(cameraHeight()).toBe(loweredHeight);
  movePlayer({ x: zeDef.x, z: zeDef.z - 8 }); // behind the house
  expect(cameraHeight()).toBe(12);
});

test('a path leads from the farm to every neighbour, and no obstacle or tree is at their position', () => {
  for (const { neighbour, collider } of vizWorld) {
    const pointInFront = vizL2W(neighbour, 0, 2);
    const route = navFind(0, 12, pointInFront.x, pointInFront.z, 0.6);
    expect(route?.points.length, neighbour.name).toBeGreaterThan(0);
    const freePoint = { x: collider.x, z: collider.z };
    setStaticSolid(collider, false);
    resolveObstacles(freePoint, 0.4);
    setStaticSolid(collider, true);
    expect([freePoint.x, freePoint.z], neighbour.name).toEqual([collider.x, collider.z]);
    const treesNearby = trees.filter(
      (tree) =>
        tree.stage !== 'gone' && Math.hypot(tree.x - neighbour.x, tree.z - neighbour.z) < 11,
    );
    expect(treesNearby, neighbour.name).toEqual([]);
  }
});
