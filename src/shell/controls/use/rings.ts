import { GreaterDepth, type Group, type Mesh, MeshBasicMaterial } from 'three';
import { game } from '../../../engine/core/game';
import { hook } from '../../../engine/core/hook';
import { clamp } from '../../../engine/core/maths';
import { add, addGroup } from '../../../engine/core/meshes';
import { isNear } from '../../../engine/core/points';
import { discGeo, ringGeo } from '../../../engine/core/shapes';
import { curScene, scene } from '../../../engine/core/stage';
import { type Spot, spots, type UsePoint } from '../../../engine/world/spots';
import { distanceToPlayerInScene, inside, player } from '../../../farm/player';
import { parseSpotId } from '../../../farm/use';
import { markColour, markHeight } from '../aim';
import { usoArado, usoFrame } from './points';

/** Distance in metres from a usable place's edge at which the ring on the ground around it becomes visible. */
const VISIBLE_DISTANCE = 3.4;
/** Distance in metres over which the ring fades in. */
const FADE_DISTANCE = 1.8;
/** Minimum opacity of rings that are visible from anywhere in the house, such as the stove's. */
const FAR_OPACITY = 0.6;
/** Maximum number of rings shown at once. */
const MAX_RINGS = 4;

const GREEN = 0x9dfa6e;
const PALE_YELLOW = 0xfff0b8;

/**
 * True if a ring on the ground marks this place when the player is near. Use points, which have the field `uso`, have a
 * ring. For other spots, it depends on their kind.
 */
export const anelOk = hook(
  (place: Spot | UsePoint): boolean =>
    'uso' in place || !!parseSpotId(place.id).kind?.hasGroundRing,
);

interface Ring {
  group: Group;
  outline: Mesh;
  disc: Mesh;
  /** the part of the ring that is hidden behind other things, such as the player's hat: drawn fainter */
  hiddenPart: Mesh;
  /** the place that the ring surrounds */
  place: Spot | UsePoint | null;
  /** the player's distance from that place, in metres */
  distance: number;
}

const ringMaterial = () => new MeshBasicMaterial({ transparent: true, depthWrite: false });

const rings: Ring[] = Array.from({ length: MAX_RINGS }, () => {
  const group = addGroup(scene);
  group.visible = false;
  const outline = add(group, ringGeo(), ringMaterial(), 0, 0, 0, false);
  const disc = add(group, discGeo(), ringMaterial(), 0, -0.01, 0, false);
  const hiddenPart = add(group, ringGeo(), ringMaterial(), 0, 0, 0, false);
  (hiddenPart.material as MeshBasicMaterial).depthFunc = GreaterDepth;
  return { group, outline, disc, hiddenPart, place: null, distance: 0 };
});

/** Marks a place with a ring on the ground if it is among the `MAX_RINGS` nearest. `rings` is sorted by distance. */
function addRingIfAmongNearest(place: Spot | UsePoint, distance: number) {
  for (let index = 0; index < MAX_RINGS; index++) {
    const ring = rings[index] as Ring;
    if (ring.place && ring.distance <= distance) continue;
    for (let laterIndex = MAX_RINGS - 1; laterIndex > index; laterIndex--) {
      const farther = rings[laterIndex] as Ring;
      const nearer = rings[laterIndex - 1] as Ring;
      farther.place = nearer.place;
      farther.distance = nearer.distance;
    }
    ring.place = place;
    ring.distance = distance;
    return;
  }
}

/** Updates the rings around usable places near the player: green if the player stands there. */
export function anelFrame(dt: number): void {
  usoFrame(dt); // first, so that no ring shows a use point's old position
  for (const ring of rings) ring.place = null;
  const { place: currentPlace } = inside;
  const { x, z } = player.pos;
  if (game.state === 'playing') {
    for (const spot of currentPlace?.getSpots() ?? spots) {
      const place = spot.usePoint ?? spot;
      const isVisible =
        isNear(place, x, z, place.radius + VISIBLE_DISTANCE) ||
        (currentPlace && parseSpotId(place.id).kind?.isRingVisibleFromAfar);
      if (!isVisible || spot.semPerto || !anelOk(place)) continue;
      addRingIfAmongNearest(place, distanceToPlayerInScene(place));
    }
  }
  for (const ring of rings) drawRing(ring);
}

function drawRing({ group, outline, disc, hiddenPart, place, distance }: Ring) {
  group.visible = place !== null;
  if (!place) return;
  const currentScene = curScene();
  if (group.parent !== currentScene) currentScene.add(group);
  const isPlayerInside = distance < place.radius + 0.3;
  const { kind } = parseSpotId(place.id);
  const radius =
    'uso' in place ? place.radius : (kind?.ringRadius ?? clamp(0.6 * place.radius, 0.8, 1.5));
  const pulse = Math.sin(game.time * (isPlayerInside ? 6 : 3.2));
  const y = kind?.ringHeight ?? markHeight(usoArado(place));
  group.position.set(place.x, y, place.z);
  group.scale.setScalar(radius * (1 + 0.04 * pulse));
  const fade = clamp(
    (place.radius + VISIBLE_DISTANCE - distance) / FADE_DISTANCE,
    kind?.isRingVisibleFromAfar ? FAR_OPACITY : 0,
    1,
  );
  const setLook = (part: Mesh, opacity: number) => {
    const material = part.material as MeshBasicMaterial;
    material.color.setHex(isPlayerInside ? GREEN : markColour(PALE_YELLOW));
    material.opacity = fade * opacity;
  };
  setLook(outline, (isPlayerInside ? 0.95 : 0.5) + 0.05 * pulse);
  setLook(disc, isPlayerInside ? 0.4 + 0.08 * pulse : 0.07);
  setLook(hiddenPart, isPlayerInside ? 0.55 : 0.28);
}
