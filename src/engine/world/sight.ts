import { type BufferGeometry, type Camera, Frustum, Matrix4, type Plane, Vector4 } from 'three';
import type { Pos } from '../core/points';
import { SUN_OFF, scene } from '../core/stage';
import { drawInst, instancedMeshes } from './instances';

/** What a camera sees, with a margin around the view. It stays valid until the camera has moved through that margin. */
export interface Sight {
  /** the margin, in metres */
  room: number;
  edges: Frustum;
  /** the camera's position and projection when `edges` was computed, and where the sun was */
  place: Matrix4;
  lens: Matrix4;
  sunX: number;
}

export const makeSight = (room: number): Sight => ({
  room,
  edges: new Frustum(),
  place: new Matrix4(),
  lens: new Matrix4(),
  sunX: Infinity,
});

/**
 * How much a camera may change for each metre of margin: `way` is how far it may move, in metres; `turn` limits the
 * rotation in its matrix, where a small change moves distant objects a lot.
 */
const MAX_CAMERA_CHANGE = { way: 0.6, turn: 0.004 };

function hasChanged({ elements: a }: Matrix4, { elements: b }: Matrix4, room: number): boolean {
  for (let i = 0; i < 16; i++) {
    const limit = room * (i > 11 ? MAX_CAMERA_CHANGE.way : MAX_CAMERA_CHANGE.turn);
    if (Math.abs((a[i] as number) - (b[i] as number)) > limit) return true;
  }
  return false;
}

const view = new Matrix4();

/** Updates what a camera sees. Returns true if it has changed, so that objects have to be culled again. */
export function updateSight(sight: Sight, camera: Camera): boolean {
  const { room, edges, place, lens } = sight;
  const { matrixWorld, projectionMatrix, matrixWorldInverse } = camera;
  const holds =
    Math.abs(SUN_OFF.x - sight.sunX) <= 1 &&
    !hasChanged(matrixWorld, place, room) &&
    !hasChanged(projectionMatrix, lens, room);
  if (holds) return false;
  place.copy(matrixWorld);
  lens.copy(projectionMatrix);
  sight.sunX = SUN_OFF.x;
  edges.setFromProjectionMatrix(view.multiplyMatrices(projectionMatrix, matrixWorldInverse));
  return true;
}

/** True if a bounding sphere (radius as w) is in view, or with `shadow` the shadow that it casts on the ground. */
export function canSee({ edges, room }: Sight, { x, y, z, w }: Vector4, shadow: boolean): boolean {
  const { planes } = edges;
  const fall = shadow ? (y + w) / SUN_OFF.y : 0;
  for (let i = 0; i < planes.length; i++) {
    const { normal: n, constant } = planes[i] as Plane;
    const away = -fall * (n.x * SUN_OFF.x + n.y * SUN_OFF.y + n.z * SUN_OFF.z);
    // distance in metres from the edge of the view inwards, of the centre or of its shadow
    const inside = n.x * x + n.y * y + n.z * z + constant + Math.max(0, away);
    if (inside <= -w - room) return false;
  }
  return true;
}

/** True if a bounding sphere is completely in view. */
export function canSeeWhole({ edges, room }: Sight, { x, y, z, w }: Vector4): boolean {
  const { planes } = edges;
  for (let i = 0; i < planes.length; i++) {
    const { normal: n, constant } = planes[i] as Plane;
    if (n.x * x + n.y * y + n.z * z + constant <= w - room) return false;
  }
  return true;
}

const ORIGIN = { x: 0, y: 0, z: 0 };

/** Sets `ball` to the bounding sphere of a geometry with this world matrix: its centre, and its radius as w. */
export function boundingSphereOf(
  { boundingSphere }: BufferGeometry,
  place: Matrix4,
  ball = new Vector4(),
): Vector4 {
  const { x, y, z } = boundingSphere?.center ?? ORIGIN;
  ball.set(x, y, z, 1).applyMatrix4(place);
  ball.w = (boundingSphere?.radius ?? Infinity) * place.getMaxScaleOnAxis();
  return ball;
}

/** For instanced plants and rocks. A wide margin, since sorting them takes long and drawing a few more costs little. */
const plantSight = makeSight(3);
const isPlantInSight = (ball: Vector4) => canSee(plantSight, ball, false);
const isPlantOrShadowInSight = (ball: Vector4) => canSee(plantSight, ball, true);

/** For animals and people. A small margin, since animating one costs more than drawing it. */
const bodySight = makeSight(1);
const bodySphere = new Vector4();

/**
 * True if a body of this height is in the farm's last frame, or nearly. Only then does it need to be animated. True for
 * all before the first frame.
 */
export const isInSight = ({ x, z }: Pos, tall: number): boolean =>
  bodySight.sunX === Infinity ||
  canSee(bodySight, bodySphere.set(x, tall / 2, z, 0.6 * tall), true);

/** Culls the farm's instanced meshes: fills them with the instances that are in view or cast a shadow into it. */
export function cullInstances(camera: Camera): void {
  updateSight(bodySight, camera);
  const hasViewChanged = updateSight(plantSight, camera);
  for (const im of instancedMeshes) {
    if (im.parent !== scene || (!hasViewChanged && im.rows.inSight)) continue;
    drawInst(im, im.castShadow ? isPlantOrShadowInSight : isPlantInSight);
    im.rows.inSight = true;
  }
}
