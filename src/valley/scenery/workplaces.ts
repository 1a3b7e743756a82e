/*
 * Furnishes five outdoor workplaces with simple shapes, laid out in coordinates that start at the
 * spot where the resident stands. addWorkplaces runs one function per workplace; each asks
 * createWorkplaceBuilder for helpers that carry its local shapes and colliders to the resident's
 * place and direction. Tables, crates and fish have helpers of their own, built on those. The
 * constants for the stove pipe, the pot and the gems are also turned into valley positions for
 * smoke and sparkle, so the house number used there must equal the one given to the builder.
 */
import type { Matrix4 } from 'three';
import { localToWorld, pointAbove } from '../../engine/core/points';
import { gBox, gCone, gCyl, gIco, torusGeometry } from '../../engine/core/shapes';
import { rockGeometry } from '../../engine/world/wild-shapes';
import { ilhaBeam, ilhaMat, ilhaPut } from '../../places/scenery/pieces';
import type { Site } from '../../places/scenery/site';
import { residentPosition } from '../shape';

// The villagers' workplaces: each person stands at a bench, with their goods beside it. Coordinates are in metres from
// where the person stands: x to their left, z to the front.

const WOOD_COLOUR = 0x9a6a3c;
const DARK_WOOD_COLOUR = 0x6b4426;
const PALE_WOOD_COLOUR = 0xb98a52;
const IRON_COLOUR = 0x4a4c50;

/** Returns functions that build the workplace of a house's resident. Positions are relative to where they stand. */
function createWorkplaceBuilder(
  { pieces, glowingPieces, random, addCollider }: Site,
  houseIndex: number,
) {
  const residentPos = residentPosition(houseIndex);
  const { yaw } = residentPos;
  // Applied last to each shape, so moving or turning the resident takes the whole workplace along.
  const baseTransform = ilhaMat(residentPos.x, 0, residentPos.z, 1, 1, 1, 0, yaw);
  const listFor = (isGlowing: boolean) => (isGlowing ? glowingPieces : pieces);
  return {
    random,
    // Everything after the colour goes straight to ilhaMat: position first, then scale, then
    // rotation. Boxes go into the ordinary list; a shape that glows needs addPiece.
    addBox: (
      width: number,
      height: number,
      depth: number,
      colour: number,
      ...transformValues: Parameters<typeof ilhaMat>
    ) =>
      ilhaPut(
        pieces,
        gBox(width, height, depth),
        colour,
        ilhaMat(...transformValues),
        baseTransform,
      ),
    // With a parent transform, such as a crate's, a shape is placed in the parent first and then
    // in the valley. The base is cloned because multiply changes a matrix in place, which would
    // shift all later shapes.
    addPiece: (
      geometry: Parameters<typeof ilhaPut>[1],
      colour: number,
      transform: Matrix4,
      parentTransform?: Matrix4,
      isGlowing = false,
    ) =>
      ilhaPut(
        listFor(isGlowing),
        geometry,
        colour,
        transform,
        parentTransform ? baseTransform.clone().multiply(parentTransform) : baseTransform,
      ),
    // The six numbers are the x, y, z of one end and then of the other, in local coordinates.
    addBeam: (
      colour: number,
      radius: number,
      ...ends: readonly [number, number, number, number, number, number]
    ) => ilhaBeam(pieces, gCyl(1, 1, 1, 6), colour, ...ends, radius, baseTransform),
    // Colliders take a flat position rather than a matrix, so the point is turned here by the same
    // yaw as the shapes. Without that they would stand beside what they protect.
    addColliderAt: (x: number, z: number, radius: number) => {
      const position = localToWorld(residentPos, yaw, x, z);
      addCollider(position.x, position.z, radius);
    },
  };
}
type Workplace = ReturnType<typeof createWorkplaceBuilder>;

/** Adds a table with four legs. */
function addTable(
  { addBox }: Workplace,
  x: number,
  z: number,
  width: number,
  depth: number,
  height: number,
): void {
  // The given height is the middle of the 0.07 thick top, so goods rest at height + 0.035. The
  // fish table with 0.86 has its surface at 0.895, which is where the tray's underside lies.
  addBox(width, 0.07, depth, PALE_WOOD_COLOUR, x, height, z);
  addBox(width - 0.12, 0.1, depth - 0.1, WOOD_COLOUR, x, height - 0.08, z);
  for (const dx of [-1, 1]) {
    for (const dz of [-1, 1]) {
      // Legs stand 0.08 in from the ends: a table 1.3 wide has them at 0.57 to either side, with
      // their outer faces 0.035 inside the edge.
      const legX = x + dx * (width / 2 - 0.08);
      const legZ = z + dz * (depth / 2 - 0.07);
      addBox(0.09, height, 0.09, DARK_WOOD_COLOUR, legX, height / 2, legZ);
    }
  }
}

/** Adds an open crate, tilted to the front. Returns its transform, with which goods are placed inside. */
function addCrate(
  { addPiece }: Workplace,
  x: number,
  y: number,
  z: number,
  tilt = 0.3,
  yaw = 0,
): Matrix4 {
  const crateTransform = ilhaMat(x, y, z, 1, 1, 1, tilt, yaw);
  addPiece(gBox(0.66, 0.04, 0.46), WOOD_COLOUR, ilhaMat(0, 0, 0), crateTransform);
  // Each side has two boards, 0.075 high and 0.1 apart, which leaves a gap of 0.025 between them.
  for (const side of [-1, 1]) {
    for (const height of [0.06, 0.16]) {
      addPiece(
        gBox(0.7, 0.075, 0.03),
        PALE_WOOD_COLOUR,
        ilhaMat(0, height, 0.23 * side),
        crateTransform,
      );
      addPiece(
        gBox(0.03, 0.075, 0.46),
        WOOD_COLOUR,
        ilhaMat(0.335 * side, height, 0),
        crateTransform,
      );
    }
  }
  // The origin of this transform is the middle of the crate's floor, so goods need a y above 0,
  // and they tilt and turn with the crate.
  return crateTransform;
}

/** Fills a crate with round goods: two rows, and some on top. */
function fillCrate(
  { addPiece, random }: Workplace,
  crateTransform: Matrix4,
  colours: readonly number[],
  size = 0.085,
): void {
  // Fits fruit into 0.6 m of the crate's 0.66: size 0.085 gives 3.53, rounded to 4 in a row, while
  // 0.087 gives 3.45 and so 3.
  const fruitsPerRow = Math.round(0.6 / (2 * size));
  for (let fruitIndex = 0; fruitIndex < 3 * fruitsPerRow; fruitIndex++) {
    const row = Math.floor(fruitIndex / fruitsPerRow);
    const column = fruitIndex % fruitsPerRow;
    // Centres the row on the crate and adds up to 0.01 of jitter either way. With 4 fruits of
    // 0.085 the first lies around -0.255.
    const x = (column + 0.5 - fruitsPerRow / 2) * 2 * size + 0.02 * (random() - 0.5);
    // The middle of the three rows is raised by 0.05, which heaps the fruit.
    const y = 0.13 + 0.05 * random() + (row === 1 ? 0.05 : 0);
    const colour = colours[(fruitIndex * 7 + column) % colours.length] as number;
    addPiece(
      gIco(1, 1),
      colour,
      ilhaMat(x, y, 0.15 * (row - 1), size, 0.92 * size, size),
      crateTransform,
    );
  }
}

const FISH_COLOURS = [0xb9c8d2, 0xe8964a, 0x7f9db3, 0xd8b45a];

/** Adds a fish that lies on its side and faces the +x direction of `parentTransform`. */
function addFish(
  { addPiece }: Workplace,
  colourIndex: number,
  size: number,
  parentTransform: Matrix4,
): void {
  // The remainder lets callers pass any index from 0 up: the crate asks for 0, 3, 6 and 9 and gets
  // colours 0, 3, 2 and 1.
  const skinColour = FISH_COLOURS[colourIndex % 4] as number;
  // A ball squashed to 0.055 in height, so the fish lies flat; its back is towards -z and the pale
  // belly below towards +z.
  addPiece(
    gIco(1, 1),
    skinColour,
    ilhaMat(0, 0, 0, 0.21 * size, 0.055 * size, 0.09 * size),
    parentTransform,
  );
  addPiece(
    gIco(1, 1),
    0xf2ead8,
    ilhaMat(0.01, 0.004, 0.035 * size, 0.16 * size, 0.052 * size, 0.06 * size),
    parentTransform,
  );
  // The cone's tip is turned towards the body and its wide end away from it. The scale of 0.3
  // makes the tail thin in the direction in which the fish is flat.
  const tailTransform = ilhaMat(
    -0.24 * size,
    0,
    0,
    size,
    size,
    0.3 * size,
    Math.PI / 2,
    0,
    -Math.PI / 2,
  );
  addPiece(gCone(0.1, 0.14, 4), 0x5a7f97, tailTransform, parentTransform);
  addPiece(
    gIco(0.016, 0),
    0x22262a,
    ilhaMat(0.14 * size, 0.045 * size, -0.02, size),
    parentTransform,
  );
}

/** Builds the fisherman's table, with fish on ice. Beside it are his rod, his net and fish that hang to dry. */
function addFishStall(site: Site): void {
  const workplace = createWorkplaceBuilder(site, 1);
  const { addBox, addPiece, addBeam, addColliderAt, random } = workplace;
  addTable(workplace, 0, 0.74, 1.3, 0.52, 0.86);
  addBox(0.78, 0.05, 0.46, 0x6f8fa3, 0.22, 0.92, 0.76);
  // The spread of 0.7 by 0.38 is smaller than the tray of 0.78 by 0.46, so the centres of the ice
  // pieces stay over it.
  for (let i = 0; i < 16; i++) {
    const x = 0.22 + 0.7 * (random() - 0.5);
    const z = 0.76 + 0.38 * (random() - 0.5);
    addPiece(
      gBox(0.11, 0.06, 0.1),
      i % 3 ? 0xe3f4fb : 0xc8e8f5,
      ilhaMat(x, 0.95, z, 1, 1, 1, random(), 6 * random(), random()),
    );
  }
  // Subtracting 1.5 centres four fish on the tray at x = 0.22, from -0.065 to 0.505. They are
  // turned by 1.3 radians or more, so they lie nearly across the table.
  for (let i = 0; i < 4; i++) {
    addFish(
      workplace,
      i,
      1,
      ilhaMat(0.22 + 0.19 * (i - 1.5), 1.02, 0.76, 1, 1, 1, 0, 1.3 + 0.25 * (i % 3)),
    );
  }
  addBox(0.4, 0.04, 0.34, 0xd8b07a, -0.4, 0.915, 0.7);
  addFish(workplace, 1, 1.05, ilhaMat(-0.4, 0.98, 0.74, 1, 1, 1, 0, 0.2));

  // the rack with the net and the drying fish
  const rackStartX = -2.5;
  const rackEndX = -0.98;
  const z = 0.15;
  // Two beams with feet 0.44 apart meet at a height of 1.95 and form each end of the rack.
  for (const x of [rackStartX, rackEndX]) {
    addBeam(DARK_WOOD_COLOUR, 0.05, x, 0, z - 0.22, x, 1.95, z);
    addBeam(DARK_WOOD_COLOUR, 0.05, x, 0, z + 0.22, x, 1.95, z);
  }
  addBeam(WOOD_COLOUR, 0.04, rackStartX - 0.15, 1.88, z, rackEndX + 0.15, 1.88, z);
  for (let i = 0; i < 3; i++) {
    // A quarter turn around z points the nose up. At size 1.1 it reaches about 1.76, just below
    // the bar at 1.88.
    const fishTransform = ilhaMat(
      rackEndX - 0.16 - 0.25 * i,
      1.53,
      z + 0.02,
      1,
      1,
      1,
      0,
      0.3 * i,
      Math.PI / 2,
    );
    addFish(workplace, i + 2, 1.1, fishTransform);
  }
  const netWidth = 0.72;
  // From seven points along the top, one strand runs down to the left and one to the right; where
  // they cross they form the mesh.
  for (let i = 0; i <= 6; i++) {
    for (const direction of [-1, 1]) {
      const netTopX = rackStartX + 0.05 + (netWidth * i) / 6;
      // Strands stop at the net's side edges instead of running past them.
      const netBottomX = Math.min(
        rackStartX + 0.05 + netWidth,
        Math.max(rackStartX + 0.05, netTopX + 0.42 * direction),
      );
      // A strand cut short sideways is shortened in height by the same share, so all keep one
      // slope. A full 0.42 sideways ends at 0.61; one that stops after 0.12 ends at about 1.5.
      const netBottomY = 1.86 - (1.25 * Math.abs(netBottomX - netTopX)) / 0.42;
      // At the two upper corners the outward strand has no length and ends at 1.86, so this test
      // leaves it out.
      if (netBottomY < 1.8)
        addBeam(0xd8c79a, 0.011, netTopX, 1.86, z + 0.03, netBottomX, netBottomY, z + 0.08);
    }
  }
  for (let i = 0; i < 5; i++)
    addPiece(gIco(0.05, 1), 0xe0582f, ilhaMat(rackStartX + 0.09 + 0.16 * i, 1.87, z + 0.05));
  addBeam(WOOD_COLOUR, 0.022, -0.86, 0, 0.5, -1.15, 2.7, 0.02);
  addPiece(gIco(0.04, 1), 0xe5394a, ilhaMat(-1.15, 2.7, 0.02));

  // the day's catch in a crate, and a bucket
  const crateTransform = addCrate(workplace, -1.45, 0.14, 0.86, 0.42, 0.25);
  addPiece(gBox(0.6, 0.1, 0.4), 0xe3f4fb, ilhaMat(0, 0.06, 0), crateTransform);
  // The crate's transform is cloned for every fish, because multiply would otherwise change it and
  // carry each fish on from the last.
  for (let i = 0; i < 4; i++) {
    addFish(
      workplace,
      3 * i,
      0.95,
      crateTransform
        .clone()
        .multiply(ilhaMat(0.14 * (i - 1.5), 0.15, 0, 1, 1, 1, 0, 1.4 + 0.2 * (i % 2))),
    );
  }
  addPiece(gCyl(0.2, 0.15, 0.34, 12), 0x6f8fa3, ilhaMat(-2.2, 0.17, 0.82));
  addPiece(gCyl(0.17, 0.17, 0.02, 12), 0x4aa6cf, ilhaMat(-2.2, 0.33, 0.82));
  // Colliders are round, so a row of them stands in for a long shape: two of radius 0.3 cover
  // -0.66 to 0.66, about the table's width.
  for (const x of [-0.36, 0.36]) addColliderAt(x, 0.7, 0.3);
  for (const x of [-1.2, -1.75, -2.3]) addColliderAt(x, 0.4, 0.45);
}

/** Builds the greengrocer's crates in two tiers under a striped awning, and the table at which she sorts fruit. */
function addFruitStall(site: Site): void {
  const workplace = createWorkplaceBuilder(site, 3);
  const { addBox, addPiece, addBeam, addColliderAt, random } = workplace;
  const middleX = -1.75;
  for (const dx of [-0.78, 0.78]) {
    // Back posts reach 2.3 and front posts 1.95, which gives the slope that the awning's tilt of
    // 0.34 follows.
    addBeam(DARK_WOOD_COLOUR, 0.05, middleX + dx, 0, -0.32, middleX + dx, 2.3, -0.32);
    addBeam(DARK_WOOD_COLOUR, 0.05, middleX + dx, 0, 0.62, middleX + dx, 1.95, 0.62);
  }
  // Seven stripes of 0.27 are centred on the stall by subtracting 3. Each ends in a disc of radius
  // 0.135, half a stripe, which gives the awning a scalloped front edge.
  for (let i = 0; i < 7; i++) {
    const x = middleX + 0.27 * (i - 3);
    const colour = i % 2 ? 0xf7f0e0 : 0xd9713a;
    addBox(0.27, 0.04, 1.3, colour, x, 2.14, 0.2, 1, 1, 1, 0.34);
    addPiece(gCyl(0.135, 0.135, 0.03, 10), colour, ilhaMat(x, 1.9, 0.82, 1, 1, 0.9, Math.PI / 2));
  }
  addBox(1.62, 0.5, 0.4, WOOD_COLOUR, middleX, 0.25, -0.02);
  addBox(1.62, 0.06, 0.46, PALE_WOOD_COLOUR, middleX, 0.52, -0.02);
  const fruitColours = [
    [0xf08a24, 0xf59a34],
    [0xd8392f, 0xe2503a, 0x9ac04a],
    [0x7cb342, 0x8cc152],
    [0xf2d04a, 0xf0c030],
  ] as const;
  // The first two crates stand at the back on the bench and the other two lower and further
  // forward. Fruit size alternates between 0.075 and 0.087, so crates hold four or three in a row.
  fruitColours.forEach((colours, crateIndex) => {
    const isUpper = crateIndex < 2;
    const x = middleX + (crateIndex % 2 ? 0.38 : -0.38);
    fillCrate(
      workplace,
      addCrate(workplace, x, isUpper ? 0.68 : 0.24, isUpper ? 0.02 : 0.56, 0.5),
      colours,
      0.075 + 0.012 * (crateIndex % 2),
    );
  });
  // pumpkins and a melon in front, and bananas that hang from the beam
  for (const [x, z, size, colour] of [
    [-2.75, 0.5, 0.24, 0xe8762b],
    [-2.72, 0.02, 0.19, 0xe08a34],
    [-0.86, 0.98, 0.17, 0x4f8f3c],
  ] as const) {
    // Six balls around a centre make the ribs. They reach down to 0.75 - 0.78 = -0.03 of the size,
    // so the pumpkin sinks slightly into the ground, and up to 1.53, where the stem sits.
    for (let i = 0; i < 6; i++) {
      const angle = (Math.PI * i) / 3;
      const partTransform = ilhaMat(
        x + 0.4 * size * Math.cos(angle),
        0.75 * size,
        z + 0.4 * size * Math.sin(angle),
        0.66 * size,
        0.78 * size,
        0.66 * size,
      );
      addPiece(gIco(1, 1), colour, partTransform);
    }
    addPiece(gCyl(0.02, 0.03, 0.09, 5), 0x6b4a2f, ilhaMat(x, 1.55 * size, z));
  }
  // The bunch winds around an upright line while each banana hangs 0.045 lower, from 1.72 to 1.36.
  for (let i = 0; i < 9; i++) {
    const angle = 0.7 * i;
    const bananaTransform = ilhaMat(
      middleX + 0.55 + 0.07 * Math.cos(angle),
      1.72 - 0.045 * i,
      0.62 + 0.07 * Math.sin(angle),
      1,
      1,
      1,
      0.5,
      angle,
    );
    addPiece(gCyl(0.028, 0.035, 0.2, 5), i % 3 ? 0xf2cf3c : 0xdcc23a, bananaTransform);
  }
  // the table with the crate that the greengrocer sorts
  addTable(workplace, 0, 0.74, 0.95, 0.5, 0.74);
  // No tilt here, as the crate lies on a table: its underside at 0.78 is just above the surface at
  // 0.775.
  fillCrate(workplace, addCrate(workplace, 0, 0.8, 0.74, 0), [0xe5503a, 0xf0a030, 0xd8392f], 0.085);
  addPiece(gCyl(0.2, 0.15, 0.16, 12), 0xe8c872, ilhaMat(0.62, 0.08, 0.95));
  for (let i = 0; i < 5; i++) {
    addPiece(
      gIco(0.065, 1),
      0xf6ead2,
      ilhaMat(
        0.62 + 0.09 * Math.cos(1.3 * i),
        0.17,
        0.95 + 0.09 * Math.sin(1.3 * i),
        1,
        1.25,
        1,
        random(),
      ),
    );
  }
  for (const x of [-0.22, 0.22]) addColliderAt(x, 0.72, 0.3);
  for (const x of [-1.15, -1.75, -2.35]) addColliderAt(x, 0.25, 0.55);
}

/** Top of the cook's stove pipe, in metres from where she stands. */
const STOVE_PIPE_TOP = [0.56, 2.05, 0.86] as const;
/** Top of the cook's pot, in metres from where she stands. */
const POT_TOP = [-0.12, 1.3, 0.74] as const;

/** Builds the cook's outdoor stove with a fire, a steaming pot, firewood, and a table with bowls. */
function addStove(site: Site): void {
  const workplace = createWorkplaceBuilder(site, 0);
  const { addBox, addPiece, addBeam, addColliderAt, random } = workplace;
  addBox(1.5, 0.74, 0.62, 0xd8a27c, 0, 0.37, 0.78);
  addBox(1.6, 0.14, 0.7, 0xb9775a, 0, 0.07, 0.78);
  addBox(1.6, 0.08, 0.7, 0xb9775a, 0, 0.78, 0.78);
  addBox(1.1, 0.03, 0.5, IRON_COLOUR, -0.16, 0.83, 0.78);
  // the opening with the fire
  addBox(0.56, 0.4, 0.03, 0x3a2a22, -0.2, 0.4, 1.09);
  // Adding half the height keeps the foot of every flame at 0.23, while the tips alternate between
  // 0.43 and 0.51. The undefined skips the parent transform to reach the flag that puts them in
  // the glowing list.
  for (let i = 0; i < 5; i++) {
    const x = -0.36 + 0.08 * i;
    const height = 0.2 + 0.08 * (i % 2);
    addPiece(
      gCone(0.06, 1, 5),
      i % 2 ? 0xffd27a : 0xff8a2a,
      ilhaMat(x, 0.23 + height / 2, 1.1, 1, height, 0.5),
      undefined,
      true,
    );
  }
  for (const side of [-1, 1]) addBox(0.09, 0.46, 0.07, 0xb9775a, -0.2 + 0.33 * side, 0.4, 1.1);
  addBox(0.75, 0.09, 0.07, 0xb9775a, -0.2, 0.65, 1.1);
  const [pipeX, pipeTopY, pipeZ] = STOVE_PIPE_TOP;
  // The pipe runs from 0.795 to 2.045 and its height is fixed here, so a change to the height in
  // STOVE_PIPE_TOP moves the cap and the smoke but also needs a new length and centre here. The
  // cap starts at 2.11, which leaves a small gap under it.
  addPiece(gCyl(0.085, 0.095, 1.25, 10), IRON_COLOUR, ilhaMat(pipeX, 1.42, pipeZ));
  addPiece(gCone(0.17, 0.12, 10), IRON_COLOUR, ilhaMat(pipeX, pipeTopY + 0.12, pipeZ));
  // the big pot and a pan
  addPiece(gCyl(0.27, 0.22, 0.3, 14), 0x8a3a2a, ilhaMat(POT_TOP[0], 0.99, POT_TOP[2]));
  addPiece(gCyl(0.24, 0.24, 0.02, 14), 0xe0953a, ilhaMat(POT_TOP[0], 1.13, POT_TOP[2]));
  addPiece(
    torusGeometry(0.265, 0.022, 16),
    0x6f2c20,
    ilhaMat(POT_TOP[0], 1.14, POT_TOP[2], 1, 1, 1, Math.PI / 2),
  );
  for (let i = 0; i < 6; i++) {
    const colour = [0xd8392f, 0x6fae3e, 0xf6ead2][i % 3] as number;
    addPiece(
      gIco(0.045, 0),
      colour,
      ilhaMat(POT_TOP[0] + 0.14 * Math.cos(i), 1.14, POT_TOP[2] + 0.14 * Math.sin(i)),
    );
  }
  addPiece(gCyl(0.14, 0.12, 0.07, 12), IRON_COLOUR, ilhaMat(-0.55, 0.88, 0.86));
  // firewood
  for (let i = 0; i < 6; i++) {
    // Three logs lie below and three above. The upper layer is shifted by 0.08, about half a log,
    // and raised by 0.15, less than the thickness of 0.17, so it rests in the hollows.
    const logTransform = ilhaMat(
      1.05 + 0.17 * (i % 3) - 0.08 * Math.floor(i / 3),
      0.09 + 0.15 * Math.floor(i / 3),
      1,
      1,
      1,
      1,
      Math.PI / 2,
      0.1 * random(),
    );
    addPiece(gCyl(0.085, 0.085, 0.55, 7), i % 2 ? 0x8a5a33 : 0xa07850, logTransform);
  }
  // bowls, bread and pepper on a table
  addTable(workplace, 1.75, 0.1, 1.15, 0.62, 0.78);
  addBox(0.5, 0.012, 0.64, 0xd9503f, 1.75, 0.82, 0.1);
  for (const [x, z, colour] of [
    [1.4, 0.2, 0xe0953a],
    [1.66, -0.02, 0x8cc152],
    [1.92, 0.2, 0xd8392f],
  ] as const) {
    addPiece(gCyl(0.125, 0.07, 0.1, 12), 0xf2e6d0, ilhaMat(x, 0.87, z));
    addPiece(gCyl(0.11, 0.11, 0.02, 12), colour, ilhaMat(x, 0.91, z));
  }
  for (const x of [2.1, 2.24]) addPiece(gIco(0.1, 1), 0xd99a4a, ilhaMat(x, 0.88, 0, 0.8, 0.7, 1.5));
  addBeam(WOOD_COLOUR, 0.012, 1.4, 0.88, 0.2, 1.28, 1.12, 0.32);
  for (const x of [-0.45, 0, 0.45]) addColliderAt(x, 0.74, 0.32);
  for (const x of [1.4, 2]) addColliderAt(x, 0.15, 0.42);
}

/** Colours of the gems on the jeweller's cloth. */
const GEM_COLOURS = [0x9a5ae0, 0x2fb26a, 0x3f7fe8, 0xe0445a, 0xf2c230] as const;
/**
 * Shared by the bench and SPARKLING_GEMS, so that the sparkle sits on the gem. Gems are 0.13 apart
 * and zigzag in depth: gem 0 is at x = -0.08, z = 0.71 and gem 1 at x = 0.05, z = 0.85.
 */
const gemPosition = (gemIndex: number) =>
  [-0.08 + 0.13 * gemIndex, 0.985, 0.78 + 0.07 * (gemIndex % 2 ? 1 : -1)] as const;

/**
 * Builds the jeweller's bench, with gems on a dark cloth, a lamp and a small anvil. Beside it is a glass case with
 * finished rings.
 */
function addJewelBench(site: Site): void {
  const workplace = createWorkplaceBuilder(site, 4);
  const { addBox, addPiece, addBeam, addColliderAt } = workplace;
  addTable(workplace, 0, 0.76, 1.35, 0.56, 0.88);
  addBox(0.86, 0.02, 0.46, 0x46286a, 0.22, 0.925, 0.76);
  GEM_COLOURS.forEach((colour, i) => {
    const [x, y, z] = gemPosition(i);
    // The height scale of -1 points the cone down. The parts then stack without gaps: the tip
    // touches the cloth at 0.935, cone and crown meet at 0.995, and the glowing cap starts at
    // 1.025.
    addPiece(gCone(0.058, 0.06, 6), colour, ilhaMat(x, y - 0.02, z, 1, -1, 1));
    addPiece(gCyl(0.036, 0.058, 0.03, 6), colour, ilhaMat(x, y + 0.025, z));
    addPiece(
      gCyl(0.03, 0.03, 0.006, 6),
      0xffffff,
      ilhaMat(x + 0.01, y + 0.043, z),
      undefined,
      true,
    );
  });
  // the anvil and the lamp
  addPiece(gCyl(0.09, 0.12, 0.1, 8), DARK_WOOD_COLOUR, ilhaMat(-0.36, 0.96, 0.72));
  addBox(0.2, 0.06, 0.1, IRON_COLOUR, -0.36, 1.03, 0.72);
  addPiece(
    torusGeometry(0.045, 0.014, 12),
    0xf2c94a,
    ilhaMat(-0.36, 1.07, 0.72, 1, 1, 1, Math.PI / 2),
  );
  // The lamp's upright and arm share the point (-0.6, 1.42, 0.94); change both beams together or
  // the arm comes loose.
  addBeam(IRON_COLOUR, 0.016, -0.6, 0.9, 0.94, -0.6, 1.42, 0.94);
  addBeam(IRON_COLOUR, 0.016, -0.6, 1.42, 0.94, -0.44, 1.5, 0.84);
  addPiece(gCone(0.11, 0.12, 10), 0xc9a23a, ilhaMat(-0.42, 1.47, 0.83, 1, 1, 1, 0.3, 0, 0.4));
  addPiece(gIco(0.05, 1), 0xfff0c0, ilhaMat(-0.41, 1.42, 0.82), undefined, true);
  // the glass case
  const caseX = -1.75;
  addBox(1.1, 0.72, 0.55, 0x7a4a2a, caseX, 0.36, 0.1);
  addBox(1.18, 0.06, 0.62, 0x9a6a3c, caseX, 0.75, 0.1);
  // Tilted by 0.35, the same angle that is added to the rings below, so that they lie along the
  // cloth.
  addBox(1.04, 0.05, 0.46, 0x46286a, caseX, 0.82, 0.12, 1, 1, 1, 0.35);
  for (const dx of [-0.56, 0.56]) addBox(0.03, 0.26, 0.56, 0xc9a23a, caseX + dx, 0.88, 0.1);
  addBox(1.14, 0.03, 0.03, 0xc9a23a, caseX, 1.01, -0.17);
  addBox(1.14, 0.03, 0.03, 0xc9a23a, caseX, 0.8, 0.38);
  for (let ringIndex = 0; ringIndex < 4; ringIndex++) {
    const ringX = caseX - 0.36 + 0.24 * ringIndex;
    addPiece(
      torusGeometry(0.065, 0.014, 12),
      0xf2c94a,
      ilhaMat(ringX, 0.88, 0.12, 1, 1, 1, Math.PI / 2 + 0.35),
    );
    // The shift by 2 gives the rings colours 2, 3, 4 and 0, so they don't repeat the order on the
    // bench.
    addPiece(gIco(0.04, 0), GEM_COLOURS[(ringIndex + 2) % 5] as number, ilhaMat(ringX, 0.88, 0.19));
  }
  // raw gems in a basket
  addPiece(gCyl(0.24, 0.18, 0.24, 12), 0xc9a46a, ilhaMat(-2.62, 0.12, 0.3));
  for (let i = 0; i < 6; i++) {
    const rawGemPosition = [-2.62 + 0.12 * Math.cos(i), 0.27, 0.3 + 0.12 * Math.sin(i)] as const;
    // Odd numbers are coloured gems at full scale. Even ones use the rock shape, which is shrunk
    // to a tenth to fit the basket.
    addPiece(
      i % 2 ? gIco(0.09, 0) : rockGeometry(),
      i % 2 ? (GEM_COLOURS[i % 5] as number) : 0x8a867e,
      ilhaMat(...rawGemPosition, i % 2 ? 1 : 0.1),
    );
  }
  for (const dx of [-0.38, 0.38]) addColliderAt(dx, 0.72, 0.3);
  for (const dx of [-1.45, -2.05]) addColliderAt(dx, 0.12, 0.42);
}

/** Builds the boy's corner: his ball, two kites, and his dog's bowl and kennel. */
function addPlayground(site: Site): void {
  const workplace = createWorkplaceBuilder(site, 2);
  const { addBox, addPiece, addBeam, addColliderAt } = workplace;
  addPiece(gIco(0.2, 2), 0xf4f0e6, ilhaMat(-0.75, 0.2, 0.7));
  for (let i = 0; i < 7; i++) {
    const angle = 2.4 * i;
    const height = i % 3 ? 0.08 * (i % 3) : -0.05;
    // Finds how wide the ball is at the patch's height: 0.16 above the centre leaves a radius of
    // 0.12. The factor 0.78 then sinks the patch to 0.156 from the centre, so with its own radius
    // of 0.07 it sticks out by only 0.026.
    const radius = Math.sqrt(0.2 ** 2 - height ** 2);
    addPiece(
      gIco(0.07, 1),
      0xd2493f,
      ilhaMat(
        -0.75 + 0.78 * radius * Math.cos(angle),
        0.2 + 0.78 * height,
        0.7 + 0.78 * radius * Math.sin(angle),
      ),
    );
  }
  const kennelX = 1.75;
  addBox(0.95, 0.62, 0.85, 0xc98a52, kennelX, 0.36, -0.05);
  addBox(0.46, 0.46, 0.04, 0x3a2a22, kennelX, 0.3, 0.375);
  // The disc rounds off the top of the dark box below it, so the two read as one arched doorway.
  addPiece(
    gCyl(0.23, 0.23, 0.04, 14),
    0x3a2a22,
    ilhaMat(kennelX, 0.52, 0.375, 1, 1, 1, Math.PI / 2),
  );
  for (const side of [-1, 1]) {
    // Each board lies 0.19 further out and 0.135 lower than the one before, a slope of about 0.62
    // radians, which is also the boards' tilt. Change the three numbers together.
    for (let i = 0; i < 3; i++) {
      const boardTransform = ilhaMat(
        kennelX + side * (0.12 + 0.19 * i),
        1.02 - 0.135 * i,
        -0.02,
        1,
        1,
        1,
        0,
        0,
        -0.62 * side,
      );
      addPiece(gBox(0.26, 0.05, 1.06), i % 2 ? 0x4f9a5f : 0x438a54, boardTransform);
    }
  }
  // Turned on its corner, this box fills the gable between the walls and the roof boards.
  addBox(0.5, 0.3, 0.8, 0xc98a52, kennelX, 0.7, -0.05, 1, 1, 1, 0, 0, Math.PI / 4);
  addPiece(gCyl(0.15, 0.2, 0.1, 12), 0x3f7fd9, ilhaMat(kennelX - 0.62, 0.05, 0.62));
  addPiece(gCyl(0.13, 0.13, 0.02, 12), 0x8a5a33, ilhaMat(kennelX - 0.62, 0.1, 0.62));
  for (const [stickX, colour] of [
    [0.5, 0xe0445a],
    [0.62, 0x3f7fd9],
  ] as const) {
    addBeam(
      PALE_WOOD_COLOUR,
      0.014,
      kennelX + stickX,
      0.02,
      0.62,
      kennelX + stickX + 0.12,
      0.95,
      0.42,
    );
    // The eighth of a turn stands the square on its corner like a kite, and the extra 0.1 makes it
    // hang a little askew.
    addPiece(
      gBox(0.34, 0.34, 0.012),
      colour,
      ilhaMat(kennelX + stickX + 0.1, 0.5, 0.52, 1, 1, 1, -0.2, 0, Math.PI / 4 + 0.1),
    );
  }
  addColliderAt(kennelX, 0, 0.62);
}

/** Builds the workplaces of all villagers. */
export function addWorkplaces(site: Site): void {
  // Each function picks its own house number, so this order isn't the order of the houses. It does
  // decide which random numbers each workplace draws.
  for (const addWorkplace of [addStove, addFishStall, addPlayground, addFruitStall, addJewelBench])
    addWorkplace(site);
}

/**
 * Does in plain numbers what the builder's base transform does for shapes. It runs when the module
 * loads, before any Site exists. In the list of smoke positions below, the pipe has to stay first
 * and the pot second, because the village gives larger puffs to the first.
 */
const toValleyPosition = (houseIndex: number, [x, y, z]: readonly [number, number, number]) => {
  const residentPos = residentPosition(houseIndex);
  return pointAbove(localToWorld(residentPos, residentPos.yaw, x, z), y);
};

/** Where smoke and steam rise at the cook's stove. */
export const STOVE_SMOKE_POSITIONS = [
  toValleyPosition(0, STOVE_PIPE_TOP),
  toValleyPosition(0, POT_TOP),
] as const;
/** Positions and colours of the jeweller's gems, which sparkle. */
export const SPARKLING_GEMS = GEM_COLOURS.map((colour, i) => ({
  ...toValleyPosition(4, gemPosition(i)),
  colour,
}));
