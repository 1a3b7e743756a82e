/*
 * Assembles furniture from boxes, rounded boxes, cylinders and balls, added to the caller's group
 * with the floor at y = 0, except for the wall shelf of jars. Both tables are put together from
 * the same helpers for top, bowl, pumpkin and stools. Those helpers use absolute heights that fit
 * a table top ending at 0.845, so moving the top means moving what stands on it. The chest and the
 * sofa are built facing +z inside an inner group, which then turns them sideways. Footprints have
 * to stay in step with the collider sizes in the room plan, which are written down separately.
 */
import type { Group } from 'three';
import { add, addGroup } from '../../core/meshes';
import { ball, gBox, gCyl, torusGeometry } from '../../core/shapes';
import { roundedBox } from '../animal-parts';
import type { RoomMaterials } from './room-mats';

/** Adds a piece of furniture that faces +z. Its look depends on `level`, the level of the house. */
type FurnitureBuilder = (group: Group, materials: RoomMaterials, level: number) => void;

export const bed: FurnitureBuilder = (group, materials, level) => {
  const [blanket, blanketFold] =
    level > 2 ? [materials.blue, materials.darkBlue] : [materials.red, materials.darkRed];
  add(group, gBox(1.7, 0.22, 2.6), materials.wood, 0, 0.28, 0);
  for (const x of [-0.78, 0.78]) {
    for (const z of [-1.24, 1.24])
      add(group, gBox(0.14, 0.34, 0.14), materials.darkWood, x, 0.17, z);
  }
  // headboard with a rounded rail, and a low foot
  add(group, roundedBox(1.74, 0.98, 0.12, 0.05), materials.wood, 0, 0.72, -1.3);
  // The panels reach 2 cm out of the headboard, whose front is at z = -1.24.
  for (const x of [-0.5, 0, 0.5])
    add(group, gBox(0.4, 0.5, 0.02), materials.lightWood, x, 0.82, -1.23, false);
  add(group, roundedBox(1.84, 0.12, 0.18, 0.05), materials.darkWood, 0, 1.24, -1.3);
  add(group, roundedBox(1.74, 0.46, 0.1, 0.04), materials.wood, 0, 0.42, 1.3);

  add(group, roundedBox(1.54, 0.26, 2.44, 0.1), materials.sheet, 0, 0.5, 0);
  // Wider than the mattress by 6 cm on each side, so that it seems to hang over; it ends at z =
  // 1.23, just before the foot board at 1.25.
  add(group, roundedBox(1.66, 0.24, 1.66, 0.1), blanket, 0, 0.56, 0.4);
  add(group, roundedBox(1.68, 0.1, 0.34, 0.05), materials.cream, 0, 0.67, -0.42);
  // The stripes rise 1 cm above the blanket's top at 0.68 and are slightly wider than it, so they
  // also show at its sides.
  for (const z of [0, 0.5, 1]) add(group, gBox(1.67, 0.02, 0.07), blanketFold, 0, 0.68, z, false);
  for (const x of level > 2 ? [-0.38, 0.38] : [0]) {
    const pillow = add(
      group,
      roundedBox(level > 2 ? 0.68 : 0.95, 0.2, 0.46, 0.09),
      materials.sheet,
    );
    pillow.position.set(x, 0.72, -0.92);
    // Raises the pillow's edge at the headboard and lowers the one towards the blanket.
    pillow.rotation.x = 0.22;
  }
};

function addStool(group: Group, materials: RoomMaterials, x: number, z: number) {
  const stoolGroup = addGroup(group, [x, 0, z]);
  add(stoolGroup, gCyl(0.22, 0.2, 0.07, 16), materials.lightWood, 0, 0.47, 0);
  for (const angle of [0.8, 2.4, 4, 5.5]) {
    const leg = add(
      stoolGroup,
      gCyl(0.028, 0.035, 0.46, 6),
      materials.darkWood,
      Math.cos(angle) * 0.15,
      0.23,
      0,
    );
    leg.position.z = Math.sin(angle) * 0.15;
    // Tilts each leg's top towards the stool's middle, so the feet spread outwards. At angle 0.8,
    // for example, the tilt is about -0.1 around x and 0.1 around z.
    leg.rotation.set(-0.14 * Math.sin(angle), 0, 0.14 * Math.cos(angle));
  }
}

/**
 * Builds top, frame and four legs for any width and depth. The legs stand 0.12 in from the edges,
 * so a width of 1.2 puts them at x = ±0.48; both measures must be well above 0.24, or the legs
 * meet or cross over.
 */
function addTableTop(group: Group, materials: RoomMaterials, width: number, depth: number) {
  add(group, roundedBox(width, 0.09, depth, 0.03), materials.lightWood, 0, 0.8, 0);
  add(group, gBox(width - 0.16, 0.1, depth - 0.16), materials.wood, 0, 0.71, 0);
  for (const x of [-width / 2 + 0.12, width / 2 - 0.12]) {
    for (const z of [-depth / 2 + 0.12, depth / 2 - 0.12]) {
      add(group, gCyl(0.05, 0.04, 0.72, 8), materials.darkWood, x, 0.36, z);
    }
  }
}

function addBowl(group: Group, materials: RoomMaterials, x: number, z: number) {
  add(group, gCyl(0.2, 0.11, 0.12, 18), materials.sheet, x, 0.91, z);
  // The constant tuples keep numbers and material apart for the type checker; a plain array would
  // mix their types.
  for (const [dx, dz, mat] of [
    [-0.07, 0.02, materials.red],
    [0.07, 0.05, materials.yellow],
    [0, -0.07, materials.green],
  ] as const) {
    add(group, ball(0.075, 10, 8), mat, x + dx, 0.985, z + dz, false);
  }
}

function addPumpkin(group: Group, materials: RoomMaterials, x: number, z: number) {
  for (let i = 0; i < 6; i++) {
    const angle = (i / 6) * Math.PI * 2;
    const rib = add(
      group,
      ball(0.1, 10, 8),
      materials.pumpkin,
      x + Math.cos(angle) * 0.07,
      0.94,
      0,
    );
    rib.position.z = z + Math.sin(angle) * 0.07;
    // Besides flattening the ribs, this sets the pumpkin on the table: 0.94 - 0.1 × 0.95 = 0.845.
    rib.scale.y = 0.95;
  }
  add(group, gCyl(0.018, 0.026, 0.09, 6), materials.brown, x, 1.05, z, false).rotation.z = 0.2;
}

export const table: FurnitureBuilder = (group, materials) => {
  addTableTop(group, materials, 1.2, 0.8);
  addBowl(group, materials, -0.24, 0.05);
  addPumpkin(group, materials, 0.28, -0.05);
  addStool(group, materials, -0.9, 0.05);
  addStool(group, materials, 0.9, -0.05);
};

export const longTable: FurnitureBuilder = (group, materials, level) => {
  // The plan has a separate collider for each length: half widths of 1.3 and 1.6 for half lengths
  // of 1.1 and 1.4. A change here needs one there too.
  const length = level > 3 ? 2.8 : 2.2;
  addTableTop(group, materials, length, 1.05);
  add(group, gBox(length * 0.82, 0.012, 0.4), materials.cream, 0, 0.852, 0, false);
  for (const x of [-length * 0.41, length * 0.41]) {
    add(group, gBox(0.05, 0.014, 0.4), materials.rug, x, 0.853, 0, false);
  }
  addBowl(group, materials, 0, 0);
  addPumpkin(group, materials, -length * 0.3, 0.05);
  add(group, gCyl(0.16, 0.12, 0.03, 18), materials.sheet, length * 0.26, 0.87, 0.26);
  add(group, gCyl(0.06, 0.07, 0.24, 12), materials.blue, length * 0.32, 0.97, -0.12);
  add(group, gCyl(0.024, 0.035, 0.1, 8), materials.blue, length * 0.32, 1.13, -0.12, false);
  // Four stools at the shorter table, six at the longer one.
  const seats = level > 3 ? [-0.95, 0, 0.95] : [-0.55, 0.55];
  for (const x of seats) for (const z of [-0.86, 0.86]) addStool(group, materials, x, z);
};

export const jars: FurnitureBuilder = (group, materials) => {
  // The origin is the middle of the board, not the floor, so the group has to be placed at shelf
  // height.
  add(group, gBox(1.3, 0.06, 0.3), materials.lightWood, 0, 0, 0);
  for (const x of [-0.5, 0.5])
    add(group, gBox(0.05, 0.2, 0.22), materials.darkWood, x, -0.12, -0.02);
  for (const [i, fill] of [
    materials.yellow,
    materials.red,
    materials.green,
    materials.cream,
  ].entries()) {
    // Gives -0.45, -0.15, 0.15 and 0.45. A fifth jar would land at 0.75, past the board's end at
    // 0.65.
    const x = -0.45 + 0.3 * i;
    add(group, gCyl(0.1, 0.1, 0.24, 14), fill, x, 0.15, 0);
    add(group, gCyl(0.075, 0.075, 0.05, 14), materials.darkWood, x, 0.295, 0, false);
  }
};

export const chest: FurnitureBuilder = (group, materials) => {
  // Turns the front with the lock towards +x.
  const box = addGroup(group, undefined, [0, Math.PI / 2, 0]);
  add(box, gBox(1.2, 0.4, 0.7), materials.wood, 0, 0.22, 0);
  const lid = add(box, gCyl(0.35, 0.35, 1.2, 18), materials.wood, 0, 0.42, 0);
  lid.rotation.z = Math.PI / 2;
  // Once the cylinder lies on its side, its local x is vertical, so the lid rises 0.21 instead of
  // 0.35. Its lower half is hidden in the box. The hoops need the same turn and scale to follow
  // its curve.
  lid.scale.x = 0.6;
  for (const x of [-0.42, 0.42]) {
    add(box, gBox(0.09, 0.42, 0.72), materials.gold, x, 0.22, 0, false);
    const hoop = add(box, gCyl(0.36, 0.36, 0.09, 18), materials.gold, x, 0.42, 0, false);
    hoop.rotation.z = Math.PI / 2;
    hoop.scale.x = 0.6;
  }
  add(box, roundedBox(0.2, 0.2, 0.06, 0.02), materials.gold, 0, 0.38, 0.36, false);
  add(box, ball(0.03, 8, 6), materials.darkWood, 0, 0.37, 0.39, false);
};

export const sofa: FurnitureBuilder = (group, materials, level) => {
  const cloth = level > 3 ? materials.wine : materials.teal;
  // Turns the seat towards -x, the opposite way to the chest.
  const sofaGroup = addGroup(group, undefined, [0, -Math.PI / 2, 0]);
  add(sofaGroup, roundedBox(2.2, 0.32, 0.9, 0.1), cloth, 0, 0.3, 0);
  add(sofaGroup, roundedBox(2.2, 0.8, 0.26, 0.11), cloth, 0, 0.66, -0.36);
  for (const x of [-1, 1]) {
    add(sofaGroup, roundedBox(0.28, 0.6, 0.92, 0.11), cloth, x, 0.46, 0);
    for (const z of [-0.34, 0.34])
      add(sofaGroup, gCyl(0.045, 0.03, 0.16, 8), materials.darkWood, x * 0.9, 0.07, z);
  }
  for (const x of [-0.44, 0.44]) {
    // Each seat cushion runs from 0.02 to 0.86 on its side, exactly up to the armrest's inner
    // face.
    add(sofaGroup, roundedBox(0.84, 0.16, 0.68, 0.07), cloth, x, 0.52, 0.08);
    const cushion = add(
      sofaGroup,
      roundedBox(0.42, 0.42, 0.14, 0.07),
      x < 0 ? materials.yellow : materials.cream,
    );
    cushion.position.set(x * 1.35, 0.78, -0.1);
    // Leans the cushion back against the backrest and tips its top towards the sofa's middle; the
    // sign of x mirrors the tip.
    cushion.rotation.set(-0.3, 0, x * 0.3);
  }
};

export const lamp: FurnitureBuilder = (group, materials) => {
  add(group, gCyl(0.2, 0.23, 0.05, 18), materials.darkWood, 0, 0.03, 0);
  add(group, gCyl(0.028, 0.028, 1.5, 8), materials.gold, 0, 0.78, 0);
  add(group, gCyl(0.17, 0.29, 0.36, 20), materials.lampShade, 0, 1.62, 0, false);
  // The ring lies on the shade's lower edge: 1.62 - 0.36 / 2 = 1.44, at the same radius of 0.29.
  add(group, torusGeometry(0.29, 0.014, 20), materials.gold, 0, 1.44, 0, false).rotation.x =
    Math.PI / 2;
};

export const clock: FurnitureBuilder = (group, materials) => {
  add(group, roundedBox(0.72, 0.24, 0.42, 0.04), materials.darkWood, 0, 0.12, 0);
  add(group, gBox(0.56, 1.4, 0.34), materials.wood, 0, 0.92, 0);
  add(group, gBox(0.36, 1.06, 0.02), materials.darkIron, 0, 0.92, 0.175, false);
  // The tilt moves the rod's lower end to about x = 0.055, which is why the disc below hangs at
  // 0.06. Change the angle and the disc has to move too.
  add(group, gBox(0.02, 0.7, 0.02), materials.gold, 0.03, 1.02, 0.19, false).rotation.z = 0.07;
  add(group, gCyl(0.1, 0.1, 0.025, 18), materials.gold, 0.06, 0.62, 0.195, false).rotation.x =
    Math.PI / 2;
  add(group, roundedBox(0.7, 0.6, 0.4, 0.05), materials.wood, 0, 1.92, 0);
  add(group, gCyl(0.22, 0.22, 0.03, 24), materials.sheet, 0, 1.92, 0.205, false).rotation.x =
    Math.PI / 2;
  // A torus already stands upright facing +z, so it needs no quarter turn, unlike the dial.
  add(group, torusGeometry(0.22, 0.02, 24), materials.gold, 0, 1.92, 0.215, false);
  // A hand rotates around its own middle, so its position is offset until the lower end meets the
  // dial's centre at y = 1.92. A new angle needs a new offset.
  add(group, gBox(0.025, 0.14, 0.01), materials.darkIron, -0.035, 1.97, 0.225, false).rotation.z =
    0.6;
  add(group, gBox(0.02, 0.18, 0.01), materials.darkIron, 0.05, 1.98, 0.225, false).rotation.z =
    -0.7;
  add(group, roundedBox(0.8, 0.1, 0.46, 0.04), materials.darkWood, 0, 2.26, 0);
};
