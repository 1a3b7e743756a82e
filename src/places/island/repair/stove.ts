/*
 * Builds the outdoor stove and the cistern as one group that the fourth repair reveals, and
 * registers an obstacle for each. Solid parts are placed relative to the stove or cistern, shifted
 * into the hut's coordinates and carried to the island by `HUT_TRANSFORM`. Fire, halo and smoke
 * bypass that transform, so their positions go through `hutToIsland` instead. Fire and smoke puffs
 * are also stored in `obra`, which gives other code access to them.
 */
import { Group, Sprite, SpriteMaterial } from 'three';
import { gCone, gCyl, gIco, torusGeometry } from '../../../engine/core/shapes';
import { glowTexture } from '../../../engine/models/lamp';
import { ilhaHalo } from '../../scenery/halos';
import { ilhaMat, ilhaMesh, ilhaPut, type ScenePiece } from '../../scenery/pieces';
import { ilhaHutXZ, obra } from '../island';
import {
  addBeam,
  addBox,
  addPole,
  addRepairObstacle,
  buildRepairGroup,
  HUT_TRANSFORM,
  pickNewWoodColour,
  pickStoneColour,
  type RepairGroup,
  type RepairSite,
} from './stage';

/** Position of the stove, left of the hut, in the hut's coordinates. */
const STOVE_X = -3.2;
const STOVE_Z = 0.9;
/** Position of the cistern, at the hut's front right corner, in the hut's coordinates. */
const CISTERN_X = 2.55;
const CISTERN_Z = 1.95;

/** Converts a point of the hut to the island's coordinates. */
const hutToIsland = (x: number, y: number, z: number) => {
  // Height passes through unchanged, because the hut's transform turns about y and moves in x and
  // z only.
  const point = ilhaHutXZ(x, z);
  return [point.x, y, point.z] as const;
};

/** Builds the stove and the cistern, which appear with the fourth repair. */
export const buildStoveAndCistern = (site: RepairSite) =>
  buildRepairGroup(site, 4, 99, (repairGroup) => {
    buildStove(repairGroup);
    buildCistern(repairGroup);
    // Obstacles are kept apart from the group's visibility, so the 4 passed here must match the
    // group's 4. Otherwise one could walk through the stove or bump into something unseen.
    for (const [x, z, radius] of [
      [STOVE_X, STOVE_Z, 0.8],
      [CISTERN_X, CISTERN_Z, 0.62],
    ] as const) {
      const point = ilhaHutXZ(x, z);
      addRepairObstacle(site, 4, point.x, point.z, radius);
    }
  });

function buildStove({ pieces, group, areaIndex, random }: RepairGroup) {
  const stoveToHut = (x: number, y: number, z: number) => [STOVE_X + x, y, STOVE_Z + z] as const;
  for (const side of [-1, 1])
    addBox(
      pieces,
      HUT_TRANSFORM,
      pickStoneColour(random),
      stoveToHut(0.5 * side, 0.42, 0),
      [0.32, 0.84, 0.9],
    );
  addBox(
    pieces,
    HUT_TRANSFORM,
    pickStoneColour(random),
    stoveToHut(0, 0.42, -0.34),
    [1.1, 0.84, 0.24],
  );
  addBox(pieces, HUT_TRANSFORM, pickStoneColour(random), stoveToHut(0, 0.1, 0), [1.2, 0.2, 0.95]);
  // The dark hollow of the fireplace. Its width of 0.68 exactly fills the space between the side
  // blocks, whose inner faces are at 0.34 on either side.
  addBox(pieces, HUT_TRANSFORM, 0x1d1714, stoveToHut(0, 0.45, -0.12), [0.68, 0.6, 0.3]);
  // Stones that roughen the surface: the first eight on the front at z = 0.45, the rest on the
  // sides at x = 0.66, exactly on the blocks' outer faces, so about half of each sticks out. Odd
  // and even numbers alternate between right and left.
  for (let i = 0; i < 16; i++) {
    const side = i % 2 ? 1 : -1;
    const isFront = i < 8;
    const x = isFront ? side * (0.42 + 0.16 * random()) : side * 0.66;
    const z = isFront ? 0.45 : -0.4 + 0.8 * random();
    const transform = ilhaMat(
      ...stoveToHut(x, 0.12 + 0.68 * random(), z),
      0.13,
      0.1,
      0.1,
      0,
      6 * random(),
    );
    ilhaPut(pieces, gIco(1, 0), pickStoneColour(random), transform, HUT_TRANSFORM);
  }
  addBox(pieces, HUT_TRANSFORM, 0x3a3633, stoveToHut(0, 0.88, 0), [1.36, 0.07, 0.98]);
  // a pot and a clay kettle
  ilhaPut(
    pieces,
    gCyl(0.2, 0.17, 0.24, 12),
    0x4a4643,
    ilhaMat(...stoveToHut(-0.28, 1.03, 0.08)),
    HUT_TRANSFORM,
  );
  ilhaPut(
    pieces,
    torusGeometry(0.2, 0.02, 12),
    0x6a6663,
    ilhaMat(...stoveToHut(-0.28, 1.15, 0.08), 1, 1, 1, Math.PI / 2),
    HUT_TRANSFORM,
  );
  ilhaPut(pieces, gIco(0.17, 1), 0xb8643c, ilhaMat(...stoveToHut(0.3, 1.05, 0.1)), HUT_TRANSFORM);
  addPole(
    pieces,
    HUT_TRANSFORM,
    0xb8643c,
    stoveToHut(0.4, 1.06, 0.14),
    stoveToHut(0.56, 1.2, 0.2),
    0.03,
  );
  ilhaPut(
    pieces,
    gCyl(0.06, 0.09, 0.07, 8),
    0x8a4a2c,
    ilhaMat(...stoveToHut(0.3, 1.22, 0.1)),
    HUT_TRANSFORM,
  );

  // Shared by the chimney's cap and the smoke, so the puffs start where the chimney ends.
  const chimneyTop = stoveToHut(0, 2.32, -0.42);
  addBox(
    pieces,
    HUT_TRANSFORM,
    pickStoneColour(random),
    stoveToHut(0, 1.55, -0.42),
    [0.42, 1.4, 0.36],
  );
  addBox(pieces, HUT_TRANSFORM, pickStoneColour(random), chimneyTop, [0.56, 0.12, 0.5]);
  // Stacks six logs in rows of three, two and one. Each row is shifted by half the spacing of
  // 0.26, so its logs rest in the hollows below: log 3 is at x = -0.13 and y = 0.31, log 5 at x =
  // 0 and y = 0.52.
  for (let i = 0; i < 6; i++) {
    const [x, y] =
      i < 3 ? [-0.26 + 0.26 * i, 0.1] : i < 5 ? [-0.13 + 0.26 * (i - 3), 0.31] : [0, 0.52];
    addPole(
      pieces,
      HUT_TRANSFORM,
      pickNewWoodColour(random),
      stoveToHut(1.15 + x, y, -0.45),
      stoveToHut(1.15 + x, y, 0.35),
      0.115,
    );
  }

  // the fire is a separate mesh, because it is animated
  const flamePieces: ScenePiece[] = [];
  // The flames are modelled around the fire's own origin near their base, so scaling the mesh
  // leaves them in place.
  ilhaPut(flamePieces, gCone(0.2, 0.42, 7), 0xff8a24, ilhaMat(0, 0.2, 0));
  ilhaPut(flamePieces, gCone(0.11, 0.26, 6), 0xfff0a0, ilhaMat(0, 0.13, 0.06));
  for (const x of [-0.2, 0.2])
    ilhaPut(flamePieces, gIco(0.07, 0), 0xff5a20, ilhaMat(x, 0.04, 0.04));
  const fire = ilhaMesh(flamePieces, 'glow');
  fire.position.set(...hutToIsland(...stoveToHut(0, 0.21, 0.14)));
  group.add(fire);
  obra.fire = fire;
  ilhaHalo(group, areaIndex, ...hutToIsland(...stoveToHut(0, 0.5, 0.5)), 2.8, 0xffa850);

  const smokePuffs = new Group();
  const [x, y, z] = hutToIsland(...chimneyTop);
  // The phases are a third of a cycle apart, so the puffs can follow one another. Each has a
  // material of its own, because opacity belongs to the material and they have to fade separately.
  // They start invisible, and without depth writing they don't cut holes into each other where
  // they overlap.
  for (const phase of [0, 1 / 3, 2 / 3]) {
    const settings = { map: glowTexture(), color: 0xd8d4cc, transparent: true, depthWrite: false };
    const sprite = new Sprite(new SpriteMaterial({ ...settings, opacity: 0 }));
    sprite.position.set(x, y, z);
    smokePuffs.add(sprite);
    obra.smoke.push({ sprite, x, y, z, phase });
  }
  group.add(smokePuffs);
}

function buildCistern({ pieces, random }: RepairGroup) {
  const cisternToHut = (x: number, y: number, z: number) =>
    [CISTERN_X + x, y, CISTERN_Z + z] as const;
  ilhaPut(
    pieces,
    gCyl(0.5, 0.46, 1.05, 14),
    0x9a6a3c,
    ilhaMat(...cisternToHut(0, 0.62, 0)),
    HUT_TRANSFORM,
  );
  // The hoops' radius of 0.52 exceeds the barrel's 0.5 at its widest, so they stand out all
  // around.
  for (const y of [0.25, 0.62, 1]) {
    ilhaPut(
      pieces,
      gCyl(0.52, 0.52, 0.06, 14),
      0x3a3633,
      ilhaMat(...cisternToHut(0, y, 0)),
      HUT_TRANSFORM,
    );
  }
  // The water's surface is at 1.155, 0.01 above the barrel's upper edge, so the barrel can't cover
  // it.
  ilhaPut(
    pieces,
    gCyl(0.45, 0.45, 0.03, 14),
    0x6cc0e0,
    ilhaMat(...cisternToHut(0, 1.14, 0)),
    HUT_TRANSFORM,
  );
  // The lid is pushed to one side and leaves part of the water open for the pipe.
  addBox(
    pieces,
    HUT_TRANSFORM,
    pickNewWoodColour(random),
    cisternToHut(-0.2, 1.18, 0.05),
    [0.5, 0.05, 0.92],
    [0, 0.15, 0],
  );
  addBox(pieces, HUT_TRANSFORM, 0x8a8580, cisternToHut(0, 0.34, 0.54), [0.06, 0.06, 0.16]);
  ilhaPut(
    pieces,
    gCyl(0.17, 0.13, 0.24, 10),
    0x8a8d92,
    ilhaMat(...cisternToHut(0.02, 0.12, 0.75)),
    HUT_TRANSFORM,
  );
  // half a bamboo pipe leads rainwater from the roof into the cistern
  addPole(pieces, HUT_TRANSFORM, 0xb8b060, [-2.2, 2.5, 2.08], [2.35, 2.3, 2.08], 0.06);
  // Starts exactly where the pipe ends and drops to 1.2, just above the water. The two ends must
  // be moved together.
  addBeam(pieces, HUT_TRANSFORM, 0xa09850, [2.35, 2.3, 2.08], cisternToHut(0.05, 1.2, 0.05), 0.08);
}
