/*
 * Builds a scaffold around a house centred on the origin, with the door side towards positive z.
 * Posts, boards and braces are all placed from the same two edges, 0.45 m outside the house, so
 * they stay aligned at any size. The barrier stands 1 m in front of that line, to the left.
 */
import { Group } from 'three';
import { add, addGroup } from '../core/meshes';
import { gBox } from '../core/shapes';
import { blRig } from './merge';
import { sharedMaterials } from './palette';

const scaffoldMaterials = sharedMaterials({
  light: [0xc99a5e, { roughness: 0.9 }],
  dark: [0x8a5a33, { roughness: 0.9 }],
  yellow: [0xffcf3d],
  black: [0x2b2724],
});

/** Height of the poles, in metres. */
const POLE_HEIGHT = 3.3;
/** Heights of the boards that the builders stand on, in metres. */
const BOARD_HEIGHTS = [1.35, 2.65];

/** Returns poles and boards around a house of the given size, and a striped barrier beside its door. */
export const buildScaffold = (width: number, depth: number): Group =>
  blRig(`andaime ${width}x${depth}`, () => createScaffold(width, depth));

function createScaffold(width: number, depth: number): Group {
  const group = new Group();
  const { light: lightWood, dark: darkWood } = scaffoldMaterials();
  const edgeX = width / 2 + 0.45;
  const edgeZ = depth / 2 + 0.45;
  // Spans are about 1.8 m, and at least two. A width of 6 gives three spans, with posts at -3.45,
  // -1.15, 1.15 and 3.45.
  const spansAcross = Math.max(2, Math.round(width / 1.8));
  const spansAlong = Math.max(2, Math.round(depth / 1.8));
  const addPost = (x: number, z: number) =>
    add(group, gBox(0.11, POLE_HEIGHT, 0.11), darkWood, x, POLE_HEIGHT / 2, z);
  for (let i = 0; i <= spansAcross; i++) {
    for (const z of [edgeZ, -edgeZ]) addPost(-edgeX + (2 * edgeX * i) / spansAcross, z);
  }
  // Leaves out the first and last position, because the rows at the front and back already placed
  // the corner posts.
  for (let i = 1; i < spansAlong; i++)
    for (const x of [edgeX, -edgeX]) addPost(x, -edgeZ + (2 * edgeZ * i) / spansAlong);

  for (const y of BOARD_HEIGHTS) {
    add(group, gBox(2 * edgeX + 0.2, 0.07, 0.34), lightWood, 0, y, -edgeZ);
    for (const x of [edgeX, -edgeX])
      add(group, gBox(0.34, 0.07, 2 * edgeZ + 0.2), lightWood, x, y, 0);
  }
  // the front has only the upper board, so that the door stays free
  add(group, gBox(2 * edgeX + 0.2, 0.07, 0.34), lightWood, 0, BOARD_HEIGHTS[1], edgeZ);

  // A brace climbs 2.4 m over `length`, from 0.3 to 2.7 m high. For a length of 3.2 the beam is 4
  // m long and tilted by about 37 degrees.
  const addBrace = (length: number, x: number, z: number, angle: number) => {
    const braceGroup = addGroup(group, [x, 1.5, z], [0, angle, 0]);
    const beam = add(braceGroup, gBox(Math.hypot(length, 2.4), 0.06, 0.06), darkWood);
    beam.rotation.z = Math.atan2(2.4, length);
  };
  addBrace(2 * edgeX, 0, -edgeZ - 0.07, 0);
  for (const side of [1, -1]) addBrace(2 * edgeZ, (edgeX + 0.07) * side, 0, Math.PI / 2);

  // Beside a narrow house the barrier moves inwards: a width of 3 puts it at -1.25, while a width
  // of 6 reaches the limit of -1.9.
  addBarrier(group, -Math.min(edgeX - 0.7, 1.9), edgeZ + 1);
  return group;
}

function addBarrier(group: Group, x: number, z: number) {
  const { dark: darkWood, yellow, black } = scaffoldMaterials();
  const barrier = addGroup(group, [x, 0, z]);
  for (const side of [1, -1]) {
    for (const lean of [0.28, -0.28]) {
      // The offset in z is opposite to the lean, so the two legs of a pair meet near the top and
      // spread at the ground.
      const leg = add(barrier, gBox(0.07, 0.95, 0.07), darkWood, 0.5 * side, 0.45, -0.4 * lean);
      leg.rotation.x = lean;
    }
  }
  add(barrier, gBox(1.35, 0.26, 0.05), yellow, 0, 0.82, 0.03);
  for (let i = -2; i <= 2; i++) {
    const stripe = add(barrier, gBox(0.1, 0.25, 0.015), black, 0.26 * i, 0.82, 0.055, false);
    stripe.rotation.z = -0.35;
  }
}
