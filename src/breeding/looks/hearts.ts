import { Group, MeshBasicMaterial, type Object3D, Sprite, SpriteMaterial } from 'three';
import { add } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { ball, gCone } from '../../engine/core/shapes';
import { painted } from '../../engine/core/textures';
import { blRig } from '../../engine/models/merge';

const pink = once(() => new MeshBasicMaterial({ color: 0xff5f8a }));

/** The heart over an animal that carries young. */
export const criaCoracao = (): Object3D =>
  blRig('coracao', () => {
    const heart = new Group();
    for (const side of [-1, 1]) {
      add(heart, ball(0.11, 14, 12), pink(), 0.085 * side, 0.06, 0, false);
    }
    add(heart, gCone(0.178, 0.25, 16), pink(), 0, -0.095, 0, false).rotation.x = Math.PI;
    return heart;
  });

/** Half a heart with its edge broken in a zigzag, the middle of the whole at (0, 0). */
function half(g: CanvasRenderingContext2D, side: -1 | 1) {
  g.save();
  g.translate(64 + 4.5 * side, 66);
  g.rotate(0.14 * side);
  g.beginPath();
  g.moveTo(0, -24);
  g.bezierCurveTo(8 * side, -44, 48 * side, -44, 46 * side, -10);
  g.bezierCurveTo(44 * side, 12, 18 * side, 28, 0, 42);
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
    Object.assign(g, { lineWidth: 6, lineJoin: 'round', strokeStyle: '#7a1f34' });
    for (const side of [-1, 1] as const) {
      g.fillStyle = '#e04a6a';
      half(g, side);
    }
  });
  return new SpriteMaterial({ map, transparent: true, depthWrite: false });
});

/** The heart over one that lost hers; it always faces the camera. */
export function criaCoracaoQuebrado(): Object3D {
  const heart = new Sprite(broken());
  heart.scale.setScalar(0.62);
  return heart;
}
