import { CapsuleGeometry, Group, type Mesh, TorusGeometry } from 'three';
import { add } from '../core/meshes';
import { ball, gBox, moveVertices, sharedGeometry } from '../core/shapes';
import { addBeard, addHair, hairMat } from './hair';
import { addHat } from './hats';
import { HEAD_R, LOOK0, type Look } from './look';
import { mergeModel } from './merge';
import { brightMat, darker, smooth } from './palette';

/** Vertical scale of an open eye; blinking reduces it. */
const OPEN_EYE_SCALE = 1.35;

/** The two lashes of a woman's eye: height above the head's centre, and slant in radians. */
const LASHES = [
  [0.05, 0.55],
  [0.022, 0.2],
] as const;

/** Returns a smiling mouth: the lower half of a ring that gets thinner toward its corners. */
const smileGeometry = (mouthRadius: number) =>
  sharedGeometry(`smile ${mouthRadius}`, () => {
    const ring = new TorusGeometry(mouthRadius, 0.012, 5, 10, Math.PI).rotateZ(Math.PI);
    return moveVertices(ring, (point) => {
      const distance = Math.hypot(point.x, point.y);
      const thickness = Math.min(1, 0.3 - (1.6 * point.y) / distance);
      const factor = (mouthRadius + (distance - mouthRadius) * thickness) / distance;
      point.set(point.x * factor, point.y * factor, point.z * thickness);
    });
  });

const browGeometry = () =>
  sharedGeometry('brow', () => new CapsuleGeometry(0.014, 0.082, 4, 8).rotateZ(Math.PI / 2));

/** Adds a head with its centre at height `headY`. Returns its eyes, their highlights and its hat. */
export function addHead(parent: Group, look: Look, headY: number) {
  const isFemale = look.body === 'f';
  const skin = brightMat(look.skin, 0.1);
  const darkMaterial = smooth(0x2a1d14, { roughness: 0.35 });
  const highlightMaterial = smooth(0xffffff, { emissive: 0xffffff, emissiveIntensity: 0.5 });
  const browMaterial = smooth(darker(look.hair, 0.85));
  const cheekMaterial = smooth(0xf29a9a, {
    transparent: true,
    opacity: 0.55,
    depthWrite: false,
  });
  const eyes: Mesh[] = [];
  const eyeHighlights: Mesh[] = [];

  add(parent, ball(HEAD_R, 30, 22), skin, 0, headY, 0);
  // long hair falls over the ears
  const earX = HEAD_R - (look.hairS === 'comprido' ? 0.04 : 0.01);
  for (const side of [1, -1]) {
    const ear = add(parent, ball(0.075, 14, 10), skin, earX * side, headY - 0.03, 0, false);
    ear.scale.set(0.55, 1, 0.9);

    const eye = add(
      parent,
      ball(0.048, 16, 12),
      darkMaterial,
      0.13 * side,
      headY + 0.01,
      HEAD_R - 0.035,
      false,
    );
    eye.scale.set(1, OPEN_EYE_SCALE, 0.55);
    eye.userData.open = OPEN_EYE_SCALE;
    eyes.push(eye);
    const highlightX = 0.13 * side + 0.014;
    eyeHighlights.push(
      add(
        parent,
        ball(0.016, 8, 6),
        highlightMaterial,
        highlightX,
        headY + 0.04,
        HEAD_R - 0.01,
        false,
      ),
    );

    const eyebrow = add(
      parent,
      browGeometry(),
      browMaterial,
      0.13 * side,
      headY + 0.115,
      HEAD_R - 0.05,
      false,
    );
    eyebrow.rotation.set(-0.3, 0, -0.12 * side);
    if (isFemale) eyebrow.scale.y = 0.7;

    const blush = add(
      parent,
      ball(0.055, 14, 10),
      cheekMaterial,
      0.21 * side,
      headY - 0.085,
      HEAD_R - 0.09,
      false,
    );
    blush.scale.set(1, 0.7, 0.45);

    if (!isFemale) continue;
    const lashGeometry = gBox(0.045, 0.011, 0.012);
    for (const [lashY, tilt] of LASHES) {
      const lash = add(
        parent,
        lashGeometry,
        darkMaterial,
        0.185 * side,
        headY + lashY,
        HEAD_R - 0.055,
        false,
      );
      lash.rotation.set(0, 0.5 * side, tilt * side);
    }
  }
  add(
    parent,
    ball(isFemale ? 0.036 : 0.042, 14, 10),
    skin,
    0,
    headY - 0.045,
    HEAD_R + 0.005,
    false,
  );
  if (look.beard !== 'cheia') {
    const lips = smooth(isFemale ? 0xc8505a : 0x7a3a2a);
    add(
      parent,
      smileGeometry(isFemale ? 0.045 : 0.052),
      lips,
      0,
      headY - 0.13,
      HEAD_R - 0.025,
      false,
    );
  }

  const hairMaterial = hairMat(look.hair);
  addHair(parent, look, headY, look.hat !== 'nada', hairMaterial);
  addBeard(parent, look, headY, hairMaterial);
  return { eyes, eyeHighlights, hat: addHat(parent, look, headY) };
}

/** Builds only the head of a look, centred on the origin, for the character creator's pictures of hats and hair. */
export function headModel(look?: Partial<Look>): Group {
  const root = new Group();
  return mergeModel({ root, ...addHead(root, { ...LOOK0, ...look }, 0) }).root;
}
