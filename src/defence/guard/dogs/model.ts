import { Group, type Object3D } from 'three';
import { add, addGroup } from '../../../engine/core/meshes';
import { ball, torusGeometry } from '../../../engine/core/shapes';
import { addFourLegs, animalMats, cuteEye, roundedBox } from '../../../engine/models/animal-parts';
import { blRig } from '../../../engine/models/merge';
import { darker, smooth } from '../../../engine/models/palette';

/** Colours of the coats: the fur, and the belly, muzzle and paws. */
export const CAO_CORES = [
  [0xc98a4b, 0xf2d9b0],
  [0x3a3330, 0xd9cfc0],
  [0xf2efe6, 0x8a5a33],
  [0x8a5a33, 0xf2efe6],
  [0xd9a066, 0x5a3a22],
] as const;
const WHITE_COAT = 0xf2efe6;

/** The moving parts of a dog's model. */
export interface DogRig {
  root: Group;
  /** parent of all other parts; lowered and tilted when the dog lies or sits */
  body: Group;
  /** can bend to the ground; parent of the head */
  neck: Group;
  head: Group;
  /** flattened while the dog sleeps */
  eyes: Group;
  /** children of the head; the ear at +x comes first */
  ears: [Group, Group];
  tail: Group;
  /** the two front legs, then the two back legs; of each pair, the leg at +x comes first */
  legs: Object3D[];
}

/** Position of the head on the neck. */
export const HEAD_OFFSET_Y = 0.2;
export const HEAD_OFFSET_Z = 0.17;
const HIP_HEIGHT = 0.38;
/** Angle of the tail when the dog stands. */
export const TAIL_ANGLE = 0.7;

/** Builds a dog. `coatNumber` is an index in `CAO_CORES`. Any other integer, as in a saved game, also gives a coat. */
export function caoModelo(coatNumber = 0): DogRig {
  const validCoatIndex = Math.abs(Math.trunc(coatNumber)) % CAO_CORES.length;
  const [furColour, paleColour] = CAO_CORES[validCoatIndex] ?? CAO_CORES[0];
  return blRig(`cachorro ${validCoatIndex}`, (): DogRig => {
    const materials = animalMats();
    const fur = smooth(furColour);
    const lightFur = smooth(paleColour);
    const darkFur = smooth(furColour === WHITE_COAT ? paleColour : darker(furColour, 0.55));
    const collarMaterial = smooth(0xc0392b, { roughness: 0.5 });
    const root = new Group();
    const body = addGroup(root);

    add(body, roundedBox(0.34, 0.32, 0.72, 0.14), fur, 0, 0.52, 0);
    add(body, ball(0.2, 16, 12), fur, 0, 0.54, 0.2).scale.set(0.92, 0.95, 1);
    add(body, roundedBox(0.26, 0.1, 0.56, 0.05), lightFur, 0, 0.375, 0.02, false);
    add(body, ball(0.12, 14, 10), lightFur, 0, 0.5, 0.315, false).scale.set(0.95, 1.25, 0.75);
    const neck = addGroup(body, [0, 0.6, 0.25]);
    add(neck, roundedBox(0.21, 0.32, 0.22, 0.09), fur, 0, 0.07, 0.05).rotation.x = 0.45;
    const collar = add(neck, torusGeometry(0.125, 0.026, 18), collarMaterial, 0, 0.1, 0.085, false);
    collar.rotation.x = Math.PI / 2 + 0.45;
    add(neck, ball(0.032, 10, 8), smooth(0xf2c230, { metalness: 0.4 }), 0, 0.02, 0.205, false);

    const head = addGroup(neck, [0, HEAD_OFFSET_Y, HEAD_OFFSET_Z]);
    add(head, roundedBox(0.3, 0.28, 0.3, 0.12), fur, 0, 0.02, 0.04);
    add(head, roundedBox(0.19, 0.14, 0.2, 0.065), lightFur, 0, -0.045, 0.22);
    add(head, ball(0.042, 12, 8), materials.eye, 0, 0.012, 0.322, false).scale.set(1.2, 0.85, 0.8);
    const tongue = add(
      head,
      roundedBox(0.07, 0.02, 0.09, 0.01),
      materials.pink,
      0,
      -0.12,
      0.27,
      false,
    );
    tongue.rotation.x = 0.35;
    const eyes = addGroup(head, [0, 0.065, 0]);
    for (const side of [1, -1]) {
      cuteEye(eyes, 0.083 * side, 0, 0.18, 0.033, side);
      add(head, ball(0.024, 8, 6), lightFur, 0.083 * side, 0.125, 0.172, false).scale.set(
        1.3,
        0.7,
        0.6,
      );
    }
    const createEar = (side: number) => {
      const earGroup = addGroup(head, [0.125 * side, 0.14, 0.02], [0, 0, 0.35 * side]);
      const flap = add(earGroup, ball(0.105, 14, 10), darkFur, 0.012 * side, -0.085, 0.005);
      flap.scale.set(0.34, 1.1, 0.75);
      flap.rotation.x = -0.2;
      return earGroup;
    };
    const ears: DogRig['ears'] = [createEar(1), createEar(-1)];

    const tail = addGroup(body, [0, 0.62, -0.33], [TAIL_ANGLE, 0, 0]);
    add(tail, roundedBox(0.065, 0.065, 0.3, 0.03), fur, 0, 0, -0.13);
    add(tail, ball(0.045, 10, 8), lightFur, 0, 0, -0.28, false).scale.z = 1.4;

    const legs = addFourLegs(body, [0.11, HIP_HEIGHT, 0.25], (hip) => {
      const isBackLeg = hip.position.z < 0;
      const thigh = add(hip, ball(0.1, 12, 10), fur, 0, 0.03, isBackLeg ? 0.02 : -0.01);
      thigh.scale.set(0.72, isBackLeg ? 1.45 : 1.2, isBackLeg ? 1.35 : 1);
      add(hip, roundedBox(0.112, 0.36, 0.122, 0.045), fur, 0, -0.16, 0);
      add(hip, roundedBox(0.13, 0.08, 0.165, 0.035), lightFur, 0, -0.342, 0.02, false);
    });
    return { root, body, neck, head, eyes, ears, tail, legs };
  });
}
