import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { set } from '../../engine/core/set';
import { camera, toScreen } from '../../engine/core/stage';
import { buildWorld } from '../../engine/world/build';
import { moveTo } from '../../farm/doors';
import { player } from '../../farm/player';
import { findTarget, groundPoint } from '../../shell/controls/targets';
import '../../shell/household/indoors';
import '../cove/cove';
import '../island/trips';
import '../port/area';
import '../port/trips';
import { AREA, toInnerWorld } from './areas';
import { placeOf } from './walk';
import { preloadArea } from './world';

const { porto, cais, ilha } = AREA;
/** Where the farmer stands, and where something is seen: x, height and z in metres of the place. */
const SEEN = [
  [porto, [15.5, 8], [15.5, 2.6, 3.4], 'porto_feira:0'],
  [porto, [0, 19], [5.3, 2.5, 19.5], 'barco_volta'],
  [cais, [0, -20], [3.2, 2.5, -21.5], 'ilha_barco'],
  [ilha, [3, 6], [6.4, 1.5, 8.9], 'ilha_volta'],
  [ilha, [3, 6], [3.6, 1.7, 3.3], 'ilha_tonico'],
  [ilha, [-2, -5], [-2.4, 0.6, -8.7], 'ilha_bau'],
] as const;

test('a pointer on a stall, a boat or a head means it, however low the camera stands', async () => {
  buildWorld();
  const at = new Vector3();
  const look = new Vector3();
  const found: unknown[] = [];
  for (const [area, [x, z], [sx, high, sz]] of SEEN) {
    const place = placeOf(area);
    await preloadArea(area);
    moveTo(place);
    set(player.pos, toInnerWorld(area, x, z));
    place?.camera?.(at, look, 1);
    camera.position.copy(at);
    camera.lookAt(look);
    camera.updateMatrixWorld();
    const thing = toInnerWorld(area, sx, sz);
    const px = toScreen(thing.x, high, thing.z);
    const pt = groundPoint(px.x, px.y);
    found.push(pt && findTarget(pt, px.x, px.y));
  }
  expect(found).toMatchObject(SEEN.map(([, , , id]) => ({ id })));
});
