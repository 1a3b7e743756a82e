import {
  BoxGeometry,
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  type MeshStandardMaterial,
} from 'three';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import type { Pos } from '../../engine/core/points';
import { gBox, gCyl, moveVertices, sharedGeometry, torusGeometry } from '../../engine/core/shapes';
import { blRig } from '../../engine/models/merge';
import type { SpotBody } from '../../engine/world/spots';

/** Colours of a new boat. */
const NEW_BOAT_COLOURS = {
  hull: 0x2f5f8f,
  trim: 0xb8432f,
  deck: 0xc9a46a,
  sail: 0xf6f0e2,
  mast: 0x6b4426,
  flag: 0xd2493f,
};
/** Colours of a boat that was in the sun for years. */
const OLD_BOAT_COLOURS: typeof NEW_BOAT_COLOURS = {
  hull: 0x4f7a78,
  trim: 0x8a5a3a,
  deck: 0xa88a5e,
  sail: 0xddd0b0,
  mast: 0x5a3d26,
  flag: 0x9a6a4a,
};

/** Half the boat's length in metres. The bow points towards +z, and the waterline is at y = 0.12. */
const HALF_BOAT_LENGTH = 2.6;

/** Returns the boat's width at a point along it, as a share of its greatest width. */
const relativeWidthAt = (z: number) =>
  z > 0
    ? Math.sqrt(Math.max(0.002, 1 - (z / HALF_BOAT_LENGTH) ** 2.4))
    : 1 - 0.28 * (z / HALF_BOAT_LENGTH) ** 2;

/** Builds a strip of the hull between two heights. It widens upwards and rises towards the bow. */
const hullStripGeometry = (key: string, bottom: number, top: number, halfWidth: number) =>
  sharedGeometry(`boat-${key}`, () =>
    moveVertices(new BoxGeometry(2, 1, 2 * HALF_BOAT_LENGTH, 2, 2, 14), (point) => {
      const y = bottom + (point.y + 0.5) * (top - bottom);
      const relativeWidthAtHeight = 0.72 + 0.28 * Math.min(1, Math.max(0, (y + 0.25) / 0.7));
      point.x *= halfWidth * relativeWidthAt(point.z) * relativeWidthAtHeight;
      point.y = y + 0.3 * Math.max(0, point.z / HALF_BOAT_LENGTH) ** 2 * (0.4 + y);
    }),
  );

const triangleGeometry = (key: string, ...points: number[]) =>
  sharedGeometry(`boat-${key}`, () => {
    const geometry = new BufferGeometry();
    geometry.setAttribute('position', new Float32BufferAttribute(points, 3));
    geometry.computeVertexNormals();
    return geometry;
  });
const mainsailGeometry = () => triangleGeometry('main', 0, 4.3, 0.2, 0, 1.25, 0.2, 0, 1.25, -2.1);
const jibGeometry = () => triangleGeometry('jib', 0, 4, 0.42, 0, 1.1, 2.35, 0, 1.3, 0.45);

function buildBoat(colours: typeof NEW_BOAT_COLOURS, isOld: boolean): Group {
  const group = new Group();
  const materialInColourOf = (name: keyof typeof NEW_BOAT_COLOURS) => stdMat(colours[name]);
  // makes the sails look as if the sun shone through them
  const sailGlow = { emissive: colours.sail, emissiveIntensity: 0.2 };
  const sailMaterial = stdMat(colours.sail, { side: DoubleSide, ...sailGlow });
  const trimMaterial = materialInColourOf('trim');
  const deckMaterial = materialInColourOf('deck');
  const mastMaterial = materialInColourOf('mast');
  add(group, hullStripGeometry('hull', -0.25, 0.42, 0.86), materialInColourOf('hull'));
  add(group, hullStripGeometry('stripe', 0.3, 0.36, 0.885), stdMat(colours.sail));
  add(group, hullStripGeometry('rim', 0.42, 0.54, 0.93), trimMaterial);
  add(group, hullStripGeometry('deck', 0.5, 0.56, 0.78), deckMaterial);
  // the seats, and the cockpit in front of the tiller, which has the same colour as the mast
  for (const z of [-1.5, 0.95]) add(group, gBox(1.25, 0.08, 0.34), trimMaterial, 0, 0.72, z);
  add(group, gBox(0.9, 0.04, 1.5), materialInColourOf('mast'), 0, 0.565, -0.4, false);

  add(group, gCyl(0.05, 0.08, 4.4, 8), mastMaterial, 0, 2.7, 0.3);
  const boom = add(group, gCyl(0.04, 0.04, 2.4, 6), mastMaterial, 0, 1.2, -0.95);
  boom.rotation.x = Math.PI / 2;
  add(group, mainsailGeometry(), sailMaterial);
  add(group, jibGeometry(), sailMaterial);
  add(group, gBox(0.02, 0.26, 0.5), materialInColourOf('flag'), 0, 4.72, 0.02, false);
  // rudder and tiller
  add(group, gBox(0.08, 0.95, 0.4), trimMaterial, 0, 0.2, -2.7);
  add(group, gBox(0.06, 0.06, 0.9), mastMaterial, 0, 0.86, -2.35).rotation.x = 0.2;
  if (isOld) addOldBoatDetails(group, deckMaterial);
  return group;
}

/** Adds patches, a chest and a coil of rope to the grandfather's boat. */
function addOldBoatDetails(group: Group, woodMaterial: MeshStandardMaterial) {
  const patchMaterial = stdMat(0xc2ab7c);
  for (const [y, z, height, width, tilt] of [
    [2.1, -0.5, 0.5, 0.45, 0.1],
    [3.1, -0.15, 0.35, 0.3, -0.15],
    [1.7, -1.2, 0.4, 0.35, 0.2],
  ] as const) {
    add(group, gBox(0.03, height, width), patchMaterial, 0, y, z, false).rotation.x = tilt;
  }
  add(group, gBox(0.5, 0.3, 0.4), stdMat(0x7a5a3a), 0, 0.78, 1.55);
  add(group, gBox(0.54, 0.05, 0.44), woodMaterial, 0, 0.95, 1.55);
  const rope = addGroup(group, [0.3, 0.62, -1.05], [Math.PI / 2, 0, 0]);
  for (const [radius, y] of [
    [0.26, 0],
    [0.22, -0.07],
  ] as const) {
    add(rope, torusGeometry(radius, 0.05, 14), stdMat(0xb8a070), 0, 0, y, false);
  }
}

/** Returns the cylinder in which a click or tap hits the boat: radius and height in metres, and centre. */
export const boatClickArea = (centre: Pos): SpotBody => ({
  radius: 1.7,
  height: 4,
  position: centre,
});

/** Builds a boat like Tonico's; `size` is a factor. */
export function portoBoat(size = 1): Group {
  const { group } = blRig('boat', () => ({ group: buildBoat(NEW_BOAT_COLOURS, false) }));
  group.scale.setScalar(size);
  return group;
}

/** Builds the grandfather's boat: the same model, but patched and faded. */
export const ilhaOldBoat = (): Group =>
  blRig('old-boat', () => ({ group: buildBoat(OLD_BOAT_COLOURS, true) })).group;
