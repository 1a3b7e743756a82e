import {
  CatmullRomCurve3,
  DoubleSide,
  type Group,
  SplineCurve,
  TubeGeometry,
  Vector2,
  Vector3,
} from 'three';
import { add } from '../core/meshes';
import { ball, gBox, type LatheProfile, latheGeometry, sharedGeometry } from '../core/shapes';
import type { Look } from './look';
import { darker, mats, smooth } from './palette';

interface Torso {
  /** outline of the part that trousers cover, from the bottom up */
  lower: LatheProfile;
  /** outline of the part that the shirt covers, from the bottom up */
  upper: LatheProfile;
  waist: number;
  /** distance of the shoulder joints from the body's middle, in metres */
  shoulder: number;
  /** scale of the thickness of arms and legs */
  limb: number;
}

type BodyKind = 'm' | 'f';

/** Measures of a torso: `m` male, `f` female. */
export const TORSO: Record<BodyKind, Torso> = {
  m: {
    lower: [
      [0, 0.6],
      [0.2, 0.61],
      [0.29, 0.66],
      [0.33, 0.76],
      [0.345, 0.88],
      [0.345, 1.0],
    ],
    upper: [
      [0.345, 0.98],
      [0.34, 1.08],
      [0.325, 1.2],
      [0.3, 1.31],
      [0.26, 1.41],
      [0.19, 1.49],
      [0.1, 1.53],
      [0, 1.545],
    ],
    waist: 0.345,
    shoulder: 0.36,
    limb: 1,
  },
  f: {
    lower: [
      [0, 0.6],
      [0.21, 0.61],
      [0.31, 0.66],
      [0.355, 0.76],
      [0.355, 0.86],
      [0.33, 1.0],
    ],
    upper: [
      [0.325, 0.98],
      [0.31, 1.06],
      [0.315, 1.18],
      [0.3, 1.3],
      [0.255, 1.4],
      [0.18, 1.48],
      [0.1, 1.53],
      [0, 1.545],
    ],
    waist: 0.33,
    shoulder: 0.335,
    limb: 0.91,
  },
};

/** Returns an outline's radius at height y. */
function radiusAt(shape: LatheProfile, y: number): number {
  for (let i = 1; i < shape.length; i++) {
    const [r0, y0] = shape[i - 1] as [number, number];
    const [r1, y1] = shape[i] as [number, number];
    if (y <= y1) return r0 + ((r1 - r0) * (y - y0)) / (y1 - y0);
  }
  return 0;
}

/**
 * Returns cloth that follows an outline around the body, or only over an arc at the front. Outlines of four or more
 * points are smoothed.
 */
const clothShape = (key: string, outline: LatheProfile, arc = 2 * Math.PI) =>
  sharedGeometry(`cloth ${key}`, () => {
    const corners = outline.map(([r, y]) => new Vector2(r, y));
    const smoothed = corners.length < 4 ? corners : new SplineCurve(corners).getPoints(9);
    return latheGeometry(
      smoothed.map(({ x, y }) => [x, y] as const),
      arc < 6 ? 12 : 28,
      -arc / 2,
      arc,
    );
  });

/** Returns the shape of the shoulders: a bar from arm to arm that gets thicker toward the neck. */
const shouldersShape = (half: number, k: number) =>
  sharedGeometry(`shoulders ${half}`, () => {
    const r = 0.113 * k;
    const outline = [-1, -0.85, -0.3, 0, 0.3, 0.85, 1].map(
      (x) => [r + 0.045 * Math.cos((x * Math.PI) / 2), x * half] as const,
    );
    return latheGeometry(outline, 16).rotateZ(Math.PI / 2);
  });

/** One strap of an overall: from its button over the shoulder, crossing the back to the waist. */
const strapShape = (kind: BodyKind, side: number) =>
  sharedGeometry(`strap ${kind}${side}`, () => {
    const { upper } = TORSO[kind];
    const at = (x: number, y: number, front: number) => {
      const r = radiusAt(upper, y) + 0.02;
      return new Vector3(x * side, y, front * Math.sqrt(Math.max(0, r * r - x * x)));
    };
    const path = [1.27, 1.34, 1.41, 1.46].map((y) => at(0.13, y, 1));
    path.push(new Vector3(0.13 * side, 1.545, 0));
    for (const y of [1.46, 1.41, 1.35, 1.26, 1.14, 0.99]) {
      path.push(at(0.13 - (1.5 - y) * 0.5, y, -1));
    }
    return new TubeGeometry(new CatmullRomCurve3(path), 16, 0.022, 4);
  });

/** True if the clothes include a skirt: `saia` is a skirt, `jardineira` a skirt with a bib. */
export const hasSkirt = ({ bottom }: Look) => bottom === 'saia' || bottom === 'jardineira';
const hasBib = ({ bottom }: Look) => bottom === 'macacao' || bottom === 'jardineira';

/** Adds a person's torso in the clothes of the look; arms and legs aren't part of it. */
export function addTorso(body: Group, look: Look, kind: BodyKind): void {
  const { lower, upper, shoulder, limb } = TORSO[kind];
  const shirt = smooth(look.shirt);
  add(body, clothShape(`lower ${kind}`, lower), smooth(look.pants));
  add(body, clothShape(`upper ${kind}`, upper), shirt);
  add(body, shouldersShape(shoulder, limb), shirt, 0, 1.4, 0);
  const collar = smooth(darker(look.shirt, 0.82), { side: DoubleSide });
  const collarOutline = [1.445, 1.475, 1.505].map(
    (y, i) => [radiusAt(upper, y) + 0.024 - 0.01 * i, y] as const,
  );
  add(body, clothShape(`collar ${kind}`, collarOutline), collar, 0, 0, 0, false);
  if (hasBib(look)) addBib(body, look, kind);
  else addBelt(body, kind);
  if (hasSkirt(look)) addSkirt(body, look, kind);
}

function addBib(body: Group, look: Look, kind: BodyKind): void {
  const { upper } = TORSO[kind];
  const fabric = smooth(look.pants, { side: DoubleSide });
  const front: LatheProfile = [
    ...upper.filter(([, y]) => y < 1.31).map(([r, y]) => [r + 0.014, y] as const),
    [radiusAt(upper, 1.31) + 0.014, 1.31],
  ];
  add(body, clothShape(`bib ${kind}`, front, 1.24), fabric, 0, 0, 0, false);
  const pocket = [1.09, 1.15, 1.21].map((y) => [radiusAt(upper, y) + 0.022, y] as const);
  const seam = smooth(darker(look.pants, 0.84), { side: DoubleSide });
  add(body, clothShape(`pocket ${kind}`, pocket, 0.52), seam, 0, 0, 0, false);
  for (const side of [1, -1]) {
    add(body, strapShape(kind, side), fabric, 0, 0, 0, false);
    add(body, ball(0.03, 10, 8), mats().gold, 0.13 * side, 1.27, 0.316, false);
  }
}

function addBelt(body: Group, kind: BodyKind): void {
  const belt = smooth(0x4a2e1c, { side: DoubleSide });
  const r = TORSO[kind].waist + 0.012;
  const band: LatheProfile = [
    [r, 0.955],
    [r, 1.025],
  ];
  add(body, clothShape(`belt ${kind}`, band), belt, 0, 0, 0, false);
  add(body, gBox(0.09, 0.07, 0.02), mats().gold, 0, 0.99, r + 0.005, false);
}

function addSkirt(body: Group, look: Look, kind: BodyKind): void {
  const { waist } = TORSO[kind];
  const flare: LatheProfile = [
    [waist + 0.004, 1.0],
    [waist + 0.05, 0.86],
    [0.43, 0.68],
    [0.475, 0.5],
  ];
  add(body, clothShape(`skirt ${kind}`, flare), smooth(look.pants, { side: DoubleSide }));
  const hem = smooth(darker(look.pants, 0.7), { side: DoubleSide });
  const band: LatheProfile = [
    [0.478, 0.4975],
    [0.478, 0.5325],
  ];
  add(body, clothShape('hem', band), hem, 0, 0, 0, false);
}
