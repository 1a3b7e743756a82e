import {
  type BufferGeometry,
  DoubleSide,
  Group,
  type Material,
  Mesh,
  type MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
} from 'three';
import { add, addGroup } from '../../../engine/core/meshes';
import {
  ball,
  gCyl,
  latheGeometry,
  moveVertices,
  sharedGeometry,
  torusGeometry,
} from '../../../engine/core/shapes';
import { roundedBox } from '../../../engine/models/animal-parts';
import { createHauntMaterial } from '../../../engine/models/haunts/parts';
import { addHead } from '../../../engine/models/head';
import { LOOK0 } from '../../../engine/models/look';
import { blRig } from '../../../engine/models/merge';
import type { AnimalRig } from '../../../engine/models/rigs';

/** Model of the Saci, who has one leg, a whirlwind around his foot (`rede`) and a pipe. */
export type SaciRig = AnimalRig & { arms: Object3D[]; rede: Group; pipe: Group };

const SKIN_COLOUR = 0x6b4028;

/** Returns the geometry of a soft cap whose tip hangs to the side. */
const capGeometry = () =>
  sharedGeometry('gorro do saci', () => {
    const outline = [
      [0.3, -0.02],
      [0.305, 0.06],
      [0.29, 0.12],
      [0.265, 0.18],
      [0.23, 0.24],
      [0.19, 0.3],
      [0.15, 0.36],
      [0.11, 0.42],
      [0.07, 0.48],
      [0.04, 0.53],
      [0.001, 0.56],
    ] as const;
    const felt = moveVertices(latheGeometry(outline, 22), (point) => {
      const heightAboveRim = Math.max(0, point.y - 0.16);
      point.x += 2.1 * heightAboveRim ** 2;
      point.y -= 1.15 * heightAboveRim ** 2;
      point.z -= 0.5 * heightAboveRim ** 2;
    });
    felt.computeVertexNormals();
    return felt;
  });

/** Returns the geometry of a band of dust that winds upwards and outwards, thin at both ends. */
const whirlwindGeometry = () =>
  sharedGeometry('redemoinho', () => {
    const band = moveVertices(new PlaneGeometry(1, 1, 30, 2), (point) => {
      const progress = point.x + 0.5;
      const offsetFromMiddle = 0.34 * Math.sin(Math.PI * progress) ** 0.6 * point.y;
      const angle = 1.4 * Math.PI * progress;
      const radius = 0.24 + 0.5 * progress + 0.5 * offsetFromMiddle;
      point.set(
        radius * Math.sin(angle),
        0.1 + 0.55 * progress + offsetFromMiddle,
        radius * Math.cos(angle),
      );
    });
    band.computeVertexNormals();
    return band;
  });

/** Builds the Saci. `arms` holds the left arm, then the right one, which holds the rope. */
export const buildSaci = (): SaciRig =>
  blRig('saci', (): SaciRig => {
    const skin = createHauntMaterial(SKIN_COLOUR);
    const red = createHauntMaterial(0xc8302a);
    const darkRed = createHauntMaterial(0x9a2320);
    const white = createHauntMaterial(0xf7efe0);
    const wood = createHauntMaterial(0x5a3420);
    const root = new Group();
    const body = addGroup(root);

    add(body, roundedBox(0.36, 0.36, 0.24, 0.11), skin, 0, 0.83, 0);
    add(body, ball(0.018, 8, 6), createHauntMaterial(0x4a2a1a), 0, 0.74, 0.122, false);
    add(body, roundedBox(0.39, 0.22, 0.27, 0.09), red, 0, 0.6, 0);
    add(body, roundedBox(0.375, 0.05, 0.255, 0.02), darkRed, 0, 0.69, 0, false);
    add(body, gCyl(0.07, 0.08, 0.1, 12), skin, 0, 1.04, 0);

    const head = addGroup(body, [0, 1.06, 0]);
    const face = new Group();
    face.scale.setScalar(0.86);
    addHead(
      face,
      { ...LOOK0, skin: SKIN_COLOUR, hair: 0x1a110c, hairS: 'curto', hat: 'nada', beard: 'nada' },
      0.32,
    );
    replaceMaterial(face, SKIN_COLOUR, skin);
    replaceMaterial(face, 0xf29a9a, createHauntMaterial(0x9a5540));
    head.add(face);
    const hat = addGroup(head, [0, 0.39, -0.015], [-0.16, 0, 0]);
    add(hat, capGeometry(), red);
    add(hat, torusGeometry(0.29, 0.045, 22), darkRed, 0, 0.005, 0, false).rotation.x = Math.PI / 2;
    add(hat, ball(0.065, 12, 10), white, 0.34, 0.4, -0.08);

    // a grin, and the pipe in the corner of the mouth
    const grin = add(head, ball(0.075, 14, 10), white, 0, 0.158, 0.27, false);
    grin.scale.set(1, 0.42, 0.5);
    add(head, ball(0.08, 14, 8), createHauntMaterial(0x8a3a30), 0, 0.15, 0.266, false).scale.set(
      1.05,
      0.5,
      0.45,
    );
    const pipe = addGroup(head, [0.07, 0.15, 0.28], [0.05, 0.5, 0]);
    const stem = add(pipe, gCyl(0.014, 0.014, 0.2, 8), wood, 0, -0.01, 0.1, false);
    stem.rotation.x = Math.PI / 2;
    add(pipe, gCyl(0.045, 0.035, 0.09, 12), wood, 0, 0.02, 0.21);
    add(
      pipe,
      gCyl(0.032, 0.032, 0.01, 12),
      createHauntMaterial(0xff8a2a, { emissive: 0xff5a10 }),
      0,
      0.066,
      0.21,
      false,
    );

    const arms = [1, -1].map((side) => {
      const pivot = addGroup(body, [0.21 * side, 0.96, 0], [0, 0, 0.22 * side]);
      add(pivot, ball(0.075, 12, 10), skin);
      add(pivot, gCyl(0.066, 0.056, 0.3, 12), skin, 0, -0.15, 0);
      add(pivot, ball(0.068, 12, 10), skin, 0, -0.33, 0.01);
      return pivot;
    });

    const hip = addGroup(body, [0, 0.54, 0]);
    add(hip, gCyl(0.115, 0.125, 0.16, 14), red, 0, -0.06, 0);
    add(hip, gCyl(0.088, 0.07, 0.34, 14), skin, 0, -0.27, 0);
    add(hip, ball(0.09, 14, 10), skin, 0, -0.475, 0.045).scale.set(0.95, 0.62, 1.5);

    const whirlwind = addGroup(root);
    for (const [i, opacity] of [0.8, 0.68, 0.56].entries()) {
      const dust = createHauntMaterial(0xf3e4c2, {
        emissive: 0xd9c49a,
        emissiveIntensity: 0.35,
        transparent: true,
        opacity,
        depthWrite: false,
        side: DoubleSide,
        roughness: 1,
      });
      const band = add(whirlwind, whirlwindGeometry(), dust, 0, 0.03 + 0.05 * i, 0, false);
      band.rotation.y = (i * 2 * Math.PI) / 3;
      band.scale.setScalar(1 - 0.12 * i);
    }
    return {
      root,
      body,
      head,
      legs: [hip],
      arms,
      rede: whirlwind,
      pipe,
      skinMaterial: skin,
      lean: 0.12,
    };
  });

/**
 * Replaces the material of all parts that have the old colour. The Saci's head is built like a player's, so it gets his
 * skin afterwards.
 */
function replaceMaterial(model: Object3D, oldColour: number, newMaterial: MeshStandardMaterial) {
  model.traverse((part) => {
    if (!(part instanceof Mesh)) return;
    const mesh = part as Mesh<BufferGeometry, Material & { color?: { getHex(): number } }>;
    if (mesh.material.color?.getHex() === oldColour) part.material = newMaterial;
  });
}
