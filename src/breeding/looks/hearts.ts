import {
  Group,
  MeshBasicMaterial,
  type Object3D,
  PlaneGeometry,
  Sprite,
  SpriteMaterial,
} from 'three';
import { add } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { setFields } from '../../engine/core/set';
import { sharedGeometry } from '../../engine/core/shapes';
import { paintTexture } from '../../engine/core/textures';
import { blRig } from '../../engine/models/merge';

/** Adds half a heart's outline to the path, from notch to tip. `side` is 1 for the right half, -1 for the left. */
function traceHalfHeart(context: CanvasRenderingContext2D, side: -1 | 1) {
  context.moveTo(0, -24);
  context.bezierCurveTo(8 * side, -44, 48 * side, -44, 46 * side, -10);
  context.bezierCurveTo(44 * side, 12, 18 * side, 28, 0, 42);
}

const heartMaterial = once(() => {
  const texture = paintTexture(128, 128, (context) => {
    setFields(context, { lineWidth: 12, lineJoin: 'round', strokeStyle: '#8e1f4a' });
    context.translate(64, 62);
    context.beginPath();
    for (const side of [-1, 1] as const) traceHalfHeart(context, side);
    context.stroke();
    context.fillStyle = '#ff5f8a';
    context.fill();
    context.fillStyle = 'rgb(255 255 255 / 0.7)';
    context.beginPath();
    context.ellipse(-24, -18, 10, 6, -0.6, 0, 7);
    context.fill();
  });
  return new MeshBasicMaterial({ map: texture, transparent: true, depthWrite: false, fog: false });
});

/** Creates the heart over a pregnant animal, 1 m wide and high. The caller turns it towards the camera. */
export const criaCoracao = (): Object3D =>
  blRig('coracao', () => {
    const heart = new Group();
    add(
      heart,
      sharedGeometry('sign', () => new PlaneGeometry()),
      heartMaterial(),
      0,
      0,
      0,
      false,
    );
    return heart;
  });

/** Draws half of a broken heart. */
function drawBrokenHeartHalf(context: CanvasRenderingContext2D, side: -1 | 1) {
  context.save();
  context.translate(64 + 4.5 * side, 66);
  context.rotate(0.14 * side);
  context.beginPath();
  traceHalfHeart(context, side);
  // both halves follow the same crack
  for (const [x, y] of [
    [7, 26],
    [-7, 12],
    [7, -2],
    [-6, -14],
  ] as const) {
    context.lineTo(x, y);
  }
  context.closePath();
  context.fill();
  context.stroke();
  context.fillStyle = 'rgb(255 255 255 / 0.45)';
  context.beginPath();
  context.ellipse(26 * side, -20, 8, 5, -0.6 * side, 0, 7);
  context.fill();
  context.restore();
}

const brokenHeartMaterial = once(() => {
  const texture = paintTexture(128, 128, (context) => {
    setFields(context, { lineWidth: 6, lineJoin: 'round', strokeStyle: '#7a1f34' });
    for (const side of [-1, 1] as const) {
      context.fillStyle = '#e04a6a';
      drawBrokenHeartHalf(context, side);
    }
  });
  return new SpriteMaterial({ map: texture, transparent: true, depthWrite: false });
});

/** Creates the broken heart over an animal that lost her young. It always faces the camera. */
export function criaCoracaoQuebrado(): Object3D {
  const heart = new Sprite(brokenHeartMaterial());
  heart.scale.setScalar(0.62);
  return heart;
}
