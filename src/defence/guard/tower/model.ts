import {
  type BufferGeometry,
  DoubleSide,
  Group,
  Mesh,
  MeshBasicMaterial,
  RingGeometry,
} from 'three';
import { add, addGroup, type Vec3 } from '../../../engine/core/meshes';
import { ball, gBox, gCone, gCyl, sharedGeometry } from '../../../engine/core/shapes';
import { blRig } from '../../../engine/models/merge';
import { mats, smooth } from '../../../engine/models/palette';

/** Colour of the roof by level. */
const ROOF_COLOURS = [0xb8432f, 0x5c9a3a, 0x3f6fa8];

/** Builds an alarm tower. `bell` is a separate part that swings about its z axis. */
export const torreModelo = (lvl: number) =>
  blRig(`torre de alerta ${lvl}`, () => {
    const materials = mats();
    const deckMaterial = smooth(0x9a6a3a);
    const roofMaterial = smooth(ROOF_COLOURS[lvl - 1] ?? 0xb8432f);
    const gold = smooth(0xf2c230, { metalness: 0.35, roughness: 0.4 });
    const group = new Group();

    const addBeam = (position: Vec3, length: number, rotation: Vec3, thickness = 0.07) => {
      add(group, gBox(length, thickness, thickness), materials.wood, ...position).rotation.set(
        ...rotation,
      );
    };
    for (const x of [-0.55, 0.55]) {
      for (const z of [-0.55, 0.55]) {
        add(group, gBox(0.14, 3.2, 0.14), materials.wood, x, 1.6, z);
        add(group, gBox(0.24, 0.14, 0.24), materials.iron, x, 0.07, z, false);
        add(group, gBox(0.1, 0.8, 0.1), materials.wood, x * 1.1, 3.62, z * 1.1);
      }
    }
    for (const sideOffset of [-0.55, 0.55]) {
      for (const y of [0.9, 2]) {
        addBeam([0, y, sideOffset], 1.2, [0, 0, 0]);
        addBeam([sideOffset, y, 0], 1.2, [0, Math.PI / 2, 0]);
      }
      // crossed braces
      for (const angle of [0.78, -0.78]) addBeam([0, 1.45, sideOffset], 1.5, [0, 0, angle], 0.05);
      for (const angle of [0.78, -0.78])
        addBeam([sideOffset, 2.6, 0], 1.45, [0, Math.PI / 2, angle], 0.05);
    }
    // ladder at the back
    for (const x of [-0.2, 0.2])
      add(group, gBox(0.06, 3.35, 0.06), materials.plank, x, 1.67, -0.72);
    for (let y = 0.3; y < 3.2; y += 0.36) {
      add(group, gBox(0.42, 0.05, 0.05), materials.plank, 0, y, -0.72, false);
    }

    add(group, gBox(1.4, 0.12, 1.4), deckMaterial, 0, 3.2, 0);
    for (const sideOffset of [-0.62, 0.62]) {
      addBeam([0, 3.58, sideOffset], 1.3, [0, 0, 0], 0.06);
      addBeam([sideOffset, 3.58, 0], 1.3, [0, Math.PI / 2, 0], 0.06);
    }
    for (const side of [1, -1]) {
      const roofPanel = addGroup(group, [0.38 * side, 4.2, 0], [0, 0, -0.75 * side]);
      add(roofPanel, gBox(1.08, 0.08, 1.6), roofMaterial);
      for (const x of [-0.28, 0, 0.28]) {
        add(roofPanel, gBox(0.04, 0.03, 1.6), materials.darkWood, x, 0.045, 0, false);
      }
      add(roofPanel, gBox(1.1, 0.1, 0.05), materials.darkWood, 0, 0, 0.8, false);
      add(roofPanel, gBox(1.1, 0.1, 0.05), materials.darkWood, 0, 0, -0.8, false);
    }
    add(group, gBox(0.12, 0.1, 1.66), materials.darkWood, 0, 4.58, 0);
    add(group, gBox(0.08, 0.08, 1.3), materials.wood, 0, 4.33, 0);
    // flag in the colour of the roof
    add(group, gCyl(0.022, 0.022, 0.7, 8), materials.darkWood, 0, 4.95, 0.72);
    const flag = add(group, gCone(0.13, 0.42, 4), roofMaterial, 0.2, 5.16, 0.72);
    flag.rotation.z = -Math.PI / 2;
    flag.scale.z = 0.15;

    const bell = addGroup(group, [0, 4.28, 0]);
    add(bell, gBox(0.2, 0.08, 0.12), materials.wood, 0, 0, 0);
    add(bell, gCyl(0.12, 0.28, 0.36, 20), gold, 0, -0.24, 0);
    add(bell, ball(0.122, 16, 10), gold, 0, -0.07, 0, false).scale.y = 0.6;
    add(bell, gCyl(0.295, 0.295, 0.045, 20), gold, 0, -0.42, 0, false);
    add(bell, ball(0.065, 10, 8), materials.iron, 0, -0.47, 0, false);
    return { group, bell };
  });

type RangeRing = Mesh<BufferGeometry, MeshBasicMaterial>;

/** Creates a flat ring of the given radius, which shows a tower's range. The caller must dispose of its material. */
export function torreAnel(radius: number, opacity: number): RangeRing {
  const ringGeometry = sharedGeometry('torre anel', () =>
    new RingGeometry(0.975, 1, 96).rotateX(-Math.PI / 2),
  );
  const ring = new Mesh(
    ringGeometry,
    new MeshBasicMaterial({
      color: 0xffb347,
      transparent: true,
      opacity,
      depthWrite: false,
      side: DoubleSide,
    }),
  );
  ring.position.y = 0.07;
  ring.scale.setScalar(radius);
  ring.renderOrder = 2;
  return ring;
}
