import {
  CanvasTexture,
  CylinderGeometry,
  DoubleSide,
  FrontSide,
  Group,
  LatheGeometry,
  RepeatWrapping,
  SphereGeometry,
  TorusGeometry,
  Vector2,
  Vector3,
} from 'three';
import { add } from '../core/meshes';
import { gBall, shared } from '../core/shapes';
import { type Look, HEAD_R as R } from './look';
import { darker, lighter, mats, smooth } from './palette';

/** The hat group of every head ever built, bare heads included, so that another cap can replace it. */
export const CHAPEUS: Group[] = [];

/** Radius of the wide brims. */
const WIDE = 0.66;

/** A wide brim; `rise` lifts a point by where it lies. */
const brim = (key: string, rise: (x: number, z: number) => number) =>
  shared(`brim ${key}`, () => {
    const top = [0.26, 0.38, 0.46, 0.53, 0.59, WIDE - 0.012].map((r) => new Vector2(r, 0.0175));
    const below = top.map(({ x, y }) => new Vector2(x, -y));
    const outline = [...below, new Vector2(WIDE, 0), ...top.reverse()];
    const sides = 44;
    const shape = new LatheGeometry(outline, sides);
    const points = shape.getAttribute('position');
    for (let i = 0; i < points.count; i++) {
      points.setY(i, points.getY(i) + rise(points.getX(i), points.getZ(i)));
    }
    shape.computeVertexNormals();
    // the turn begins and ends at the front: one light on both sides of the seam
    const normals = shape.getAttribute('normal');
    const last = sides * outline.length;
    const n = new Vector3();
    const m = new Vector3();
    for (let i = 0; i < outline.length; i++) {
      n.fromBufferAttribute(normals, i)
        .add(m.fromBufferAttribute(normals, last + i))
        .normalize();
      normals.setXYZ(i, n.x, n.y, n.z);
      normals.setXYZ(last + i, n.x, n.y, n.z);
    }
    return shape;
  });

let weave: CanvasTexture | undefined;
/** Braided straw: rows of slanting blades, light and dark, that the hat's colour tints. */
function strawWeave(): CanvasTexture {
  if (weave) return weave;
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = 64;
  const c = canvas.getContext('2d');
  if (c) {
    c.fillStyle = '#fff';
    c.fillRect(0, 0, 64, 64);
    c.lineWidth = 9;
    for (const [row, lean] of [
      [0, 12],
      [32, -12],
    ] as const) {
      for (let x = -32; x <= 96; x += 16) {
        c.strokeStyle = x % 32 ? '#fbf4e2' : '#e9dabb';
        c.beginPath();
        c.moveTo(x - lean, row + 2);
        c.lineTo(x + lean, row + 30);
        c.stroke();
      }
      c.fillStyle = '#d2bd93';
      c.fillRect(0, row, 64, 3);
    }
  }
  weave = new CanvasTexture(canvas);
  weave.wrapS = weave.wrapT = RepeatWrapping;
  weave.repeat.set(16, 5);
  weave.anisotropy = 4;
  return weave;
}

const strawRise = (r: number) => 0.5 * Math.max(0, r - 0.46) ** 1.6 - 0.02;
const strawBrim = () => brim('straw', (x, z) => strawRise(Math.hypot(x, z)));
const strawEdge = () =>
  shared('straw edge', () => new TorusGeometry(WIDE - 0.008, 0.02, 6, 44).rotateX(Math.PI / 2));

/** A crown from radius a below to b above, its top edge rounded. */
const crown = (a: number, b: number, h: number) =>
  shared(`crown ${a},${b},${h}`, () => {
    const outline = [
      [a, 0],
      [b + (a - b) * 0.25, h * 0.75],
      [b, h * 0.9],
      [b * 0.9, h * 0.98],
      [b * 0.7, h],
      [0, h],
    ].map(([r, y]) => new Vector2(r, y));
    return new LatheGeometry(outline, 32);
  });

const dome = (r: number) =>
  shared(`dome ${r}`, () => new SphereGeometry(r, 28, 12, 0, 2 * Math.PI, 0, Math.PI / 2));

const openBand = (a: number, b: number, h: number) =>
  shared(`band ${a},${b},${h}`, () => new CylinderGeometry(a, b, h, 32, 1, true));

const cuffShape = () =>
  shared('cuff', () => {
    const fold = [
      [1.08, -0.06],
      [1.13, -0.05],
      [1.15, 0],
      [1.13, 0.05],
      [1.06, 0.06],
    ].map(([r, y]) => new Vector2((r as number) * R, y));
    return new LatheGeometry(fold, 32);
  });

/** Half a disc toward +z, its sides bent down. */
const visorShape = () =>
  shared('visor', () => {
    const outline = [0.001, 0.1, 0.2, 0.28, 0.3].map((r) => new Vector2(r, -0.0125));
    outline.push(...[0.3, 0.28, 0.2, 0.1, 0.001].map((r) => new Vector2(r, 0.0125)));
    const shape = new LatheGeometry(outline, 20, -Math.PI / 2, Math.PI);
    const points = shape.getAttribute('position');
    for (let i = 0; i < points.count; i++) {
      points.setY(i, points.getY(i) - 0.9 * points.getX(i) ** 2);
    }
    shape.computeVertexNormals();
    return shape;
  });

/** The hat of a look, in a group of its own, on a head whose centre lies at height H. */
export function addHat(head: Group, look: Look, H: number): void {
  const hat = new Group();
  hat.userData = { chapeu: true, H };
  head.add(hat);
  CHAPEUS.push(hat);

  // only the fisherman's brim is open: on closed shapes the inner side would speck their outline
  const felt = smooth(look.hatC, { side: look.hat === 'pescador' ? DoubleSide : FrontSide });
  const band = smooth(darker(look.hatC, 0.5), { side: DoubleSide });
  const hb = H + 0.55 * R;

  if (look.hat === 'palha') {
    felt.map = strawWeave();
    add(hat, strawBrim(), felt, 0, hb, 0);
    const bound = smooth(darker(look.hatC, 0.86));
    add(hat, strawEdge(), bound, 0, hb + strawRise(WIDE), 0, false);
    add(hat, crown(0.4, 0.33, 0.3), felt, 0, hb, 0);
    add(hat, openBand(0.398, 0.407, 0.075), mats().band, 0, hb + 0.05, 0, false);
  }
  if (look.hat === 'cowboy') {
    const rolled = brim('cowboy', (x) => 0.6 * Math.max(0, Math.abs(x) - 0.25) ** 1.4);
    add(hat, rolled, felt, 0, hb, 0);
    add(hat, crown(0.38, 0.3, 0.36), felt, 0, hb, 0);
    add(hat, openBand(0.375, 0.387, 0.07), band, 0, hb + 0.06, 0, false);
    const crease = smooth(darker(look.hatC, 0.8));
    add(hat, gBall(0.2, 16, 10), crease, 0, hb + 0.35, 0, false).scale.set(0.55, 0.16, 1.2);
  }
  if (look.hat === 'pescador') {
    add(hat, crown(0.39, 0.35, 0.26), felt, 0, hb, 0);
    add(hat, openBand(0.39, 0.55, 0.1), felt, 0, hb - 0.03, 0);
    add(hat, openBand(0.39, 0.397, 0.06), band, 0, hb + 0.05, 0, false);
  }
  if (look.hat === 'bone' || look.hat === 'bonetras') {
    const cap = add(hat, dome(1.08 * R), felt, 0, H + 0.02, 0);
    cap.rotation.x = -0.3;
    const front = look.hat === 'bone' ? 1 : -1;
    const visor = add(hat, visorShape(), felt, 0, H + 0.02 + 0.11 * front, 0.25 * front);
    if (front < 0) visor.rotation.set(0, Math.PI, 0);
    visor.rotation.x = -0.18;
    add(
      hat,
      gBall(0.035, 10, 8),
      band,
      0,
      H + 0.02 + 1.08 * R * Math.cos(0.3),
      -1.08 * R * Math.sin(0.3),
      false,
    );
  }
  if (look.hat === 'gorro') {
    const knit = new Group();
    knit.position.y = H + 0.02;
    knit.rotation.x = -0.25;
    hat.add(knit);
    add(knit, dome(1.1 * R), felt);
    const cuff = smooth(darker(look.hatC, 0.82), { side: DoubleSide });
    add(knit, cuffShape(), cuff, 0, 0.04, 0, false);
    add(knit, gBall(0.1, 14, 10), smooth(lighter(look.hatC, 0.65)), 0, 1.1 * R + 0.05, 0);
  }
}
