import { CapsuleGeometry, Group, type Mesh, TorusGeometry } from 'three';
import { add } from '../core/meshes';
import { ball, gBox, moveVertices, sharedGeometry } from '../core/shapes';
import { addBeard, addHair, hairMat } from './hair';
import { addHat } from './hats';
import { LOOK0, type Look, HEAD_R as R } from './look';
import { mergeModel } from './merge';
import { bright, darker, smooth } from './palette';

/** Vertical scale of an open eye; blinking reduces it. */
const EYE_OPEN = 1.35;

/** The two lashes of a woman's eye: height above the head's centre, and slant in radians. */
const LASHES = [
  [0.05, 0.55],
  [0.022, 0.2],
] as const;

/** Returns a smiling mouth: the lower half of a ring that gets thinner toward its corners. */
const smileShape = (r: number) =>
  sharedGeometry(`smile ${r}`, () => {
    const ring = new TorusGeometry(r, 0.012, 5, 10, Math.PI).rotateZ(Math.PI);
    return moveVertices(ring, (p) => {
      const radius = Math.hypot(p.x, p.y);
      const thickness = Math.min(1, 0.3 - (1.6 * p.y) / radius);
      const k = (r + (radius - r) * thickness) / radius;
      p.set(p.x * k, p.y * k, p.z * thickness);
    });
  });

const browShape = () =>
  sharedGeometry('brow', () => new CapsuleGeometry(0.014, 0.082, 4, 8).rotateZ(Math.PI / 2));

/** Adds a head with its centre at height H. Returns its eyes (`olhos`), their highlights (`brilhos`) and its hat. */
export function addHead(parent: Group, look: Look, H: number) {
  const fem = look.body === 'f';
  const skin = bright(look.skin, 0.1);
  const dark = smooth(0x2a1d14, { roughness: 0.35 });
  const glow = smooth(0xffffff, { emissive: 0xffffff, emissiveIntensity: 0.5 });
  const brow = smooth(darker(look.hair, 0.85));
  const cheek = smooth(0xf29a9a, { transparent: true, opacity: 0.55, depthWrite: false });
  const olhos: Mesh[] = [];
  const brilhos: Mesh[] = [];

  add(parent, ball(R, 30, 22), skin, 0, H, 0);
  // long hair falls over the ears
  const earX = R - (look.hairS === 'comprido' ? 0.04 : 0.01);
  for (const side of [1, -1]) {
    const ear = add(parent, ball(0.075, 14, 10), skin, earX * side, H - 0.03, 0, false);
    ear.scale.set(0.55, 1, 0.9);

    const eye = add(parent, ball(0.048, 16, 12), dark, 0.13 * side, H + 0.01, R - 0.035, false);
    eye.scale.set(1, EYE_OPEN, 0.55);
    eye.userData.open = EYE_OPEN;
    olhos.push(eye);
    const glint = 0.13 * side + 0.014;
    brilhos.push(add(parent, ball(0.016, 8, 6), glow, glint, H + 0.04, R - 0.01, false));

    const line = add(parent, browShape(), brow, 0.13 * side, H + 0.115, R - 0.05, false);
    line.rotation.set(-0.3, 0, -0.12 * side);
    if (fem) line.scale.y = 0.7;

    const blush = add(parent, ball(0.055, 14, 10), cheek, 0.21 * side, H - 0.085, R - 0.09, false);
    blush.scale.set(1, 0.7, 0.45);

    if (!fem) continue;
    const hair = gBox(0.045, 0.011, 0.012);
    for (const [up, tilt] of LASHES) {
      const lash = add(parent, hair, dark, 0.185 * side, H + up, R - 0.055, false);
      lash.rotation.set(0, 0.5 * side, tilt * side);
    }
  }
  add(parent, ball(fem ? 0.036 : 0.042, 14, 10), skin, 0, H - 0.045, R + 0.005, false);
  if (look.beard !== 'cheia') {
    const lips = smooth(fem ? 0xc8505a : 0x7a3a2a);
    add(parent, smileShape(fem ? 0.045 : 0.052), lips, 0, H - 0.13, R - 0.025, false);
  }

  const hair = hairMat(look.hair);
  addHair(parent, look, H, look.hat !== 'nada', hair);
  addBeard(parent, look, H, hair);
  return { olhos, brilhos, hat: addHat(parent, look, H) };
}

/** Builds only the head of a look, centred on the origin, for the character creator's pictures of hats and hair. */
export function headModel(look?: Partial<Look>): Group {
  const root = new Group();
  return mergeModel({ root, ...addHead(root, { ...LOOK0, ...look }, 0) }).root;
}
