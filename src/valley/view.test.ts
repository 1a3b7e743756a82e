import { Group, Raycaster, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { player } from '../farm/player';
import { AREA, originOf } from '../places/inner/areas';
import { startSite } from '../places/scenery/site';
import { falaOpts } from '../places/speech/answers';
import type { ConversationPartner } from '../places/speech/talking';
import { ZOOMS } from '../shell/camera';
import { VALE, valeCollide } from './area';
import { addMountainWall } from './scenery/mountains';
import { residentPosition, VALE_CASAS, VALE_TRILHAS } from './shape';
import { placeValleyCamera } from './view';
import { type ValleyResident, VV } from './village/residents';

const origin = originOf(AREA.vale);
const cameraPos = new Vector3();
const lookAt = new Vector3();
const linePoint = new Vector3();

/** The hill west of the tunnel. */
const HILL = { x: -49.5, z: 44 };

/** Moves the player there, and returns what is between the camera and the player's shoulders. */
function findThingsInTheWay(x: number, z: number, zoom = 1): string[] {
  player.pos.set(origin.x + x, 0, origin.z + z);
  placeValleyCamera(VALE.trees, cameraPos, lookAt, zoom);
  const foundThings = new Set<string>();
  for (let step = 0; step <= 60; step++) {
    linePoint.set(origin.x + x, 1.3, origin.z + z).lerp(cameraPos, step / 60);
    const distanceTo = (thing: { x: number; z: number }) =>
      Math.hypot(thing.x + origin.x - linePoint.x, thing.z + origin.z - linePoint.z);
    if (distanceTo(HILL) < 5 && linePoint.y < 8) foundThings.add('hill');
    VALE_CASAS.forEach((house, index) => {
      if (distanceTo(house) < 2.6 && linePoint.y < 5 - 0.9 * distanceTo(house))
        foundThings.add(`house ${index}`);
    });
    VALE.trees.forEach((tree, index) => {
      if (Math.hypot(distanceTo(tree), linePoint.y - 3 * tree.heightScale) < 1.4 * tree.widthScale)
        foundThings.add(`tree ${index}`);
    });
  }
  return [...foundThings];
}

const TRAIL_POINTS = VALE_TRILHAS.slice(0, 2).flatMap((trail) =>
  trail.slice(1).flatMap(([x, z], i) => {
    const [startX, startZ] = trail[i] as (typeof trail)[0];
    return [0, 0.2, 0.4, 0.6, 0.8, 1].map(
      (share) => [startX + share * (x - startX), startZ + share * (z - startZ)] as const,
    );
  }),
);
const DOOR_POINTS = VALE_CASAS.map((_, index) => {
  const { x, z, yaw } = residentPosition(index);
  return [x + 1.4 * Math.sin(yaw), z + 1.4 * Math.cos(yaw)] as const;
});

const POINTS_BESIDE_TUNNEL = [30, 32, 34].flatMap((z) =>
  [-43, -42, -41, -39, -38, -37].map((x) => [x, z] as const),
);
const POINT_IN_WOODS = [24, -30] as const;

test.each(ZOOMS)(
  'at the camera distance $name, nothing hides the player on the way to the waterfall, at a door or among trees',
  ({ distanceFactor }) => {
    const points = [...TRAIL_POINTS, ...DOOR_POINTS, ...POINTS_BESIDE_TUNNEL, POINT_IN_WOODS];
    const hiddenPoints = points.flatMap(([x, z]) =>
      findThingsInTheWay(x, z, distanceFactor).map(
        (what) => `${what} at ${x.toFixed(1)}, ${z.toFixed(1)}`,
      ),
    );
    expect(hiddenPoints).toEqual([]);
  },
);

test('the mountain’s rocks don’t hide a player who walks along them', () => {
  const group = new Group();
  group.position.set(origin.x, 0, origin.z);
  const site = startSite({ group, obs: [], spots: [] }, AREA.vale, 2026);
  addMountainWall(site);
  site.finish();
  group.updateMatrixWorld();
  const hiddenPoints: number[] = [];
  for (let x = -30; x <= 60; x += 2) {
    player.pos.set(origin.x + x, 0, origin.z + 60);
    valeCollide(player.pos);
    placeValleyCamera(VALE.trees, cameraPos, lookAt, 1);
    const toShoulders = player.pos.clone().setY(1.3).sub(cameraPos);
    const distance = toShoulders.length();
    const raycaster = new Raycaster(cameraPos, toShoulders.normalize(), 0, distance);
    if (raycaster.intersectObject(group).length) hiddenPoints.push(x);
  }
  expect(hiddenPoints).toEqual([]);
});

test('the horizon is in the picture while the player is on the square', () => {
  for (const [x, z] of [
    [6, 33],
    [2, 32],
    [11, 29],
  ] as const) {
    findThingsInTheWay(x, z);
    const downAngle = Math.atan2(
      cameraPos.y - lookAt.y,
      Math.hypot(cameraPos.x - lookAt.x, cameraPos.z - lookAt.z),
    );
    expect((180 * downAngle) / Math.PI).toBeLessThan(20);
  }
});

test('during a conversation with the jeweller, the camera looks past his house instead of over its roof', () => {
  const { x, z } = residentPosition(4);
  const speaker = {} as ConversationPartner;
  VV.residents = [{ x: origin.x + x, z: origin.z + z, speaker } as ValleyResident];
  falaOpts(speaker, [{ label: 'Tchau!', onChoose() {} }]);
  findThingsInTheWay(x + 0.6, z + 1.5);
  expect(cameraPos.x).toBeGreaterThan(player.pos.x + 1);
  VV.residents = [];
});
