import { Group } from 'three';
import { add, addGroup } from '../core/meshes';
import { ball, discGeo, gBox, gCone, gCyl, torusGeometry } from '../core/shapes';
import { addFourLegs, animalMats, animalModelKey, cuteEye, roundedBox } from './animal-parts';
import { blRig } from './merge';
import { smooth } from './palette';
import type { AnimalRig } from './rigs';

/** Black spots on the flat parts of the sides: height, position along the body, radius; in metres. */
const SPOTS_RIGHT = [
  [0.98, 0.36, 0.12],
  [0.87, 0.27, 0.09],
  [0.9, -0.22, 0.14],
  [1.0, -0.36, 0.1],
] as const;
const SPOTS_LEFT = [
  [0.93, 0.2, 0.14],
  [0.84, 0.34, 0.09],
  [0.97, -0.34, 0.12],
] as const;
/** Black spots on the back: position across the body, position along it, radius; in metres. */
const SPOTS_TOP = [
  [0.08, 0.3, 0.13],
  [-0.08, -0.12, 0.14],
  [0.1, -0.38, 0.1],
] as const;

/** Returns a cow. A bull has long horns, a hump and a nose ring, but no udder; a calf has neither horns nor udder. */
export const buildCow = (isMale = false, isYoung = false): AnimalRig =>
  blRig(animalModelKey('vaca', isMale && !isYoung, isYoung), (): AnimalRig => {
    const materials = animalMats();
    // the offset keeps the spots from flickering on the hide, which lies at the same depth
    const spotMaterial = smooth(0x2b2724, {
      polygonOffset: true,
      polygonOffsetFactor: -2,
      polygonOffsetUnits: -2,
    });
    const root = new Group();
    const body = addGroup(root);

    add(body, roundedBox(0.86, 0.7, 1.38, 0.16), materials.white, 0, 0.9, 0);
    const addSpot = (x: number, y: number, z: number, radius: number, angle: number) => {
      const disc = add(body, discGeo(), spotMaterial, x, y, z, false);
      disc.scale.set(radius, 1, radius * 1.15);
      disc.rotation.z = angle;
    };
    for (const [y, z, radius] of SPOTS_RIGHT) addSpot(0.431, y, z, radius, -Math.PI / 2);
    for (const [y, z, radius] of SPOTS_LEFT) addSpot(-0.431, y, z, radius, Math.PI / 2);
    for (const [x, z, radius] of SPOTS_TOP) addSpot(x, 1.251, z, radius, 0);

    if (!isMale && !isYoung) {
      add(body, ball(0.17, 16, 12), materials.pink, 0, 0.56, -0.26, false).scale.set(1, 0.75, 1.1);
      for (const x of [0.07, -0.07]) {
        for (const z of [-0.19, -0.33]) {
          add(body, gCyl(0.026, 0.02, 0.08, 8), materials.pink, x, 0.43, z, false);
        }
      }
    }
    const isBull = isMale && !isYoung;
    if (isBull) add(body, roundedBox(0.7, 0.34, 0.62, 0.16), materials.black, 0, 1.2, 0.36);

    const tail = addGroup(body, [0, 1.17, -0.7], [0.25, 0, 0]);
    add(tail, gCyl(0.026, 0.02, 0.5, 8), materials.white, 0, -0.25, 0);
    add(tail, ball(0.055, 12, 10), materials.black, 0, -0.54, 0, false).scale.y = 1.7;

    // its origin is at the neck, where it turns when the cow lowers its head to graze
    const head = addGroup(body, [0, 1.04, 0.64]);
    add(head, roundedBox(0.5, 0.46, 0.52, 0.14), materials.white, 0, 0.03, 0.21);
    add(head, roundedBox(0.44, 0.22, 0.2, 0.09), materials.pink, 0, -0.11, 0.5);
    for (const side of [1, -1]) {
      const nostril = add(
        head,
        ball(0.026, 10, 8),
        materials.black,
        0.09 * side,
        -0.08,
        0.595,
        false,
      );
      nostril.scale.set(0.8, 1.1, 0.4);
      cuteEye(head, 0.14 * side, 0.1, 0.465, 0.045, side);

      const ear = addGroup(head, [0.3 * side, 0.15, 0.12], [0, 0, -0.3 * side]);
      add(ear, ball(0.1, 14, 10), materials.white).scale.set(1.25, 0.62, 0.4);
      add(ear, ball(0.07, 12, 8), materials.pink, 0.005 * side, 0, 0.022, false).scale.set(
        1.2,
        0.55,
        0.4,
      );

      if (isYoung) continue;
      const horn = isBull
        ? add(head, gCone(0.06, 0.36, 10), materials.horn, 0.3 * side, 0.34, 0.14)
        : add(head, gCone(0.045, 0.17, 10), materials.horn, 0.15 * side, 0.3, 0.14, false);
      horn.rotation.z = (isBull ? -0.95 : -0.5) * side;
    }
    if (isBull) {
      const gold = smooth(0xe0b23a, { metalness: 0.4, roughness: 0.35 });
      add(head, torusGeometry(0.065, 0.016, 16), gold, 0, -0.17, 0.61, false).rotation.x = 0.25;
    }
    add(head, ball(0.1, 16, 12), materials.black, 0.14, 0.1, 0.435, false).scale.set(1, 1.15, 0.38);

    const legs = addFourLegs(body, [0.25, 0.58, 0.45], (hip) => {
      add(hip, roundedBox(0.21, 0.46, 0.21, 0.06), materials.white, 0, -0.23, 0);
      add(hip, gBox(0.22, 0.12, 0.22), materials.hoof, 0, -0.52, 0, false);
    });
    return { root, body, head, legs };
  });
