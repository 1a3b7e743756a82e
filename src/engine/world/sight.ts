import { type BufferGeometry, type Camera, Frustum, Matrix4, type Plane, Vector4 } from 'three';
import { SUN_OFF, scene } from '../core/stage';
import { drawInst, instanced } from './instances';

/** What the camera saw when it was last worked out, and what it sees in this picture. */
const sight = new Frustum();
const now = new Frustum();
const view = new Matrix4();
const place = new Matrix4();
const lens = new Matrix4();
let sunX = 0;

/** How far sight reaches beyond the picture, in metres: so far the camera may move before it is old. */
const SLACK = 3;

/** Works out what a camera sees from where it is; the first thing before each picture. */
export function lookNow(camera: Camera): void {
  view.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse);
  now.setFromProjectionMatrix(view);
}

/** Of all the woods and meadows, draws only what is in the picture or casts a shadow into it. */
export function drawInSight(camera: Camera): void {
  const old = moved(camera);
  if (old) look(camera);
  for (const im of instanced) {
    if (im.parent !== scene || (!old && im.rows.inSight)) continue;
    drawInst(im, im.castShadow ? soonWithShadow : soon);
    im.rows.inSight = true;
  }
}

const differ = (a: Matrix4, b: Matrix4) =>
  // a metre, or a hundredth of a turn or of the lens
  a.elements.some((v, i) => Math.abs(v - (b.elements[i] ?? 0)) > (i > 11 ? 1 : 0.02));

const moved = (camera: Camera) =>
  differ(camera.matrixWorld, place) ||
  differ(camera.projectionMatrix, lens) ||
  Math.abs(SUN_OFF.x - sunX) > 1;

function look(camera: Camera) {
  place.copy(camera.matrixWorld);
  lens.copy(camera.projectionMatrix);
  sunX = SUN_OFF.x;
  lookNow(camera);
  sight.copy(now);
}

/** Metres from a plane of the picture's edge to the middle of a ball, inwards. */
const inside = ({ normal, constant }: Plane, { x, y, z }: Vector4) =>
  normal.x * x + normal.y * y + normal.z * z + constant;

const NOWHERE = { x: 0, y: 0, z: 0 };
const around = new Vector4();

/** The ball around a shape that stands somewhere, w being its radius. One record, written anew by the next call. */
export function ballOf({ boundingSphere }: BufferGeometry, place: Matrix4): Vector4 {
  const { x, y, z } = boundingSphere?.center ?? NOWHERE;
  around.set(x, y, z, 1).applyMatrix4(place);
  around.w = (boundingSphere?.radius ?? Infinity) * place.getMaxScaleOnAxis();
  return around;
}

/** What a ball holds is in this picture, or throws its shadow into it. */
export const inSight = (ball: Vector4, shadow: boolean) =>
  shadow ? seenWithShadow(ball, now, 0) : seen(ball, now, 0);

const soon = (ball: Vector4) => seen(ball, sight, SLACK);
const soonWithShadow = (ball: Vector4) => seenWithShadow(ball, sight, SLACK);

function seen(ball: Vector4, { planes }: Frustum, slack: number): boolean {
  for (let i = 0; i < planes.length; i++) {
    if (inside(planes[i] as Plane, ball) <= -ball.w - slack) return false;
  }
  return true;
}

/** The same for a thing with its shadow on the ground, and all between them. */
function seenWithShadow(ball: Vector4, { planes }: Frustum, slack: number): boolean {
  const fall = (ball.y + ball.w) / SUN_OFF.y;
  for (let i = 0; i < planes.length; i++) {
    const plane = planes[i] as Plane;
    const { x, y, z } = plane.normal;
    const shadow = -fall * (x * SUN_OFF.x + y * SUN_OFF.y + z * SUN_OFF.z);
    if (inside(plane, ball) + Math.max(0, shadow) <= -ball.w - slack) return false;
  }
  return true;
}
