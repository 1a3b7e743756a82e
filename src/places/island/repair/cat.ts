/*
 * Models the sleeping cat from overlapping balls, cones and small boxes. The body and the tail
 * follow circles around the cat's middle, and the head fills the gap between shoulder and hip. All
 * parts are collected in one list and become a single mesh inside a group, so the caller can place
 * the cat as a whole.
 */
import { Group } from 'three';
import { gBox, gCone, gIco } from '../../../engine/core/shapes';
import { ilhaMat, ilhaMesh, ilhaPut, type ScenePiece } from '../../scenery/pieces';

const FUR_COLOUR = 0xf09a4a;
const STRIPE_COLOUR = 0xc86a28;
const CREAM_COLOUR = 0xfff2e0;

/** Distance from the middle of the curled-up cat to its spine, in metres. */
const SPINE_DISTANCE = 0.13;
/** Distance from the middle of the cat to its tail, in metres. */
const TAIL_DISTANCE = 0.215;

/** Builds grandfather's cat, curled up asleep, with its face towards +z. */
export function buildSleepingCat(): Group {
  const pieces: ScenePiece[] = [];
  // The ball has radius 1, so the scales in the transform are its radii in metres.
  const addBall = (colour: number, ...transform: Parameters<typeof ilhaMat>) =>
    ilhaPut(pieces, gIco(1, 2), colour, ilhaMat(...transform));
  /** Returns a point on a circle around the cat's middle. At 2.6 radians is the cat's hip, at 6.6 its shoulder. */
  const pointOnCircle = (angle: number, distance: number) =>
    [distance * Math.cos(angle), distance * Math.sin(angle)] as const;

  addBall(FUR_COLOUR, 0, 0.07, 0, 0.15, 0.08, 0.15);
  for (let i = 0; i <= 8; i++) {
    const angle = 2.6 + 0.5 * i;
    const [x, z] = pointOnCircle(angle, SPINE_DISTANCE);
    // The balls shrink from 0.128 at the hip to 0.104 at the shoulder. Their centre is a little
    // lower than their half height, so they sink slightly into the ground.
    const size = 0.128 - 0.003 * i;
    addBall(FUR_COLOUR, x, 0.88 * size, z, size, 0.92 * size, size);
    if (i % 2 === 0 || i > 6) continue;
    // Turns the stripe's thin x axis along the spine, so that the stripe runs across the back. It
    // is slightly larger than the ball beneath, or it would be hidden.
    const yaw = Math.atan2(-Math.cos(angle), -Math.sin(angle));
    addBall(STRIPE_COLOUR, x, 0.88 * size + 0.004, z, 0.032, 0.97 * size, 1.03 * size, 0, yaw);
  }
  for (let i = 0; i <= 9; i++) {
    // The tail starts at the hip and runs the opposite way to the spine, from 2.75 down to 1.31
    // radians, across the front.
    const [x, z] = pointOnCircle(2.75 - 0.16 * i, TAIL_DISTANCE);
    // The test for the cream tip comes first, because ball 8 would otherwise become a stripe.
    const colour = i > 7 ? CREAM_COLOUR : i % 3 === 2 ? STRIPE_COLOUR : FUR_COLOUR;
    ilhaPut(pieces, gIco(1, 1), colour, ilhaMat(x, 0.045, z, 0.046 - 0.001 * i));
  }

  const headTransform = ilhaMat(0.1, 0.125, 0.15, 1.12, 1.12, 1.12, 0.12, 0.2, -0.16);
  const addHeadPart = (
    geometry: (typeof pieces)[0]['geometry'],
    colour: number,
    ...transform: Parameters<typeof ilhaMat>
  ) => ilhaPut(pieces, geometry, colour, ilhaMat(...transform), headTransform);
  addHeadPart(gIco(1, 2), FUR_COLOUR, 0, 0, 0, 0.118, 0.098, 0.1);
  // Multiplying x and the turns about y and z by `side` mirrors a part; a turn about x stays the
  // same for both sides.
  for (const side of [-1, 1]) {
    addHeadPart(
      gCone(0.05, 0.075, 4),
      FUR_COLOUR,
      0.068 * side,
      0.105,
      -0.01,
      1,
      1,
      0.6,
      0,
      0,
      -0.28 * side,
    );
    addHeadPart(
      gCone(0.03, 0.05, 4),
      0xf2b0a0,
      0.067 * side,
      0.1,
      0.012,
      1,
      1,
      0.5,
      0,
      0,
      -0.28 * side,
    );
    addHeadPart(gIco(1, 1), CREAM_COLOUR, 0.022 * side, -0.03, 0.086, 0.03, 0.024, 0.024);
    addHeadPart(
      gBox(0.036, 0.008, 0.012),
      0x4a2a18,
      0.05 * side,
      0.014,
      0.088,
      1,
      1,
      1,
      0,
      0.45 * side,
      0.25 * side,
    );
    addHeadPart(
      gBox(0.012, 0.045, 0.012),
      STRIPE_COLOUR,
      0.022 * side,
      0.078,
      0.058,
      1,
      1,
      1,
      -0.7,
    );
  }
  addHeadPart(gIco(1, 1), 0xd8786a, 0, -0.012, 0.107, 0.012, 0.009, 0.009);
  const cat = new Group();
  cat.add(ilhaMesh(pieces));
  return cat;
}
