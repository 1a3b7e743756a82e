import { clamp, lerp } from '../engine/core/maths';
import type { Pos } from '../engine/core/points';
import { nowSeconds } from '../engine/core/timers';
import { banner } from '../engine/effects/banner';
import { noise, tone } from '../engine/sound/audio';
import { AREA, AREAS, originOf, rr } from '../places/inner/areas';
import { enterArea, exitBlock, exitMine, pushOutOfObstacles } from '../places/inner/walk';
import { hasHeardStory, markStoryHeard } from '../places/story/heard-stories';
import {
  type Ellipse,
  pointOnPolyline,
  segmentDirection,
  VALE_LAGOA,
  VALE_MURO_Z,
  VALE_POCO,
  VALE_PONTES,
  VALE_RIO_W,
  VALE_RIOS,
  VALE_RX,
  VALE_RZ,
  VALE_SERRA,
  VALE_T,
  valeDistLinha,
  valeE,
  valeEll,
  valeNoTunel,
  valePonteDir,
} from './shape';
import { createPlantsAndColliders } from './trees';
import { placeValleyCamera } from './view';

/** The valley's palms and trees, and the round colliders of these plants, the houses, the well and others. */
export const VALE = createPlantsAndColliders();

/** Position of the tunnel's entrance on the farm. */
export const VALE_TUNEL = { x: 46, z: -52 };
/** Where the player stands on the farm after leaving the tunnel. */
const TUNNEL_EXIT = { x: VALE_TUNEL.x, z: VALE_TUNEL.z + 3.6 };

/** Radius of the player's collider, in metres. */
const PLAYER_RADIUS = 0.42;
/** The player can walk up to this share of the way from the valley's middle to its outline. */
const WALKABLE_SHARE = 0.965;
/** The same at the mountain's wall, whose rocks reach into the valley. */
const WALKABLE_SHARE_AT_WALL = 0.92;

/** Pushes a point out of an ellipse that is enlarged by `margin` metres. */
export function valePushEll(point: Pos, ellipse: Ellipse, margin: number): void {
  const enlargedEllipse = {
    ...ellipse,
    radiusX: ellipse.radiusX + margin,
    radiusZ: ellipse.radiusZ + margin,
  };
  const relativeDistance = valeEll(point.x, point.z, enlargedEllipse);
  if (relativeDistance >= 1 || relativeDistance === 0) return;
  point.x = ellipse.x + (point.x - ellipse.x) / relativeDistance;
  point.z = ellipse.z + (point.z - ellipse.z) / relativeDistance;
}

function pushOutOfCircle(point: Pos, circle: Pos, minDistance: number) {
  const dx = point.x - circle.x;
  const dz = point.z - circle.z;
  const distance = Math.hypot(dx, dz);
  if (distance >= minDistance || distance === 0) return;
  point.x = circle.x + (dx / distance) * minDistance;
  point.z = circle.z + (dz / distance) * minDistance;
}

/** Keeps a point between the rails on a bridge, and out of the stream elsewhere. */
function keepOutOfStreams(point: Pos) {
  const minDistance = VALE_RIO_W + PLAYER_RADIUS;
  for (const stream of VALE_RIOS) {
    const { distance, segmentIndex, segmentShare } = valeDistLinha(point.x, point.z, stream);
    if (distance >= minDistance || keepOnBridge(point)) continue;
    const [directionX, directionZ] = segmentDirection(stream, segmentIndex);
    const [middleX, middleZ] = pointOnPolyline(stream, segmentIndex, segmentShare);
    const [outwardX, outwardZ] =
      distance > 0.001
        ? [(point.x - middleX) / distance, (point.z - middleZ) / distance]
        : [-directionZ, directionX];
    point.x = middleX + outwardX * minDistance;
    point.z = middleZ + outwardZ * minDistance;
  }
}

/** Keeps a point on a bridge between the rails. Returns false if the point isn't on a bridge. */
function keepOnBridge(point: Pos): boolean {
  for (const bridge of VALE_PONTES) {
    const [directionX, directionZ] = valePonteDir(bridge);
    const dx = point.x - bridge.x;
    const dz = point.z - bridge.z;
    const alongStream = dx * directionX + dz * directionZ;
    const acrossStream = dz * directionX - dx * directionZ;
    if (Math.abs(alongStream) >= 1.6 || Math.abs(acrossStream) >= 3.6) continue;
    const clampedAlong = Math.min(1.15, Math.max(-1.15, alongStream));
    point.x += (clampedAlong - alongStream) * directionX;
    point.z += (clampedAlong - alongStream) * directionZ;
    return true;
  }
  return false;
}

/** Collides a point with everything in the valley, and leads the player back to the farm at the end of the tunnel. */
export function valeCollide(pos: Pos): void {
  const origin = originOf(AREA.vale);
  const localPos = { x: pos.x - origin.x, z: pos.z - origin.z };
  const updatePos = () => {
    pos.x = origin.x + localPos.x;
    pos.z = origin.z + localPos.z;
  };
  if (valeNoTunel(localPos.x, localPos.z)) {
    const halfWidth = VALE_T.halfWidth - PLAYER_RADIUS;
    localPos.x = Math.min(VALE_T.x + halfWidth, Math.max(VALE_T.x - halfWidth, localPos.x));
    if (localPos.z > VALE_T.z1 + 0.3 && nowSeconds() > exitBlock.until) {
      updatePos();
      exitMine();
      return;
    }
    localPos.z = Math.min(localPos.z, VALE_T.z1 + 0.4);
  } else {
    const relativeDistance = valeE(localPos.x, localPos.z);
    const wallNearness = clamp((localPos.z + 8 - VALE_MURO_Z) / 8, 0, 1);
    const walkableShare = lerp(WALKABLE_SHARE, WALKABLE_SHARE_AT_WALL, wallNearness);
    if (relativeDistance > walkableShare) {
      localPos.x *= walkableShare / relativeDistance;
      localPos.z *= walkableShare / relativeDistance;
    }
    for (const ellipse of [VALE_SERRA, VALE_POCO, VALE_LAGOA])
      valePushEll(localPos, ellipse, PLAYER_RADIUS);
    keepOutOfStreams(localPos);
  }
  for (const collider of VALE.colliders)
    pushOutOfCircle(localPos, collider, collider.radius + PLAYER_RADIUS);
  updatePos();
  pushOutOfObstacles(AREA.vale, pos, PLAYER_RADIUS);
  // show the valley's name when the player leaves the tunnel for the first time; the list of heard stories remembers it
  if (localPos.z >= VALE_T.z0 - 1 || hasHeardStory('valeViu')) return;
  markStoryHeard('valeViu');
  banner('Vale do Outro Lado', 'Do outro lado da montanha: riachos, cachoeira e uma vila');
}

AREAS[AREA.vale] = {
  name: 'Vale do Outro Lado',
  tip: 'Riachos, cachoeira e uma vila do outro lado da montanha',
  oreHardness: 1.2,
  depth: 0,
  skyColour: 0x9fdcf5,
  floor: 0x7cc25a,
  open: true,
  fog: [90, 240],
  hemi: [0xfff3dc, 0x6a8a5a, 1.15],
  lightColour: 0xfff1d6,
  lamp: 0.08,
  exitZ: null,
  rooms: [rr(-VALE_RX, VALE_RX, -VALE_RZ, VALE_RZ)],
  arrivalPos: { x: VALE_T.x, z: 34.5, yaw: Math.PI },
  nothingNearbyText: () => 'Chegue perto de alguém, da água, de uma pedra ou de uma árvore.',
  keepInside: valeCollide,
  placeCamera: (cameraPos, lookAt, zoom) => placeValleyCamera(VALE.trees, cameraPos, lookAt, zoom),
  loadBuilder: async () => {
    const { valeMonta } = await import('./scenery/valley');
    return (areaContents, areaIndex) => valeMonta(areaContents, areaIndex, VALE);
  },
};

/** Takes the player through the tunnel into the valley. */
export function valeEntra(): void {
  enterArea(AREA.vale, TUNNEL_EXIT, () => {
    noise(0.35, 0.1, 400, 1, 200);
    tone(200, 0.3, 'sine', 0.04, 140);
  });
}
