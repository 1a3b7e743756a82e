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
  lowerOutline: LatheProfile;
  /** outline of the part that the shirt covers, from the bottom up */
  upperOutline: LatheProfile;
  waistRadius: number;
  /** distance of the shoulder joints from the body's middle, in metres */
  shoulderX: number;
  /** factor for the thickness of arms and legs */
  limbThickness: number;
}

type BodyKind = 'm' | 'f';

/** Measures of a torso: `m` male, `f` female. */
export const TORSO: Record<BodyKind, Torso> = {
  m: {
    lowerOutline: [
      [0, 0.6],
      [0.2, 0.61],
      [0.29, 0.66],
      [0.33, 0.76],
      [0.345, 0.88],
      [0.345, 1.0],
    ],
    upperOutline: [
      [0.345, 0.98],
      [0.34, 1.08],
      [0.325, 1.2],
      [0.3, 1.31],
      [0.26, 1.41],
      [0.19, 1.49],
      [0.1, 1.53],
      [0, 1.545],
    ],
    waistRadius: 0.345,
    shoulderX: 0.36,
    limbThickness: 1,
  },
  f: {
    lowerOutline: [
      [0, 0.6],
      [0.21, 0.61],
      [0.31, 0.66],
      [0.355, 0.76],
      [0.355, 0.86],
      [0.33, 1.0],
    ],
    upperOutline: [
      [0.325, 0.98],
      [0.31, 1.06],
      [0.315, 1.18],
      [0.3, 1.3],
      [0.255, 1.4],
      [0.18, 1.48],
      [0.1, 1.53],
      [0, 1.545],
    ],
    waistRadius: 0.33,
    shoulderX: 0.335,
    limbThickness: 0.91,
  },
};

/** Returns an outline's radius at height y. */
function radiusAt(outline: LatheProfile, y: number): number {
  for (let i = 1; i < outline.length; i++) {
    const [radiusBelow, yBelow] = outline[i - 1] as [number, number];
    const [radiusAbove, yAbove] = outline[i] as [number, number];
    if (y <= yAbove)
      return radiusBelow + ((radiusAbove - radiusBelow) * (y - yBelow)) / (yAbove - yBelow);
  }
  return 0;
}

/**
 * Returns the shape of a piece of clothing: `outline` rotated around the body's vertical axis. With `arc`, in radians,
 * the cloth covers only that angle, at the front. Outlines of four or more points are smoothed.
 */
const clothGeometry = (key: string, outline: LatheProfile, arc = 2 * Math.PI) =>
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

/** Returns the geometry of the shoulders: a bar from arm to arm that gets thicker toward the neck. */
const shouldersGeometry = (halfWidth: number, thickness: number) =>
  sharedGeometry(`shoulders ${halfWidth}`, () => {
    const radius = 0.113 * thickness;
    const outline = [-1, -0.85, -0.3, 0, 0.3, 0.85, 1].map(
      (x) => [radius + 0.045 * Math.cos((x * Math.PI) / 2), x * halfWidth] as const,
    );
    return latheGeometry(outline, 16).rotateZ(Math.PI / 2);
  });

/** Returns one strap of an overall: it runs from its button over the shoulder and crosses the back to the waist. */
const strapGeometry = (kind: BodyKind, side: number) =>
  sharedGeometry(`strap ${kind}${side}`, () => {
    const { upperOutline } = TORSO[kind];
    const pointOnTorso = (x: number, y: number, frontOrBack: number) => {
      const radius = radiusAt(upperOutline, y) + 0.02;
      return new Vector3(
        x * side,
        y,
        frontOrBack * Math.sqrt(Math.max(0, radius * radius - x * x)),
      );
    };
    const points = [1.27, 1.34, 1.41, 1.46].map((y) => pointOnTorso(0.13, y, 1));
    points.push(new Vector3(0.13 * side, 1.545, 0));
    for (const y of [1.46, 1.41, 1.35, 1.26, 1.14, 0.99]) {
      points.push(pointOnTorso(0.13 - (1.5 - y) * 0.5, y, -1));
    }
    return new TubeGeometry(new CatmullRomCurve3(points), 16, 0.022, 4);
  });

/** True if the clothes include a skirt: `saia` is a skirt, `jardineira` a skirt with a bib. */
export const hasSkirt = ({ bottom }: Look) => bottom === 'saia' || bottom === 'jardineira';
const hasBib = ({ bottom }: Look) => bottom === 'macacao' || bottom === 'jardineira';

/** Adds a person's torso in the clothes of the look; arms and legs aren't part of it. */
export function addTorso(body: Group, look: Look, kind: BodyKind): void {
  const { lowerOutline, upperOutline, shoulderX, limbThickness } = TORSO[kind];
  const shirt = smooth(look.shirt);
  add(body, clothGeometry(`lower ${kind}`, lowerOutline), smooth(look.pants));
  add(body, clothGeometry(`upper ${kind}`, upperOutline), shirt);
  add(body, shouldersGeometry(shoulderX, limbThickness), shirt, 0, 1.4, 0);
  const collarFabric = smooth(darker(look.shirt, 0.82), { side: DoubleSide });
  const collarOutline = [1.445, 1.475, 1.505].map(
    (y, i) => [radiusAt(upperOutline, y) + 0.024 - 0.01 * i, y] as const,
  );
  add(body, clothGeometry(`collar ${kind}`, collarOutline), collarFabric, 0, 0, 0, false);
  if (hasBib(look)) addBib(body, look, kind);
  else addBelt(body, kind);
  if (hasSkirt(look)) addSkirt(body, look, kind);
}

function addBib(body: Group, look: Look, kind: BodyKind): void {
  const { upperOutline } = TORSO[kind];
  const fabric = smooth(look.pants, { side: DoubleSide });
  const bibOutline: LatheProfile = [
    ...upperOutline.filter(([, y]) => y < 1.31).map(([r, y]) => [r + 0.014, y] as const),
    [radiusAt(upperOutline, 1.31) + 0.014, 1.31],
  ];
  add(body, clothGeometry(`bib ${kind}`, bibOutline, 1.24), fabric, 0, 0, 0, false);
  const pocketOutline = [1.09, 1.15, 1.21].map(
    (y) => [radiusAt(upperOutline, y) + 0.022, y] as const,
  );
  const pocketFabric = smooth(darker(look.pants, 0.84), { side: DoubleSide });
  add(body, clothGeometry(`pocket ${kind}`, pocketOutline, 0.52), pocketFabric, 0, 0, 0, false);
  for (const side of [1, -1]) {
    add(body, strapGeometry(kind, side), fabric, 0, 0, 0, false);
    add(body, ball(0.03, 10, 8), mats().gold, 0.13 * side, 1.27, 0.316, false);
  }
}

function addBelt(body: Group, kind: BodyKind): void {
  const leather = smooth(0x4a2e1c, { side: DoubleSide });
  const radius = TORSO[kind].waistRadius + 0.012;
  const beltOutline: LatheProfile = [
    [radius, 0.955],
    [radius, 1.025],
  ];
  add(body, clothGeometry(`belt ${kind}`, beltOutline), leather, 0, 0, 0, false);
  add(body, gBox(0.09, 0.07, 0.02), mats().gold, 0, 0.99, radius + 0.005, false);
}

function addSkirt(body: Group, look: Look, kind: BodyKind): void {
  const { waistRadius } = TORSO[kind];
  const skirtOutline: LatheProfile = [
    [waistRadius + 0.004, 1.0],
    [waistRadius + 0.05, 0.86],
    [0.43, 0.68],
    [0.475, 0.5],
  ];
  add(body, clothGeometry(`skirt ${kind}`, skirtOutline), smooth(look.pants, { side: DoubleSide }));
  const hemFabric = smooth(darker(look.pants, 0.7), { side: DoubleSide });
  const hemOutline: LatheProfile = [
    [0.478, 0.4975],
    [0.478, 0.5325],
  ];
  add(body, clothGeometry('hem', hemOutline), hemFabric, 0, 0, 0, false);
}
