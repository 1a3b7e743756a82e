import { Group, type Object3D } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { ball, gCone, gCyl, gTorus } from '../../engine/core/shapes';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';

/** Creates a crab that faces +z, about 0.8 m from claw to claw. */
export const crabModel = () =>
  blRig('crab', () => {
    const group = new Group();
    const red = smooth(0xe0552f);
    const claw = smooth(0xf0703a);
    const eye = smooth(0x1a1410);
    add(group, ball(0.2, 14, 10), red, 0, 0.14).scale.set(1.3, 0.55, 1);
    add(group, ball(0.13, 10, 8), claw, 0, 0.17, 0.07, false).scale.set(1.3, 0.5, 0.9);
    for (const side of [-1, 1]) {
      const arm = add(group, gCyl(0.035, 0.045, 0.2, 6), red, 0.27 * side, 0.15, 0.14, false);
      arm.rotation.set(0.9, 0, -0.9 * side);
      add(group, ball(0.1, 10, 8), claw, 0.36 * side, 0.19, 0.25).scale.set(0.8, 0.65, 1.1);
      for (const [dx, angle] of [
        [0.045, 0.25],
        [-0.04, -0.3],
      ] as const) {
        const at = [(0.36 + dx) * side, 0.2, 0.38] as const;
        add(group, gCone(0.045, 0.17, 6), claw, ...at, false).rotation.set(1.57, 0, -angle * side);
      }
      add(group, gCyl(0.016, 0.016, 0.12, 5), red, 0.08 * side, 0.28, 0.13, false);
      add(group, ball(0.04, 8, 6), eye, 0.08 * side, 0.35, 0.13, false);
      for (const k of [-1, 0, 1]) {
        const leg = addGroup(group, [0.2 * side, 0.13, -0.09 + 0.1 * k], [0, -0.3 * k * side, 0]);
        const thigh = add(leg, gCyl(0.025, 0.03, 0.16, 5), red, 0.07 * side, 0.03, 0, false);
        thigh.rotation.z = -1.2 * side;
        const shin = add(leg, gCone(0.025, 0.2, 5), red, 0.17 * side, -0.03, 0, false);
        shin.rotation.z = Math.PI + 0.35 * side;
      }
    }
    return { group };
  }).group;

interface FishLook {
  /** length from nose to tail fin, in metres */
  long: number;
  skin: number;
  back: number;
  fin: number;
  shiny: boolean;
}

/** Half a fish's thickness, as a share of its length. */
const HALF_THICKNESS = 0.15;

/** Creates a fish that faces +z, with its middle at the origin. */
function fish({ long: l, skin, back, fin, shiny }: FishLook): Group {
  const group = new Group();
  const scales = smooth(skin, shiny ? { metalness: 0.45, roughness: 0.3 } : { roughness: 0.9 });
  const dark = smooth(back);
  const fins = smooth(fin);
  const white = smooth(0xffffff);
  const body = (x: number, y: number, z: number) => [x * l, y * l, z * l] as const;
  add(group, ball(1), scales).scale.set(...body(HALF_THICKNESS, 0.22, 0.5));
  add(group, ball(1), dark, 0, 0.05 * l, -0.01 * l).scale.set(...body(0.125, 0.185, 0.46));
  for (const way of [-1, 1]) {
    const lobe = add(group, gCone(1, 1, 8), fins, ...body(0, 0.08 * way, -0.54));
    lobe.scale.set(...body(0.03, 0.3, 0.11));
    lobe.rotation.x = Math.PI / 2 - 0.65 * way; // the tips point forward, the broad ends back
  }
  const crest = add(group, gCone(1, 1, 8), fins, ...body(0, 0.24, -0.05));
  crest.scale.set(...body(0.025, 0.16, 0.24));
  crest.rotation.x = -0.3;
  for (const side of [-1, 1]) {
    const flap = add(group, gCone(1, 1, 7), fins, ...body(0.16 * side, -0.05, 0.12), false);
    flap.scale.set(...body(0.03, 0.2, 0.07));
    flap.rotation.set(1.9, 0, 0.5 * side);
    add(group, ball(0.045 * l), white, ...body(0.105 * side, 0.05, 0.33), false);
    add(group, ball(0.028 * l), smooth(0x1a1410), ...body(0.135 * side, 0.055, 0.345), false);
  }
  return group;
}

/** The model of a kind of catch. */
interface CatchModel {
  model: Object3D;
  /** scale at which it is shown */
  s: number;
  fish: boolean;
  /** height of its middle when it lies on the ground, in metres */
  half: number;
}

const robalo = (): CatchModel => {
  const long = 0.5;
  const look = { skin: 0xc6d0d8, back: 0x5a6a7a, fin: 0x9aa8b4, shiny: true };
  const build = () => {
    const group = fish({ long, ...look });
    // a dark line along each flank
    for (const side of [-1, 1]) {
      const line = add(group, ball(1), smooth(0x2e3640), 0.067 * side, 0, -0.03, false);
      line.scale.set(0.012, 0.008, 0.17);
    }
    return { group };
  };
  return { model: blRig('robalo', build).group, s: 1.15, fish: true, half: HALF_THICKNESS * long };
};

const garoupa = (): CatchModel => {
  const long = 0.8;
  const build = () => {
    const group = fish({ long, skin: 0x8a5a36, back: 0x4e2e18, fin: 0x6a4228, shiny: false });
    for (let k = 0; k < 10; k++) {
      const side = k % 2 ? 1 : -1;
      const z = -0.22 + 0.1 * Math.floor(k / 2);
      const y = k % 4 < 2 ? 0.02 : -0.06;
      const x = HALF_THICKNESS * long * Math.sqrt(1 - (z / 0.4) ** 2 - (y / 0.176) ** 2);
      add(group, ball(0.03), smooth(0x3a2010), x * side, y, z, false).scale.set(0.4, 1, 1);
    }
    const lip = add(group, gTorus(0.06, 0.024, 12), smooth(0x6a4228), 0, -0.02, 0.385, false);
    lip.scale.set(0.9, 0.7, 1);
    return { group };
  };
  return { model: blRig('garoupa', build).group, s: 1.15, fish: true, half: HALF_THICKNESS * long };
};

const crab = (): CatchModel => ({ model: crabModel(), s: 1.6, fish: false, half: 0 });

const MODELS_BY_KIND: Record<string, () => CatchModel> = { caranguejo: crab, garoupa };
const made = new Map<string, CatchModel>();

/** Returns the model of a kind of catch, created once. Unknown kinds look like a sea bass (`robalo`). */
export function ilhaPeixeProto(kind: string): CatchModel {
  const known = made.get(kind);
  if (known) return known;
  const proto = Object.hasOwn(MODELS_BY_KIND, kind)
    ? (MODELS_BY_KIND[kind] as () => CatchModel)()
    : robalo();
  made.set(kind, proto);
  return proto;
}
