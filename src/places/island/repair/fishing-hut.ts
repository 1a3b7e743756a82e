/*
 * Builds the shed by the pier with its furnishings, traps, nets, sign, lamp and cat. Helpers add
 * solid parts to the repair group's lists, mostly through `FISHING_HUT_TRANSFORM`, which takes
 * them from hut to island coordinates. Netting is gathered in a list of its own, since it needs
 * another material and texture coordinates, and becomes one mesh after the last net has been
 * added. The cat stays a separate object, so that it can be reached through `obra.cat`.
 */
import { gBox, gCone, gCyl, gIco, torusGeometry } from '../../../engine/core/shapes';
import { ilhaHalo } from '../../scenery/halos';
import { ilhaMat, ilhaPut, type ScenePiece } from '../../scenery/pieces';
import { ILHA_PX, ILHA_RANCHO, obra } from '../island';
import { ilhaMeshUV, ilhaNetHangGeo, ilhaNetMat, type NetPiece } from '../nets';
import { buildSleepingCat } from './cat';
import {
  addBeam,
  addBox,
  addPole,
  addRepairObstacle,
  buildRepairGroup,
  FISHING_HUT_TRANSFORM,
  pickNewWoodColour,
  pickStrawColour,
  type RepairGroup,
  type RepairSite,
} from './stage';

// Builds the fishing hut, the island's last repair. Points are in the hut's own coordinates: it is open towards +z, and
// its floor is 0.3 m above the ground.

const BUOY_COLOUR = 0xf07a2a;

/** Builds the fishing hut, which appears with the fifth repair. */
export const buildFishingHut = (site: RepairSite) =>
  buildRepairGroup(site, 5, 99, (repairGroup) => {
    // Stages end at 5, so the 99 above means that the hut is never taken away again.
    const { pieces, glowingPieces, group, areaIndex, random } = repairGroup;
    const netPieces: NetPiece[] = [];
    buildShed(repairGroup);
    addFurnishings(repairGroup);
    // The first trap stands on the crate, whose top is at 0.61, and the second on the first. The
    // third lies on the ground in front. Moving the crate in `addFurnishings` means moving two
    // traps here.
    for (const [position, angle] of [
      [[0.62, 0.76, 0.38], 0.1],
      [[0.82, 1.07, 0.42], -0.5],
      [[0.74, 0.17, 2], 0.5],
    ] as const) {
      covo(pieces, netPieces, position, angle);
    }
    addSign(repairGroup);

    // one fishing net hangs up to dry, another over the half-height wall
    const addHangingNet = (x: number, y: number, z: number, angle: number, tilt = 0, size = 1) =>
      netPieces.push({
        geometry: ilhaNetHangGeo(),
        transform: ilhaMat(x, y, z, size, size, size, tilt, angle).premultiply(
          FISHING_HUT_TRANSFORM,
        ),
        textureRepeat: 1,
      });
    // The quarter turn makes the net hang along the hut's side. Its `textureRepeat` is 1 because
    // the shared geometry already has its texture coordinates multiplied.
    addHangingNet(1.62, 1.4, 0.2, Math.PI / 2);
    addHangingNet(-1.55, 1.05, 0.25, Math.PI / 2, 0.25, 0.8);
    // These buoys run from z -0.5 to 0.9 along the net's upper edge, which is at about 2.12 m.
    for (let i = 0; i < 6; i++) addBuoy(pieces, 1.64, 2.1, -0.5 + 0.28 * i, 0.07);
    for (const [x, z] of [
      [1.9, 1.7],
      [-1.6, 1.8],
      [2.2, 0.9],
    ] as const) {
      addBuoy(pieces, x, 0.12, z, 0.14);
    }
    // Both the traps and the hanging nets must be in the list by now; a piece pushed later would
    // not be drawn.
    const netMesh = ilhaMeshUV(netPieces, ilhaNetMat());
    // The net material is transparent and writes no depth, so the nets are drawn after transparent
    // objects with a lower render order.
    netMesh.renderOrder = 2;
    group.add(netMesh);

    // bucket and basket on the pier, where the net is cast
    const bucketX = ILHA_PX + 0.6;
    const bucketZ = 12.2;
    // The bucket and the basket get no hut transform: their points are in the island's
    // coordinates. The bucket stands at x -3.9, within the pier's floor, which ends at -3.6.
    ilhaPut(pieces, gCyl(0.17, 0.13, 0.26, 10), 0x7f98a8, ilhaMat(bucketX, 0.23, bucketZ));
    ilhaPut(pieces, gCyl(0.15, 0.15, 0.02, 10), 0x6cc0e0, ilhaMat(bucketX, 0.33, bucketZ));
    ilhaPut(
      pieces,
      gCyl(0.24, 0.18, 0.26, 10),
      0xc9a050,
      ilhaMat(bucketX + 0.1, 0.23, bucketZ + 0.6),
    );
    // A torus stands upright by default; the turn of 1.57 about x lays it flat as the rim, level
    // with the basket's top at 0.36.
    ilhaPut(
      pieces,
      torusGeometry(0.23, 0.03, 12),
      0xa8823a,
      ilhaMat(bucketX + 0.1, 0.36, bucketZ + 0.6, 1, 1, 1, 1.57),
    );
    // The offset serves for both x and z, so the two lumps lie diagonally in the basket.
    for (const x of [-0.07, 0.09]) {
      ilhaPut(
        pieces,
        gIco(0.09, 0),
        0xe0552f,
        ilhaMat(bucketX + 0.1 + x, 0.36, bucketZ + 0.6 + x, 1.2, 0.6, 1),
      );
    }

    ilhaPut(
      pieces,
      gCone(0.11, 0.09, 8),
      0x2b2724,
      ilhaMat(-1.2, 1.98, 1.2),
      FISHING_HUT_TRANSFORM,
    );
    ilhaPut(
      glowingPieces,
      gCyl(0.08, 0.07, 0.18, 8),
      0xffe2a0,
      ilhaMat(-1.2, 1.85, 1.2),
      FISHING_HUT_TRANSFORM,
    );
    // Elements 12 to 14 of a `Matrix4` hold its translation. The halo is added to the group
    // directly, so it needs the lamp's position in the island's coordinates.
    const lampMatrix = ilhaMat(-1.2, 1.85, 1.2).premultiply(FISHING_HUT_TRANSFORM).elements;
    ilhaHalo(group, areaIndex, lampMatrix[12], lampMatrix[13], lampMatrix[14], 2.4);

    const cat = buildSleepingCat();
    // The height of 0.16 is the top of the front step in `buildShed`. Only the position is taken
    // from the matrix, so the hut's yaw has to be added to the cat's rotation separately.
    const catMatrix = ilhaMat(-0.05, 0.16, 1.48).premultiply(FISHING_HUT_TRANSFORM).elements;
    cat.position.set(catMatrix[12], catMatrix[13], catMatrix[14]);
    cat.rotation.y = ILHA_RANCHO.yaw + 0.3;
    group.add(cat);
    obra.cat = cat;
    // The repair number must match that of the group above, or the hut would block the way at a
    // stage where it cannot be seen.
    addRepairObstacle(site, 5, ILHA_RANCHO.x, ILHA_RANCHO.z, 1.5);
    // Two long poles lean towards the front of the roof. Each has a thicker piece at its foot,
    // which follows the same slope: 0.4 m up, both have moved back by 0.07.
    for (const x of [1.25, 1.42]) {
      addPole(pieces, FISHING_HUT_TRANSFORM, 0x9a7a3a, [x, 0.1, 1.75], [x - 0.06, 2.9, 1.25], 0.02);
      addPole(
        pieces,
        FISHING_HUT_TRANSFORM,
        pickNewWoodColour(random),
        [x, 0.1, 1.75],
        [x - 0.01, 0.5, 1.68],
        0.035,
      );
    }
  });

/**
 * Works from the ground upwards: joists, floor, step, posts, beams, roof and walls. The front and
 * the +x side stay open.
 */
function buildShed({ pieces, doubleSidedPieces, random }: RepairGroup) {
  for (const z of [-0.7, 0.7])
    addBeam(
      pieces,
      FISHING_HUT_TRANSFORM,
      pickNewWoodColour(random),
      [-1.5, 0.14, z],
      [1.5, 0.14, z],
      0.16,
    );
  // Eight boards of 0.36 m at steps of 0.38 m run from x -1.33 to 1.33. Their top is at about 0.3,
  // the height on which the furnishings stand.
  for (let i = 0; i < 8; i++) {
    addBox(
      pieces,
      FISHING_HUT_TRANSFORM,
      pickNewWoodColour(random),
      [-1.33 + 0.38 * i, 0.26, 0.05],
      [0.36, 0.07, 2.4],
    );
  }
  addBox(
    pieces,
    FISHING_HUT_TRANSFORM,
    pickNewWoodColour(random),
    [0.2, 0.12, 1.48],
    [1.3, 0.08, 0.5],
  );
  for (const x of [-1.4, 1.4]) {
    addBeam(
      pieces,
      FISHING_HUT_TRANSFORM,
      pickNewWoodColour(random),
      [x, 0, -1.05],
      [x, 2, -1.05],
      0.13,
    );
    // The front posts are 0.42 m higher than those at the back, which gives the roof its slope.
    addBeam(
      pieces,
      FISHING_HUT_TRANSFORM,
      pickNewWoodColour(random),
      [x, 0, 1.15],
      [x, 2.42, 1.15],
      0.13,
    );
    addBeam(
      pieces,
      FISHING_HUT_TRANSFORM,
      pickNewWoodColour(random),
      [x, 1.94, -1.35],
      [x, 2.5, 1.55],
      0.1,
    );
  }
  for (const [y, z] of [
    [2.02, -1.05],
    [2.42, 1.15],
  ] as const) {
    addBeam(
      pieces,
      FISHING_HUT_TRANSFORM,
      pickNewWoodColour(random),
      [-1.65, y, z],
      [1.65, y, z],
      0.1,
    );
  }
  // Negative, so that the front edge rises. It has to fit the side beams, which climb 0.56 m over
  // a depth of 2.9 m.
  const ROOF_SLOPE = -0.2;
  addBox(
    pieces,
    FISHING_HUT_TRANSFORM,
    0xa9823a,
    [0, 2.34, 0.1],
    [3.4, 0.08, 3.05],
    [ROOF_SLOPE, 0, 0],
  );
  // The straw layers are 0.66 m deep but only 0.54 m apart, so neighbours overlap. Their height
  // follows the roof: 2.17 at the back, 2.71 at the front. Each lies 0.09 radians flatter than the
  // roof, which makes the layers look stepped.
  for (let i = 0; i < 6; i++) {
    const z = -1.25 + 0.54 * i;
    const colour = i % 2 ? 0xe6c676 : 0xcfa44c;
    addBox(
      pieces,
      FISHING_HUT_TRANSFORM,
      colour,
      [0, 2.44 + 0.2 * (z - 0.1), z],
      [3.5, 0.1, 0.66],
      [ROOF_SLOPE + 0.09, 0, 0],
    );
  }
  // A fringe of straw along the front edge, tilted downwards. Each strip is at least 0.3 m long,
  // plus a random part.
  for (let i = 0; i < 18; i++) {
    const position = [-1.7 + 0.2 * i, 2.66, 1.74] as const;
    addBox(
      doubleSidedPieces,
      FISHING_HUT_TRANSFORM,
      pickStrawColour(random),
      position,
      [0.15, 0.05, 0.3 + 0.1 * random()],
      [0.7, 0, 0],
    );
  }
  for (let i = 0; i < 6; i++) {
    addBox(
      pieces,
      FISHING_HUT_TRANSFORM,
      pickNewWoodColour(random),
      [0, 0.48 + 0.27 * i, -1.1],
      [2.85, 0.25, 0.07],
    );
    // Only the lowest three boards also get a side board, so that wall ends at about 1.15 m while
    // the back wall reaches almost 2 m.
    if (i < 3)
      addBox(
        pieces,
        FISHING_HUT_TRANSFORM,
        pickNewWoodColour(random),
        [-1.45, 0.48 + 0.27 * i, 0],
        [0.07, 0.25, 2.1],
      );
  }
}

function addFurnishings({ pieces, random }: RepairGroup) {
  ilhaPut(
    pieces,
    gCyl(0.3, 0.27, 0.7, 12),
    0x8a5c34,
    ilhaMat(-0.95, 0.64, -0.6),
    FISHING_HUT_TRANSFORM,
  );
  // The hoops are slightly wider than the barrel's largest radius of 0.3, so they stay visible all
  // round.
  for (const y of [0.45, 0.83]) {
    ilhaPut(
      pieces,
      gCyl(0.315, 0.315, 0.05, 12),
      0x3a3633,
      ilhaMat(-0.95, y, -0.6),
      FISHING_HUT_TRANSFORM,
    );
  }
  for (let i = 0; i < 3; i++) addBuoy(pieces, -0.35 + 0.3 * i, 1.35 + 0.16 * (i % 2), -1, 0.12);
  ilhaPut(
    pieces,
    gCyl(0.2, 0.2, 0.06, 10),
    pickNewWoodColour(random),
    ilhaMat(-0.35, 0.68, 0.3),
    FISHING_HUT_TRANSFORM,
  );
  // Three legs at steps of 2.1 radians, about a third of a circle. The feet stand 0.2 m from the
  // middle and the tops 0.1 m, so the legs spread outwards.
  for (let i = 0; i < 3; i++) {
    const angle = 2.1 * i;
    const footPosition = [-0.35 + 0.2 * Math.cos(angle), 0.3, 0.3 + 0.2 * Math.sin(angle)] as const;
    addPole(
      pieces,
      FISHING_HUT_TRANSFORM,
      pickNewWoodColour(random),
      footPosition,
      [-0.35 + 0.1 * Math.cos(angle), 0.66, 0.3 + 0.1 * Math.sin(angle)],
      0.03,
    );
  }
  // Two crossed oars in front of the back wall, mirrored by `side`. The blade's turn of 0.88
  // matches the shaft, which goes 1.4 m sideways and 1.15 m up; changing an end point means
  // changing this angle.
  for (const side of [-1, 1]) {
    addBeam(
      pieces,
      FISHING_HUT_TRANSFORM,
      0xc9a46a,
      [0.7 * side, 0.6, -1.02],
      [-0.7 * side, 1.75, -1.02],
      0.045,
    );
    addBox(
      pieces,
      FISHING_HUT_TRANSFORM,
      0xc9a46a,
      [-0.78 * side, 1.85, -1.02],
      [0.16, 0.34, 0.03],
      [0, 0, 0.88 * side],
    );
  }
  // The crate reaches from the floor to 0.61, where the first crab trap stands.
  addBox(pieces, FISHING_HUT_TRANSFORM, 0xa87444, [0.72, 0.45, 0.42], [0.8, 0.32, 0.6]);
  for (const y of [0.37, 0.53])
    addBox(pieces, FISHING_HUT_TRANSFORM, 0x8a5a34, [0.72, y, 0.73], [0.82, 0.05, 0.03]);
}

/** Adds a buoy: orange, with a white band. */
function addBuoy(pieces: ScenePiece[], x: number, y: number, z: number, size: number) {
  // Ball and band are modelled for radius 1 and scaled together, so the band always sticks out by
  // 3%: at size 0.14 its radius is 0.144.
  ilhaPut(pieces, gIco(1, 1), BUOY_COLOUR, ilhaMat(x, y, z, size), FISHING_HUT_TRANSFORM);
  ilhaPut(
    pieces,
    gCyl(1.03, 1.03, 0.35, 10),
    0xffffff,
    ilhaMat(x, y, z, size),
    FISHING_HUT_TRANSFORM,
  );
}

/** Adds a crab trap (`covo`): netting in a frame of thin bars. */
function covo(
  pieces: ScenePiece[],
  netPieces: NetPiece[],
  [x, y, z]: readonly [number, number, number],
  angle: number,
) {
  // Includes the hut's transform, so the netting and the bars can both be given in the trap's own
  // coordinates.
  const trapTransform = ilhaMat(x, y, z, 1, 1, 1, 0, angle).premultiply(FISHING_HUT_TRANSFORM);
  netPieces.push({ geometry: gBox(0.5, 0.3, 0.36), transform: trapTransform, textureRepeat: 1.6 });
  // Each pass adds a rectangle of four bars, at the bottom and at the top; the upright edges have
  // none.
  for (const dy of [-0.15, 0.15]) {
    for (const dz of [-0.18, 0.18])
      addBox(pieces, trapTransform, 0x7a5a3a, [0, dy, dz], [0.52, 0.03, 0.03]);
    for (const dx of [-0.25, 0.25])
      addBox(pieces, trapTransform, 0x7a5a3a, [dx, dy, 0], [0.03, 0.03, 0.38]);
  }
}

function addSign({ pieces, random }: RepairGroup) {
  // The hangers end at 2.42, just below the board's upper edge at 2.45, so no gap shows.
  for (const x of [-0.3, 0.3])
    addBeam(pieces, FISHING_HUT_TRANSFORM, 0x8a6a3a, [x, 2.62, 1.62], [x, 2.42, 1.66], 0.02);
  addBox(
    pieces,
    FISHING_HUT_TRANSFORM,
    pickNewWoodColour(random),
    [0, 2.24, 1.68],
    [0.95, 0.42, 0.05],
  );
  ilhaPut(
    pieces,
    gIco(0.13, 1),
    0x2f86c0,
    ilhaMat(0.05, 2.24, 1.72, 1.7, 0.8, 0.25),
    FISHING_HUT_TRANSFORM,
  );
  // The turn of -1.57 about z points the cone's tip towards the flattened ball, so the two form a
  // fish with its tail at -x.
  ilhaPut(
    pieces,
    gCone(0.1, 0.16, 3),
    0x2f86c0,
    ilhaMat(-0.22, 2.24, 1.72, 1, 1, 0.25, 0, 0, -1.57),
    FISHING_HUT_TRANSFORM,
  );
  // The body is stretched to a half height of 0.16, so its top at 2.08 meets the end of the cord.
  // The tail's tip reaches up into the body.
  for (const [i, x] of [0.75, 1].entries()) {
    addPole(pieces, FISHING_HUT_TRANSFORM, 0xb8a070, [x, 2.4, 1.3], [x, 2.08, 1.3], 0.012);
    const fishColour = i ? 0xd0a060 : 0xb8c4cc;
    ilhaPut(
      pieces,
      gIco(0.08, 1),
      fishColour,
      ilhaMat(x, 1.92, 1.3, 0.8, 2, 0.4),
      FISHING_HUT_TRANSFORM,
    );
    ilhaPut(
      pieces,
      gCone(0.07, 0.1, 3),
      fishColour,
      ilhaMat(x, 1.74, 1.3, 1, 1, 0.4),
      FISHING_HUT_TRANSFORM,
    );
  }
}
