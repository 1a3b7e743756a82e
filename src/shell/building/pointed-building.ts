import { type Object3D, Vector3 } from 'three';
import type { Pos } from '../../engine/core/points';
import { rayThroughPixel } from '../../engine/core/stage';
import { spots } from '../../engine/world/spots';
import { foeNear } from '../../farm/actions';
import { type Building, buildings } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { player } from '../../farm/player';
import { spotTarget, TARGET_FINDERS } from '../controls/targets';

/** A building or other thing on the farm, with its model. */
export interface ThingWithModel extends Pos {
  model?: Object3D;
}

/** Maximum distance in metres of walls and roof from their building's centre. */
const MAX_WALL_DISTANCE = 5;
/** Height in metres above which a part of a model counts as wall or roof. A yard or a lamp's light lies below it. */
const MIN_WALL_HEIGHT = 0.15;

const thingCentre = new Vector3();

/** Returns the thing whose wall or roof is visible at a window pixel. */
export function findThingByModel<T extends ThingWithModel>(
  things: readonly T[],
  x: number,
  y: number,
): T | null {
  const raycaster = rayThroughPixel(x, y);
  let nearestDistance = Infinity;
  let visibleThing: T | null = null;
  for (const thing of things) {
    const { model: group } = thing;
    if (
      !group ||
      raycaster.ray.distanceToPoint(thingCentre.set(thing.x, 1, thing.z)) > MAX_WALL_DISTANCE
    )
      continue;
    const [hit] = raycaster.intersectObject(group);
    if (!hit || hit.distance > nearestDistance) continue;
    nearestDistance = hit.distance;
    visibleThing = hit.point.y > MIN_WALL_HEIGHT ? thing : null;
  }
  return visibleThing;
}

/** True unless the building is a pen. Pens are used only at their trough. */
const isNotPen = ({ type }: Building) => !BUILDS[type]?.animalKind;

// lets the player use a building by pointing at its walls or roof, not only at its door
TARGET_FINDERS.building = (_point, pointer) => {
  if (player.tool === 'espada' && foeNear()) return null; // the player aims at the foe in front of the building
  const building = pointer && findThingByModel(buildings.filter(isNotPen), pointer.x, pointer.y);
  const spot = building && spots.find(({ id }) => id.endsWith(`:${building.id}`));
  return spot ? spotTarget(spot) : null;
};
