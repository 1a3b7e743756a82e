import { Group } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { ball, gCone, gCyl } from '../../engine/core/shapes';
import { animalMats, cuteEye, roundedBox } from '../../engine/models/animal-parts';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import type { AnimalRig } from '../../engine/models/rigs';

/** Colour of the chicks, by kind; yellow for others. */
const CHICK_COLORS: Record<string, number> = { codorna: 0xc9a468, pato: 0xffe066, peru: 0xb89a70 };
/** Size of a chick, compared with a hen; 0.52 for other kinds. */
const CHICK_SIZES: Record<string, number> = { codorna: 0.4, peru: 0.62 };

/** Builds the chick of a bird: as large as a hen, so that the hen's walk animation fits, and then scaled down. */
export const buildChick = (type: string): AnimalRig =>
  blRig(`pintinho ${type}`, (): AnimalRig => {
    const materials = animalMats();
    const plumage = smooth(CHICK_COLORS[type] ?? 0xffd84a, { roughness: 0.95 });
    const root = new Group();
    const body = addGroup(addGroup(root, undefined, undefined, CHICK_SIZES[type] ?? 0.52));

    add(body, ball(0.26), plumage, 0, 0.38, 0).scale.set(1, 0.92, 1.1);
    for (const side of [1, -1]) {
      const wing = add(body, ball(0.12, 12, 10), plumage, 0.23 * side, 0.4, 0);
      wing.scale.set(0.4, 0.6, 1);
      wing.rotation.z = 0.25 * side;
    }
    add(body, gCone(0.06, 0.14, 8), plumage, 0, 0.46, -0.29).rotation.x = -1;

    const head = addGroup(body, [0, 0.66, 0.24]);
    add(head, ball(0.2), plumage);
    if (type === 'pato')
      add(head, roundedBox(0.15, 0.045, 0.16, 0.02), materials.orange, 0, -0.03, 0.22, false);
    else
      add(head, gCone(0.045, 0.1, 10), materials.orange, 0, -0.02, 0.23, false).rotation.x =
        Math.PI / 2;
    for (const side of [1, -1]) cuteEye(head, 0.1 * side, 0.04, 0.165, 0.03, side);

    const legs = [1, -1].map((side) => {
      const leg = addGroup(body, [0.09 * side, 0.12, 0]);
      add(leg, gCyl(0.022, 0.02, 0.2, 8), materials.orange);
      add(leg, ball(0.055, 12, 8), materials.orange, 0, -0.095, 0.03, false).scale.set(
        0.95,
        0.3,
        1.35,
      );
      return leg;
    });
    return { root, body, head, legs };
  });
