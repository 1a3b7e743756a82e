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
import {
  ball,
  gBox,
  gCone,
  gCyl,
  gIco,
  sharedGeometry,
  torusGeometry,
} from '../../engine/core/shapes';
import { addBeard } from '../../engine/models/hair';
import { HEAD_NECK, HEAD_R, HEAD_Y, LOOK0, type Look } from '../../engine/models/look';
import { mergeModel } from '../../engine/models/merge';
import { brightMat, smooth } from '../../engine/models/palette';
import { buildWorker } from '../../engine/models/worker';

const clothMaterials = once(() => ({
  redCloth: smooth(0xc8262c),
  whiteCloth: smooth(0xf7f3ea),
}));

/** Creates a red hat with a pompom, for a head whose centre is at the height `headCentreY`, in metres. */
export const natalGorro = (headCentreY: number): Group => {
  const { redCloth, whiteCloth } = clothMaterials();
  const hat = new Group();
  hat.position.set(0, headCentreY + 0.5 * HEAD_R, -0.02);
  hat.rotation.x = -0.12;
  add(hat, torusGeometry(0.98 * HEAD_R, 0.06, 18), whiteCloth).rotation.x = Math.PI / 2;
  add(hat, gCyl(0.3 * HEAD_R, 1.04 * HEAD_R, 0.36, 16), redCloth, 0, 0.18);
  const hatTip = addGroup(hat, [0, 0.34, 0], [0, 0, -1.05]);
  add(hatTip, gCone(0.3 * HEAD_R, 0.34, 12), redCloth, 0, 0.15);
  add(hatTip, gIco(0.075, 2), whiteCloth, 0, 0.33);
  return mergeModel(hat);
};

const pointAround = (angle: number, radius: number, y: number) =>
  [radius * Math.cos(angle), y, radius * Math.sin(angle)] as const;

/** Position (x, z) and colours (paper, ribbon) of each present under the pine. */
const PRESENTS = [
  [0.9, 0.25, 0xd8343a, 0xffd23a],
  [-0.8, 0.55, 0x2f8a46, 0xffffff],
  [0.2, -1, 0xf7f3ea, 0xd8343a],
  [-0.4, 1, 0xffd23a, 0xd8343a],
] as const;

/** The tiers of the big pine, from the lowest: radius at the bottom, height, and y of the centre, in metres. */
const PINE_TIERS = [
  [1.9, 1.7, 1.25],
  [1.5, 1.5, 2.25],
  [1.05, 1.3, 3.15],
  [0.6, 1, 3.9],
] as const;

/** Returns the pine's radius at the height `targetY`, both in metres. */
export const pineRadiusAt = (targetY: number): number =>
  Math.max(
    0,
    ...PINE_TIERS.map(([radius, height, centreY]) =>
      targetY < centreY - height / 2 ? 0 : radius * (0.5 - (targetY - centreY) / height),
    ),
  );

const goldMaterial = once(() =>
  smooth(0xa86c0c, { emissive: 0xffb21e, emissiveIntensity: 0.7, flatShading: true }),
);

/** Creates a star whose twelve points stick out in all directions, so that it looks like a star from every side. */
const createStarGeometry = () =>
  sharedGeometry('natal estrela', () => {
    const facePositions = new IcosahedronGeometry(0.62).getAttribute('position');
    const corners: number[] = [];
    for (let i = 0; i < facePositions.count; i += 3) {
      const faceCorners = [0, 1, 2].map((offset) =>
        new Vector3().fromBufferAttribute(facePositions, i + offset),
      );
      // push the middle of the face towards the star's centre, so that the face's corners stick out as points
      const dent = faceCorners
        .reduce((sum, corner) => sum.add(corner), new Vector3())
        .multiplyScalar(0.2);
      for (const [cornerIndex, corner] of faceCorners.entries()) {
        // the dent in the neighbouring face is this one, mirrored at the edge between the two faces
        const edgePlane = new Plane().setFromCoplanarPoints(
          new Vector3(),
          corner,
          faceCorners[(cornerIndex + 1) % 3] ?? corner,
        );
        const neighbourDent = dent.clone().reflect(edgePlane.normal);
        corners.push(...corner.toArray(), ...neighbourDent.toArray(), ...dent.toArray());
      }
    }
    const geometry = new BufferGeometry().setAttribute(
      'position',
      new Float32BufferAttribute(corners, 3),
    );
    geometry.computeVertexNormals();
    return geometry;
  });

/** Creates the big pine with its baubles and presents. The star stays a separate mesh, because it turns. */
export const natalPinheirao = () => {
  const group = new Group();
  add(group, gCyl(0.22, 0.28, 0.9, 8), smooth(0x6b4a2f), 0, 0.45);
  const needleMaterials = [smooth(0x2f7a3a), smooth(0x24632e)];
  for (const [i, [radius, height, centreY]] of PINE_TIERS.entries()) {
    const needleMaterial = needleMaterials[i % 2];
    if (needleMaterial) add(group, gCone(radius, height, 14), needleMaterial, 0, centreY);
  }
  const baubleMaterials = [0xd8343a, 0xffc93a, 0xd8343a, 0xf7f3ea].map((c) =>
    smooth(c, { roughness: 0.3 }),
  );
  for (let baubleIndex = 0; baubleIndex < 24; baubleIndex++) {
    const baubleMaterial = baubleMaterials[baubleIndex % 4];
    const y = 0.6 + 3.2 * (baubleIndex / 24) ** 1.3; // more baubles where the pine is wide
    if (baubleMaterial)
      add(
        group,
        gIco(0.11, 1),
        baubleMaterial,
        ...pointAround(2.4 * baubleIndex, pineRadiusAt(y) + 0.05, y),
      );
  }
  for (const [x, z, paperColour, ribbonColour] of PRESENTS) {
    const size = 0.32 + 0.07 * (Math.abs(7 * x + 3 * z) % 3);
    const present = addGroup(group, [1.6 * x, 0, 1.6 * z], [0, 2 * x, 0]);
    const ribbonMaterial = smooth(ribbonColour);
    add(present, gBox(1.3 * size, size, 1.3 * size), smooth(paperColour), 0, size / 2);
    add(present, gBox(1.32 * size, 1.02 * size, 0.07), ribbonMaterial, 0, size / 2);
    add(present, gBox(0.07, 1.02 * size, 1.32 * size), ribbonMaterial, 0, size / 2);
    add(present, gIco(0.08, 1), ribbonMaterial, 0, size + 0.05);
  }
  const star = add(group, createStarGeometry(), goldMaterial(), 0, 4.8);
  return mergeModel({ group, star });
};

/** Creates Santa with his sack. */
export function natalNoel() {
  const hairColour = 0xffffff;
  const look: Partial<Look> = {
    body: 'm',
    skin: 0xf6d2b0,
    hair: hairColour,
    hairS: 'curto',
    shirt: 0xc8262c,
    pants: 0xc8262c,
    bottom: 'calca',
    hat: 'nenhum',
    boots: 0x1e1a18,
  };
  const rig = buildWorker(0, look);
  const { root, body, head } = rig;
  const { redCloth, whiteCloth } = clothMaterials();
  const beltMaterial = smooth(0x1e1a18);
  add(body, ball(0.43), redCloth, 0, 0.99).scale.y = 0.92; // Santa's belly
  add(body, gCyl(0.4, 0.44, 0.2, 18), redCloth, 0, 0.85);
  add(body, gCyl(0.44, 0.44, 0.12, 18), beltMaterial, 0, 1);
  add(body, gBox(0.16, 0.14, 0.04), smooth(0xe8b83a), 0, 1, 0.44);
  add(body, gCyl(0.46, 0.46, 0.08, 18), whiteCloth, 0, 0.76);
  const headCentreY = HEAD_Y - HEAD_NECK;
  head.add(natalGorro(headCentreY));
  // bright enough to look white in the shade of the hat
  addBeard(
    head,
    { ...LOOK0, beard: 'cheia' },
    headCentreY,
    brightMat(0xf7f3ea, 0.35, { side: DoubleSide }),
  );
  const sack = addGroup(root, [-0.66, 0, -0.25]);
  const sackMaterial = smooth(0x8a5a33);
  add(sack, gIco(0.42, 2), sackMaterial, 0, 0.45).scale.y = 1.15;
  add(sack, gCone(0.2, 0.3, 10), sackMaterial, 0, 1.02).rotation.x = Math.PI;
  add(sack, torusGeometry(0.1, 0.03, 12), smooth(0xe8b83a), 0, 0.93).rotation.x = Math.PI / 2;
  root.scale.setScalar(1.08);
  return rig;
}
