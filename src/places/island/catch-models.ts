/*
 * Builds the animals of the catch from simple shapes and hands them out by kind. `ilhaPeixeProto`
 * picks a builder, and the result pairs the model with the scale, resting height and fish flag
 * that the jumping animation needs. Both fish come from one function that sizes the parts by the
 * fish's length, and then add their own markings. The cached models are shared, so a caller that
 * moves or scales one should clone it first, as `ilhaPescado` does.
 */
import { Group, type Object3D } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { ball, gCone, gCyl, torusGeometry } from '../../engine/core/shapes';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';

/** Creates a crab that faces +z, about 0.8 m from claw to claw. */
export const buildCrabModel = () =>
  blRig('crab', () => {
    const group = new Group();
    const shellMaterial = smooth(0xe0552f);
    const clawMaterial = smooth(0xf0703a);
    const eyeMaterial = smooth(0x1a1410);
    add(group, ball(0.2, 14, 10), shellMaterial, 0, 0.14).scale.set(1.3, 0.55, 1);
    add(group, ball(0.13, 10, 8), clawMaterial, 0, 0.17, 0.07, false).scale.set(1.3, 0.5, 0.9);
    // `side` mirrors the crab in x. Offsets in x and turns about y and z change sign with it,
    // while turns about x stay the same.
    for (const side of [-1, 1]) {
      const arm = add(
        group,
        gCyl(0.035, 0.045, 0.2, 6),
        shellMaterial,
        0.27 * side,
        0.15,
        0.14,
        false,
      );
      arm.rotation.set(0.9, 0, -0.9 * side);
      add(group, ball(0.1, 10, 8), clawMaterial, 0.36 * side, 0.19, 0.25).scale.set(0.8, 0.65, 1.1);
      // Two pincers per claw: the outer one leans outwards and the inner one inwards, so their
      // tips spread into an open V.
      for (const [dx, angle] of [
        [0.045, 0.25],
        [-0.04, -0.3],
      ] as const) {
        const position = [(0.36 + dx) * side, 0.2, 0.38] as const;
        add(group, gCone(0.045, 0.17, 6), clawMaterial, ...position, false).rotation.set(
          1.57,
          0,
          -angle * side,
        );
      }
      add(group, gCyl(0.016, 0.016, 0.12, 5), shellMaterial, 0.08 * side, 0.28, 0.13, false);
      add(group, ball(0.04, 8, 6), eyeMaterial, 0.08 * side, 0.35, 0.13, false);
      // The three legs on a side sit 0.1 apart along z. Their turn about y fans them out, the
      // front leg forwards and the rear leg backwards.
      for (const legIndex of [-1, 0, 1]) {
        const leg = addGroup(
          group,
          [0.2 * side, 0.13, -0.09 + 0.1 * legIndex],
          [0, -0.3 * legIndex * side, 0],
        );
        const thigh = add(
          leg,
          gCyl(0.025, 0.03, 0.16, 5),
          shellMaterial,
          0.07 * side,
          0.03,
          0,
          false,
        );
        thigh.rotation.z = -1.2 * side;
        const shin = add(leg, gCone(0.025, 0.2, 5), shellMaterial, 0.17 * side, -0.03, 0, false);
        // The half turn points the cone's tip down, and 0.35 tilts it outwards. The tip ends about
        // 0.006 above the group's origin, which is why a crab can rest at height 0.
        shin.rotation.z = Math.PI + 0.35 * side;
      }
    }
    return { group };
  }).group;

interface FishLook {
  /** length from nose to tail fin, in metres */
  length: number;
  skinColour: number;
  backColour: number;
  finColour: number;
  isShiny: boolean;
}

/** Half a fish's thickness, as a share of its length. */
const HALF_THICKNESS = 0.15;

/** Creates a fish that faces +z, with its middle at the origin. */
function buildFish({ length, skinColour, backColour, finColour, isShiny }: FishLook): Group {
  const group = new Group();
  const skinMaterial = smooth(
    skinColour,
    isShiny ? { metalness: 0.45, roughness: 0.3 } : { roughness: 0.9 },
  );
  const backMaterial = smooth(backColour);
  const finMaterial = smooth(finColour);
  const whiteMaterial = smooth(0xffffff);
  // Turns shares of the fish's length into metres, so one set of proportions fits every size.
  const scaleByLength = (x: number, y: number, z: number) =>
    [x * length, y * length, z * length] as const;
  // A ball of radius 1 takes its scale as half sizes. At length 0.8 the body is 0.24 thick, 0.352
  // high and 0.8 long.
  add(group, ball(1), skinMaterial).scale.set(...scaleByLength(HALF_THICKNESS, 0.22, 0.5));
  // Thinner than the body but raised, so it shows only along the top: it reaches 0.05 + 0.185 =
  // 0.235 of the length, against 0.22 for the body.
  add(group, ball(1), backMaterial, 0, 0.05 * length, -0.01 * length).scale.set(
    ...scaleByLength(0.125, 0.185, 0.46),
  );
  for (const upOrDown of [-1, 1]) {
    const tailLobe = add(
      group,
      gCone(1, 1, 8),
      finMaterial,
      ...scaleByLength(0, 0.08 * upOrDown, -0.54),
    );
    tailLobe.scale.set(...scaleByLength(0.03, 0.3, 0.11));
    tailLobe.rotation.x = Math.PI / 2 - 0.65 * upOrDown; // the tips point forward, the broad ends back
  }
  const backFin = add(group, gCone(1, 1, 8), finMaterial, ...scaleByLength(0, 0.24, -0.05));
  backFin.scale.set(...scaleByLength(0.025, 0.16, 0.24));
  backFin.rotation.x = -0.3;
  for (const side of [-1, 1]) {
    const sideFin = add(
      group,
      gCone(1, 1, 7),
      finMaterial,
      ...scaleByLength(0.16 * side, -0.05, 0.12),
      false,
    );
    sideFin.scale.set(...scaleByLength(0.03, 0.2, 0.07));
    sideFin.rotation.set(1.9, 0, 0.5 * side);
    add(
      group,
      ball(0.045 * length),
      whiteMaterial,
      ...scaleByLength(0.105 * side, 0.05, 0.33),
      false,
    );
    // The pupil is smaller than the white but set further out. It reaches 0.163 of the length
    // against 0.15, so it is not buried.
    add(
      group,
      ball(0.028 * length),
      smooth(0x1a1410),
      ...scaleByLength(0.135 * side, 0.055, 0.345),
      false,
    );
  }
  return group;
}

/** Model of a kind of animal that the net catches: a fish or a crab. */
interface CatchModel {
  model: Object3D;
  /** scale at which it is shown */
  scale: number;
  /**
   * Decides the pose on landing: a fish is laid on its side, so its resting height is half its
   * thickness, while a crab stays upright.
   */
  isFish: boolean;
  /** height of its middle when it lies on the ground, in metres */
  restHeight: number;
}

const buildSeaBass = (): CatchModel => {
  const length = 0.5;
  const look = { skinColour: 0xc6d0d8, backColour: 0x5a6a7a, finColour: 0x9aa8b4, isShiny: true };
  const buildModel = () => {
    const group = buildFish({ length, ...look });
    // a dark line along each flank
    for (const side of [-1, 1]) {
      // At its middle the line reaches x = 0.067 + 0.012 = 0.079, just beyond the body's half
      // thickness of 0.075. These are metres for a length of 0.5 and do not follow `length`.
      const flankLine = add(group, ball(1), smooth(0x2e3640), 0.067 * side, 0, -0.03, false);
      flankLine.scale.set(0.012, 0.008, 0.17);
    }
    return { group };
  };
  return {
    model: blRig('robalo', buildModel).group,
    scale: 1.15,
    isFish: true,
    restHeight: HALF_THICKNESS * length,
  };
};

const buildGrouper = (): CatchModel => {
  const length = 0.8;
  const buildModel = () => {
    const group = buildFish({
      length,
      skinColour: 0x8a5a36,
      backColour: 0x4e2e18,
      finColour: 0x6a4228,
      isShiny: false,
    });
    // Ten spots make five pairs, one spot on each flank, from z = -0.22 to 0.18. `i % 4 < 2` puts
    // alternate pairs higher and lower.
    for (let i = 0; i < 10; i++) {
      const side = i % 2 ? 1 : -1;
      const z = -0.22 + 0.1 * Math.floor(i / 2);
      const y = i % 4 < 2 ? 0.02 : -0.06;
      // Solves the body's ellipsoid for x, so that each spot sits on the skin. The 0.4 and 0.176
      // are the half length and half height for length 0.8, and must change with it. The first
      // spot gets 0.12 * sqrt(1 - 0.3025 - 0.0129), about 0.099. A point outside the ellipsoid
      // would give NaN.
      const x = HALF_THICKNESS * length * Math.sqrt(1 - (z / 0.4) ** 2 - (y / 0.176) ** 2);
      add(group, ball(0.03), smooth(0x3a2010), x * side, y, z, false).scale.set(0.4, 1, 1);
    }
    const lip = add(
      group,
      torusGeometry(0.06, 0.024, 12),
      smooth(0x6a4228),
      0,
      -0.02,
      0.385,
      false,
    );
    lip.scale.set(0.9, 0.7, 1);
    return { group };
  };
  return {
    model: blRig('garoupa', buildModel).group,
    scale: 1.15,
    isFish: true,
    restHeight: HALF_THICKNESS * length,
  };
};

const buildCrab = (): CatchModel => ({
  model: buildCrabModel(),
  scale: 1.6,
  isFish: false,
  restHeight: 0,
});

const MODEL_BUILDERS: Record<string, () => CatchModel> = {
  caranguejo: buildCrab,
  garoupa: buildGrouper,
};
const catchModelsByKind = new Map<string, CatchModel>();

/** Returns the model of a kind of fish or crab, created once. Unknown kinds look like a sea bass (`robalo`). */
export function ilhaPeixeProto(catchKind: string): CatchModel {
  const cached = catchModelsByKind.get(catchKind);
  if (cached) return cached;
  // `Object.hasOwn` ignores inherited names, so a kind such as `constructor` gets the sea bass and
  // not a function from the prototype.
  const catchModel = Object.hasOwn(MODEL_BUILDERS, catchKind)
    ? (MODEL_BUILDERS[catchKind] as () => CatchModel)()
    : buildSeaBass();
  // Unknown kinds are stored under their own name too, so each builds its entry once and later
  // calls return that same object.
  catchModelsByKind.set(catchKind, catchModel);
  return catchModel;
}
