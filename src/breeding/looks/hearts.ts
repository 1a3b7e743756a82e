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
import { set } from '../../engine/core/set';
import { shared } from '../../engine/core/shapes';
import { painted } from '../../engine/core/textures';
import { blRig } from '../../engine/models/merge';

/** Draws half the outline of a heart, from its notch to its tip. `side` is 1 for the right half, -1 for the left. */
function outline(g: CanvasRenderingContext2D, side: -1 | 1) {
  g.moveTo(0, -24);
  g.bezierCurveTo(8 * side, -44, 48 * side, -44, 46 * side, -10);
  g.bezierCurveTo(44 * side, 12, 18 * side, 28, 0, 42);
}

const whole = once(() => {
  const map = painted(128, 128, (g) => {
    set(g, { lineWidth: 12, lineJoin: 'round', strokeStyle: '#8e1f4a' });
    g.translate(64, 62);
    g.beginPath();
    for (const side of [-1, 1] as const) outline(g, side);
    g.stroke();
    g.fillStyle = '#ff5f8a';
    g.fill();
    g.fillStyle = 'rgb(255 255 255 / 0.7)';
    g.beginPath();
    g.ellipse(-24, -18, 10, 6, -0.6, 0, 7);
    g.fill();
  });
  return new MeshBasicMaterial({ map, transparent: true, depthWrite: false, fog: false });
});

/** Creates the heart over a pregnant animal, 1 m wide and high. The caller turns it towards the camera. */
export const criaCoracao = (): Object3D =>
  blRig('coracao', () => {
    const heart = new Group();
    add(
      heart,
      shared('sign', () => new PlaneGeometry()),
      whole(),
      0,
      0,
      0,
      false,
    );
    return heart;
  });

/** Draws half of a broken heart. */
function half(g: CanvasRenderingContext2D, side: -1 | 1) {
  g.save();
  g.translate(64 + 4.5 * side, 66);
  g.rotate(0.14 * side);
  g.beginPath();
  outline(g, side);
  // both halves follow the same crack
  for (const [x, y] of [
    [7, 26],
    [-7, 12],
    [7, -2],
    [-6, -14],
  ] as const) {
    g.lineTo(x, y);
  }
  g.closePath();
  g.fill();
  g.stroke();
  g.fillStyle = 'rgb(255 255 255 / 0.45)';
  g.beginPath();
  g.ellipse(26 * side, -20, 8, 5, -0.6 * side, 0, 7);
  g.fill();
  g.restore();
}

const broken = once(() => {
  const map = painted(128, 128, (g) => {
    set(g, { lineWidth: 6, lineJoin: 'round', strokeStyle: '#7a1f34' });
    for (const side of [-1, 1] as const) {
      g.fillStyle = '#e04a6a';
      half(g, side);
    }
  });
  return new SpriteMaterial({ map, transparent: true, depthWrite: false });
});

/** Creates the broken heart over an animal that lost her young. It always faces the camera. */
export function criaCoracaoQuebrado(): Object3D {
  const heart = new Sprite(broken());
  heart.scale.setScalar(0.62);
  return heart;
}
