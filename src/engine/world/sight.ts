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

/** Of all the woods and meadows, draws only what is in the picture or casts a shadow into it. */
export function drawInSight(camera: Camera): void {
  view.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse);
  now.setFromProjectionMatrix(view);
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
  sight.copy(now);
}

/** Metres from a plane of the picture's edge to the middle of a ball, inwards. */
const inside = ({ normal, constant }: Plane, { x, y, z }: Vector4) =>
  normal.x * x + normal.y * y + normal.z * z + constant;

const around = new Vector4();

/** A shape that stands somewhere is in the picture, or throws its shadow into it. */
export function inSight(shape: BufferGeometry, place: Matrix4, shadow: boolean): boolean {
  const ball = shape.boundingSphere;
  if (!ball) return true;
  const { x, y, z } = ball.center;
  around.set(x, y, z, 1).applyMatrix4(place);
  around.w = ball.radius * place.getMaxScaleOnAxis();
  return shadow ? seenWithShadow(around, now, 0) : seen(around, now, 0);
}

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
