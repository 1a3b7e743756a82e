import { GreaterDepth, type Group, type Mesh, MeshBasicMaterial } from 'three';
import { game } from '../../../engine/core/game';
import { hook } from '../../../engine/core/hook';
import { clamp } from '../../../engine/core/maths';
import { add, addGroup } from '../../../engine/core/meshes';
import { isNear } from '../../../engine/core/points';
import { discGeo, ringGeo } from '../../../engine/core/shapes';
import { curScene, scene } from '../../../engine/core/stage';
import { type Spot, spots, type UsePoint } from '../../../engine/world/spots';
import { distanceInScene, inside, player } from '../../../farm/player';
import { spotKind } from '../../../farm/use';
import { markColour } from '../aim';
import { usoArado, usoFrame } from './points';

/** Distance in metres from a place's edge at which its ring becomes visible. */
const VISIBLE_DISTANCE = 3.4;
/** Distance in metres over which the ring fades in. */
const FADE_DISTANCE = 1.8;
/** Minimum opacity of rings that are visible from anywhere in their place, such as the house. */
const FAR_OPACITY = 0.6;
/** Maximum number of rings shown at once. */
const MAX_RINGS = 4;

const GREEN = 0x9dfa6e;
const STRAW = 0xfff0b8;

/** True if a place near the player has a ring: use points always do, doors and stalls depend on their kind. */
export const anelOk = hook(
  (place: Spot | UsePoint): boolean => 'uso' in place || !!spotKind(place.id).kind?.ring,
);

interface Ring {
  whole: Group;
  ring: Mesh;
  disc: Mesh;
  /** the part of the ring that is hidden behind other things, such as the player's hat: drawn fainter */
  veiled: Mesh;
  /** the place that it lies around, and the player's distance from it */
  place: Spot | UsePoint | null;
  d: number;
}

const ringMaterial = () => new MeshBasicMaterial({ transparent: true, depthWrite: false });

const rings: Ring[] = Array.from({ length: MAX_RINGS }, () => {
  const whole = addGroup(scene);
  whole.visible = false;
  const ring = add(whole, ringGeo(), ringMaterial(), 0, 0, 0, false);
  const disc = add(whole, discGeo(), ringMaterial(), 0, -0.01, 0, false);
  const veiled = add(whole, ringGeo(), ringMaterial(), 0, 0, 0, false);
  (veiled.material as MeshBasicMaterial).depthFunc = GreaterDepth;
  return { whole, ring, disc, veiled, place: null, d: 0 };
});

/** Gives a place a ring if it is among the nearest ones. The rings are sorted by distance. */
function offerRing(place: Spot | UsePoint, d: number) {
  for (let n = 0; n < MAX_RINGS; n++) {
    const ring = rings[n] as Ring;
    if (ring.place && ring.d <= d) continue;
    for (let m = MAX_RINGS - 1; m > n; m--) {
      const to = rings[m] as Ring;
      const from = rings[m - 1] as Ring;
      to.place = from.place;
      to.d = from.d;
    }
    ring.place = place;
    ring.d = d;
    return;
  }
}

/** Updates the rings around usable places near the player: green if the player stands there. */
export function anelFrame(dt: number): void {
  usoFrame(dt); // first, so that no ring shows a use point's old position
  for (const ring of rings) ring.place = null;
  const { place: room } = inside;
  const { x, z } = player.pos;
  if (game.state === 'playing') {
    for (const spot of room?.spots() ?? spots) {
      const place = spot.u ?? spot;
      const seen =
        isNear(place, x, z, place.r + VISIBLE_DISTANCE) ||
        (room && spotKind(place.id).kind?.ringFar);
      if (!seen || spot.semPerto || !anelOk(place)) continue;
      offerRing(place, distanceInScene(place));
    }
  }
  for (const ring of rings) drawRing(ring);
}

function drawRing({ whole, ring, disc, veiled, place, d }: Ring) {
  whole.visible = place !== null;
  if (!place) return;
  const home = curScene();
  if (whole.parent !== home) home.add(whole);
  const on = d < place.r + 0.3;
  const { kind } = spotKind(place.id);
  const r = 'uso' in place ? place.r : (kind?.ringR ?? clamp(0.6 * place.r, 0.8, 1.5));
  const pulse = Math.sin(game.time * (on ? 6 : 3.2));
  const y = kind?.ringY ?? (usoArado(place) ? 0.22 : 0.1);
  whole.position.set(place.x, y, place.z);
  whole.scale.setScalar(r * (1 + 0.04 * pulse));
  const shown = clamp(
    (place.r + VISIBLE_DISTANCE - d) / FADE_DISTANCE,
    kind?.ringFar ? FAR_OPACITY : 0,
    1,
  );
  const light = (part: Mesh, opacity: number) => {
    const colour = part.material as MeshBasicMaterial;
    colour.color.setHex(on ? GREEN : markColour(STRAW));
    colour.opacity = shown * opacity;
  };
  light(ring, (on ? 0.95 : 0.5) + 0.05 * pulse);
  light(disc, on ? 0.4 + 0.08 * pulse : 0.07);
  light(veiled, on ? 0.55 : 0.28);
}
