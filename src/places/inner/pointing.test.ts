import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { setFields } from '../../engine/core/set';
import { camera, toScreen } from '../../engine/core/stage';
import { buildWorld } from '../../engine/world/build';
import { movePlayerTo } from '../../farm/doors';
import { player } from '../../farm/player';
import { findTarget, groundPoint } from '../../shell/controls/targets';
import '../../shell/household/indoors';
import '../cove/cove';
import '../island/trips';
import '../port/area';
import '../port/trips';
import { AREA, areaToWorld } from './areas';
import { placeOfArea } from './walk';
import { preloadArea } from './world';

const { porto, cais, ilha } = AREA;
/**
 * Places with the player's position (x, z), the position of a visible thing (x, height, z), and the target's id. All
 * positions are in metres, in the place's coordinates.
 */
const VISIBLE_THINGS = [
  [porto, [15.5, 8], [15.5, 2.6, 3.4], 'porto_feira:0'],
  [porto, [0, 19], [5.3, 2.5, 19.5], 'barco_volta'],
  [cais, [0, -20], [3.2, 2.5, -21.5], 'ilha_barco'],
  [ilha, [3, 6], [6.4, 1.5, 8.9], 'ilha_volta'],
  [ilha, [3, 6], [3.6, 1.7, 3.3], 'ilha_tonico'],
  [ilha, [-2, -5], [-2.4, 0.6, -8.7], 'ilha_bau'],
] as const;

test('the pointer finds stalls, boats and people even if the camera is low', async () => {
  buildWorld();
  const cameraPosition = new Vector3();
  const cameraTarget = new Vector3();
  const targets: unknown[] = [];
  for (const [area, [x, z], [thingX, thingY, thingZ]] of VISIBLE_THINGS) {
    const place = placeOfArea(area);
    await preloadArea(area);
    movePlayerTo(place);
    setFields(player.pos, areaToWorld(area, x, z));
    place?.placeCamera?.(cameraPosition, cameraTarget, 1);
    camera.position.copy(cameraPosition);
    camera.lookAt(cameraTarget);
    camera.updateMatrixWorld();
    const thing = areaToWorld(area, thingX, thingZ);
    const pixel = toScreen(thing.x, thingY, thing.z);
    const point = groundPoint(pixel.x, pixel.y);
    targets.push(point && findTarget(point, pixel.x, pixel.y));
  }
  expect(targets).toMatchObject(VISIBLE_THINGS.map(([, , , id]) => ({ id })));
});
