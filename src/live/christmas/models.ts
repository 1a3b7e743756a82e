import {
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  IcosahedronGeometry,
  Plane,
  Vector3,
} from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { ball, gBox, gCone, gCyl, gIco, gTorus, sharedGeometry } from '../../engine/core/shapes';
import { addBeard } from '../../engine/models/hair';
import { HEAD_NECK, HEAD_R, HEAD_Y, LOOK0, type Look } from '../../engine/models/look';
import { mergeModel } from '../../engine/models/merge';
import { bright, smooth } from '../../engine/models/palette';
import { buildWorker } from '../../engine/models/worker';

const clothMaterials = once(() => ({ red: smooth(0xc8262c), white: smooth(0xf7f3ea) }));

/** Creates a red hat with a pompom. `H`: height of the head's centre, in metres. */
export const natalGorro = (H: number): Group => {
  const { red, white } = clothMaterials();
  const hat = new Group();
  hat.position.set(0, H + 0.5 * HEAD_R, -0.02);
  hat.rotation.x = -0.12;
  add(hat, gTorus(0.98 * HEAD_R, 0.06, 18), white).rotation.x = Math.PI / 2;
  add(hat, gCyl(0.3 * HEAD_R, 1.04 * HEAD_R, 0.36, 16), red, 0, 0.18);
  const tip = addGroup(hat, [0, 0.34, 0], [0, 0, -1.05]);
  add(tip, gCone(0.3 * HEAD_R, 0.34, 12), red, 0, 0.15);
  add(tip, gIco(0.075, 2), white, 0, 0.33);
  return mergeModel(hat);
};

const around = (angle: number, r: number, y: number) =>
  [r * Math.cos(angle), y, r * Math.sin(angle)] as const;

const PRESENTS = [
  [0.9, 0.25, 0xd8343a, 0xffd23a],
  [-0.8, 0.55, 0x2f8a46, 0xffffff],
  [0.2, -1, 0xf7f3ea, 0xd8343a],
  [-0.4, 1, 0xffd23a, 0xd8343a],
] as const;

/** Radius, height, and height of the centre of each tier of the big pine, in metres. */
const PINE_TIERS = [
  [1.9, 1.7, 1.25],
  [1.5, 1.5, 2.25],
  [1.05, 1.3, 3.15],
  [0.6, 1, 3.9],
] as const;

/** Returns the pine's radius at a height, in metres. */
export const pineRadiusAt = (at: number): number =>
  Math.max(0, ...PINE_TIERS.map(([r, h, y]) => (at < y - h / 2 ? 0 : r * (0.5 - (at - y) / h))));

const gold = once(() =>
  smooth(0xa86c0c, { emissive: 0xffb21e, emissiveIntensity: 0.7, flatShading: true }),
);

/** Creates a star with twelve points in all directions, so that it looks like a star from every side. */
const starShape = () =>
  sharedGeometry('natal estrela', () => {
    const faces = new IcosahedronGeometry(0.62).getAttribute('position');
    const corners: number[] = [];
    for (let i = 0; i < faces.count; i += 3) {
      const face = [0, 1, 2].map((k) => new Vector3().fromBufferAttribute(faces, i + k));
      const dent = face.reduce((sum, tip) => sum.add(tip), new Vector3()).multiplyScalar(0.2);
      for (const [k, tip] of face.entries()) {
        // the next dent is this one mirrored at the edge between them
        const edge = new Plane().setFromCoplanarPoints(
          new Vector3(),
          tip,
          face[(k + 1) % 3] ?? tip,
        );
        const next = dent.clone().reflect(edge.normal);
        corners.push(...tip.toArray(), ...next.toArray(), ...dent.toArray());
      }
    }
    const shape = new BufferGeometry().setAttribute(
      'position',
      new Float32BufferAttribute(corners, 3),
    );
    shape.computeVertexNormals();
    return shape;
  });

/** Creates the big pine with its baubles and presents. The star is a part of its own, because it turns. */
export const natalPinheirao = () => {
  const group = new Group();
  add(group, gCyl(0.22, 0.28, 0.9, 8), smooth(0x6b4a2f), 0, 0.45);
  const needles = [smooth(0x2f7a3a), smooth(0x24632e)];
  for (const [i, [r, h, y]] of PINE_TIERS.entries()) {
    const green = needles[i % 2];
    if (green) add(group, gCone(r, h, 14), green, 0, y);
  }
  const balls = [0xd8343a, 0xffc93a, 0xd8343a, 0xf7f3ea].map((c) => smooth(c, { roughness: 0.3 }));
  for (let k = 0; k < 24; k++) {
    const ball = balls[k % 4];
    const y = 0.6 + 3.2 * (k / 24) ** 1.3; // more baubles where the pine is wide
    if (ball) add(group, gIco(0.11, 1), ball, ...around(2.4 * k, pineRadiusAt(y) + 0.05, y));
  }
  for (const [px, pz, paper, ribbon] of PRESENTS) {
    const b = 0.32 + 0.07 * (Math.abs(7 * px + 3 * pz) % 3);
    const one = addGroup(group, [1.6 * px, 0, 1.6 * pz], [0, 2 * px, 0]);
    const band = smooth(ribbon);
    add(one, gBox(1.3 * b, b, 1.3 * b), smooth(paper), 0, b / 2);
    add(one, gBox(1.32 * b, 1.02 * b, 0.07), band, 0, b / 2);
    add(one, gBox(0.07, 1.02 * b, 1.32 * b), band, 0, b / 2);
    add(one, gIco(0.08, 1), band, 0, b + 0.05);
  }
  const star = add(group, starShape(), gold(), 0, 4.8);
  return mergeModel({ group, star });
};

/** Creates Santa with his sack. */
export function natalNoel() {
  const white = 0xffffff;
  const look: Partial<Look> = {
    body: 'm',
    skin: 0xf6d2b0,
    hair: white,
    hairS: 'curto',
    shirt: 0xc8262c,
    pants: 0xc8262c,
    bottom: 'calca',
    hat: 'nenhum',
    boots: 0x1e1a18,
  };
  const rig = buildWorker(0, look);
  const { root, body, head } = rig;
  const { red, white: fur } = clothMaterials();
  const dark = smooth(0x1e1a18);
  add(body, ball(0.43), red, 0, 0.99).scale.y = 0.92; // Santa's belly
  add(body, gCyl(0.4, 0.44, 0.2, 18), red, 0, 0.85);
  add(body, gCyl(0.44, 0.44, 0.12, 18), dark, 0, 1);
  add(body, gBox(0.16, 0.14, 0.04), smooth(0xe8b83a), 0, 1, 0.44);
  add(body, gCyl(0.46, 0.46, 0.08, 18), fur, 0, 0.76);
  const H = HEAD_Y - HEAD_NECK;
  head.add(natalGorro(H));
  // bright enough to look white in the shade of the hat
  addBeard(head, { ...LOOK0, beard: 'cheia' }, H, bright(0xf7f3ea, 0.35, { side: DoubleSide }));
  const sack = addGroup(root, [-0.66, 0, -0.25]);
  const linen = smooth(0x8a5a33);
  add(sack, gIco(0.42, 2), linen, 0, 0.45).scale.y = 1.15;
  add(sack, gCone(0.2, 0.3, 10), linen, 0, 1.02).rotation.x = Math.PI;
  add(sack, gTorus(0.1, 0.03, 12), smooth(0xe8b83a), 0, 0.93).rotation.x = Math.PI / 2;
  root.scale.setScalar(1.08);
  return rig;
}
