import { Group } from 'three';
import { gBox, gCone, gIco } from '../../../engine/core/shapes';
import { ilhaMat, ilhaMesh, ilhaPut, type ScenePiece } from '../../scenery/pieces';

const FUR_COLOUR = 0xf09a4a;
const STRIPE_COLOUR = 0xc86a28;
const CREAM_COLOUR = 0xfff2e0;

/** Distance from the middle of the curled-up cat to its spine, in metres. */
const SPINE_DISTANCE = 0.13;
/** Distance from there to its tail, in metres. */
const TAIL_DISTANCE = 0.215;

/** Builds grandfather's cat, curled up asleep, with its face towards +z. */
export function sleepingCat(): Group {
  const P: ScenePiece[] = [];
  const ball = (colour: number, ...place: Parameters<typeof ilhaMat>) =>
    ilhaPut(P, gIco(1, 2), colour, ilhaMat(...place));
  /** Returns a point on a circle around the cat's middle. Its hip is at 2.6 radians, its shoulder at 6.6. */
  const pointOnCircle = (angle: number, distance: number) =>
    [distance * Math.cos(angle), distance * Math.sin(angle)] as const;

  ball(FUR_COLOUR, 0, 0.07, 0, 0.15, 0.08, 0.15);
  for (let k = 0; k <= 8; k++) {
    const angle = 2.6 + 0.5 * k;
    const [x, z] = pointOnCircle(angle, SPINE_DISTANCE);
    const s = 0.128 - 0.003 * k;
    ball(FUR_COLOUR, x, 0.88 * s, z, s, 0.92 * s, s);
    if (k % 2 === 0 || k > 6) continue;
    const across = Math.atan2(-Math.cos(angle), -Math.sin(angle));
    ball(STRIPE_COLOUR, x, 0.88 * s + 0.004, z, 0.032, 0.97 * s, 1.03 * s, 0, across);
  }
  for (let k = 0; k <= 9; k++) {
    const [x, z] = pointOnCircle(2.75 - 0.16 * k, TAIL_DISTANCE);
    const colour = k > 7 ? CREAM_COLOUR : k % 3 === 2 ? STRIPE_COLOUR : FUR_COLOUR;
    ilhaPut(P, gIco(1, 1), colour, ilhaMat(x, 0.045, z, 0.046 - 0.001 * k));
  }

  const head = ilhaMat(0.1, 0.125, 0.15, 1.12, 1.12, 1.12, 0.12, 0.2, -0.16);
  const part = (
    shape: (typeof P)[0]['shape'],
    colour: number,
    ...place: Parameters<typeof ilhaMat>
  ) => ilhaPut(P, shape, colour, ilhaMat(...place), head);
  part(gIco(1, 2), FUR_COLOUR, 0, 0, 0, 0.118, 0.098, 0.1);
  for (const s of [-1, 1]) {
    part(gCone(0.05, 0.075, 4), FUR_COLOUR, 0.068 * s, 0.105, -0.01, 1, 1, 0.6, 0, 0, -0.28 * s);
    part(gCone(0.03, 0.05, 4), 0xf2b0a0, 0.067 * s, 0.1, 0.012, 1, 1, 0.5, 0, 0, -0.28 * s);
    part(gIco(1, 1), CREAM_COLOUR, 0.022 * s, -0.03, 0.086, 0.03, 0.024, 0.024);
    part(
      gBox(0.036, 0.008, 0.012),
      0x4a2a18,
      0.05 * s,
      0.014,
      0.088,
      1,
      1,
      1,
      0,
      0.45 * s,
      0.25 * s,
    );
    part(gBox(0.012, 0.045, 0.012), STRIPE_COLOUR, 0.022 * s, 0.078, 0.058, 1, 1, 1, -0.7);
  }
  part(gIco(1, 1), 0xd8786a, 0, -0.012, 0.107, 0.012, 0.009, 0.009);
  const cat = new Group();
  cat.add(ilhaMesh(P));
  return cat;
}
