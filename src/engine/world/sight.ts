import { type BufferGeometry, type Camera, Frustum, Matrix4, type Plane, Vector4 } from 'three';
import type { Pos } from '../core/points';
import { SUN_OFF, scene } from '../core/stage';
import { drawInst, instanced } from './instances';

/** What a camera sees. It is worked out with some room around, and holds until the camera has moved through that. */
export interface Sight {
  /** metres around the picture that count as seen */
  room: number;
  edges: Frustum;
  /** where the camera was then, with which lens, and where the sun stood */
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
 * For each metre of room the camera may move so many metres, and turn so much: the farthest that is
 * seen moves ninety times as far. It walks more often than it turns.
 */
const MOST = { way: 0.6, turn: 0.004 };

function differ({ elements: a }: Matrix4, { elements: b }: Matrix4, room: number): boolean {
  for (let i = 0; i < 16; i++) {
    const most = room * (i > 11 ? MOST.way : MOST.turn);
    if (Math.abs((a[i] as number) - (b[i] as number)) > most) return true;
  }
  return false;
}

const view = new Matrix4();

/** Lets sight follow its camera; true when what is seen has to be worked out anew. */
export function follow(sight: Sight, camera: Camera): boolean {
  const { room, edges, place, lens } = sight;
  const { matrixWorld, projectionMatrix, matrixWorldInverse } = camera;
  const holds =
    Math.abs(SUN_OFF.x - sight.sunX) <= 1 &&
    !differ(matrixWorld, place, room) &&
    !differ(projectionMatrix, lens, room);
  if (holds) return false;
  place.copy(matrixWorld);
  lens.copy(projectionMatrix);
  sight.sunX = SUN_OFF.x;
  edges.setFromProjectionMatrix(view.multiplyMatrices(projectionMatrix, matrixWorldInverse));
  return true;
}

/** What a ball holds is in sight, or throws its shadow on the ground there; w is the ball's radius. */
export function sees({ edges, room }: Sight, { x, y, z, w }: Vector4, shadow: boolean): boolean {
  const { planes } = edges;
  const fall = shadow ? (y + w) / SUN_OFF.y : 0;
  for (let i = 0; i < planes.length; i++) {
    const { normal: n, constant } = planes[i] as Plane;
    const away = -fall * (n.x * SUN_OFF.x + n.y * SUN_OFF.y + n.z * SUN_OFF.z);
    // metres inwards from the picture's edge, of the middle or of its shadow
    const inside = n.x * x + n.y * y + n.z * z + constant + Math.max(0, away);
    if (inside <= -w - room) return false;
  }
  return true;
}

/** All that a ball holds is in sight. */
export function seesWhole({ edges, room }: Sight, { x, y, z, w }: Vector4): boolean {
  const { planes } = edges;
  for (let i = 0; i < planes.length; i++) {
    const { normal: n, constant } = planes[i] as Plane;
    if (n.x * x + n.y * y + n.z * z + constant <= w - room) return false;
  }
  return true;
}

const NOWHERE = { x: 0, y: 0, z: 0 };

/** Sets the ball around a shape that stands somewhere, w being its radius. */
export function ballOf(
  { boundingSphere }: BufferGeometry,
  place: Matrix4,
  ball = new Vector4(),
): Vector4 {
  const { x, y, z } = boundingSphere?.center ?? NOWHERE;
  ball.set(x, y, z, 1).applyMatrix4(place);
  ball.w = (boundingSphere?.radius ?? Infinity) * place.getMaxScaleOnAxis();
  return ball;
}

/** Woods and meadows take long to sort, and cost little more than what is seen of them. */
const land = makeSight(3);
const soon = (ball: Vector4) => sees(land, ball, false);
const soonWithShadow = (ball: Vector4) => sees(land, ball, true);

/** Animals and people have less room: moving one costs more than drawing him. */
const bodies = makeSight(1);
const body = new Vector4();

/**
 * Who stands there, about as long as he is tall, was in the farm's last picture, or nearly: of all others
 * nobody sees a leg move. Before the first picture all count as seen.
 */
export const isInSight = ({ x, z }: Pos, tall: number): boolean =>
  bodies.sunX === Infinity || sees(bodies, body.set(x, tall / 2, z, 0.6 * tall), true);

/** Of all the woods and meadows, draws only what is in the picture or casts a shadow into it. */
export function drawInSight(camera: Camera): void {
  follow(bodies, camera);
  const old = follow(land, camera);
  for (const im of instanced) {
    if (im.parent !== scene || (!old && im.rows.inSight)) continue;
    drawInst(im, im.castShadow ? soonWithShadow : soon);
    im.rows.inSight = true;
  }
}
