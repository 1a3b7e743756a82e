import { PlaneGeometry } from 'three';
import { ball, gBox, gCyl, gIco, sharedGeometry, torusGeometry } from '../../engine/core/shapes';
import { ilhaLampPost } from '../scenery/lamp-post';
import { ilhaBeam, ilhaMat, ilhaPut, ilhaTint } from '../scenery/pieces';
import type { Site } from '../scenery/site';

const WOOD_COLOUR = 0x5a3d26;
const CRATE_COLOUR = 0xa87444;
const STAVE_COLOUR = 0x7a5232;
const HOOP_COLOUR = 0x3a3633;

/** Positions of the lamps near the door to the farm, as [x, z]. */
export const DOOR_LAMP_POSITIONS = [
  [-2.8, 5.4],
  [2.4, 5.4],
] as const;

/** Adds things to the beach and the grass: rowing boat, crates, barrels, campfire, drying nets, lamps and a sign. */
export function furnishClearing(site: Site): void {
  const { pieces, glowingPieces, addPiece, addCollider, areaContents, areaIndex } = site;
  addRowingBoat(site);
  for (const [x, y, z, angle] of [
    [-4.4, 0.35, -5.6, 0.2],
    [-3.2, 0.35, -6.3, -0.4],
    [-4.3, 1.02, -5.6, 0.5],
  ] as const) {
    addCrate(site, x, y, z, angle);
  }
  addCollider(-4.2, -5.7, 0.9);
  addCollider(-3.2, -6.3, 0.7);
  for (const [x, z] of [
    [3.9, -6.6],
    [4.7, -5.8],
    [4.1, -5.2],
  ] as const) {
    addPiece(gCyl(0.33, 0.3, 0.85, 12), STAVE_COLOUR, x, 0.42, z);
    addPiece(gCyl(0.29, 0.29, 0.02, 12), 0x946a44, x, 0.86, z);
    for (const y of [0.18, 0.66]) addPiece(gCyl(0.345, 0.345, 0.06, 12), HOOP_COLOUR, x, y, z);
    addCollider(x, z, 0.45);
  }
  addCampfire(site);
  addFishingNets(site);

  // a fallen log, with moss along its back
  addPiece(gCyl(0.3, 0.36, 4.2, 9), WOOD_COLOUR, -9.6, 0.28, -1.2, 1, 1, 1, 0, 0.36, Math.PI / 2);
  addPiece(gIco(1, 1), 0x5a8a3a, -9.9, 0.52, -1.1, 1.1, 0.12, 0.26, 0, 0.36);
  addPiece(gIco(1, 1), 0x6a9a42, -8.4, 0.5, -1.65, 0.5, 0.12, 0.24, 0, 0.36);
  addCollider(-10.4, -0.9, 0.6);
  addCollider(-8.8, -1.5, 0.6);

  for (const [x, z] of DOOR_LAMP_POSITIONS) {
    ilhaLampPost(pieces, glowingPieces, areaContents.group, areaIndex, x, z, 2.2);
    addCollider(x, z, 0.3);
  }
  addPiece(gBox(0.12, 1.5, 0.12), WOOD_COLOUR, -1.9, 0.75, -6.6);
  addPiece(gBox(0.95, 0.4, 0.07), 0xc99a5e, -1.9, 1.3, -6.52, 1, 1, 1, 0, 0, 0.05);
  addPiece(gBox(0.7, 0.04, 0.09), 0x8a5c34, -1.9, 1.36, -6.51, 1, 1, 1, 0, 0, 0.05);
  addCollider(-1.9, -6.6, 0.3);
}

function addCrate({ addPiece, random }: Site, x: number, y: number, z: number, angle: number) {
  addPiece(gBox(0.7, 0.62, 0.7), ilhaTint(CRATE_COLOUR, random), x, y, z, 1, 1, 1, 0, angle);
  for (const dy of [-0.26, 0.26]) {
    addPiece(gBox(0.76, 0.1, 0.76), ilhaTint(0x8a5c34, random), x, y + dy, z, 1, 1, 1, 0, angle);
  }
}

/** Adds a rowing boat that lies upside down. */
function addRowingBoat({ pieces, addCollider }: Site) {
  const boatTransform = ilhaMat(-7.6, 0.05, -6.8, 1, 1, 1, 0, 0.6);
  ilhaPut(pieces, ball(1, 16, 12), 0x4f7a78, ilhaMat(0, 0, 0, 0.74, 0.62, 1.7), boatTransform);
  // the boat's rim, which touches the ground
  ilhaPut(
    pieces,
    torusGeometry(1, 0.06, 24),
    0x8a5a3a,
    ilhaMat(0, 0.03, 0, 0.76, 1.72, 1, 1.57),
    boatTransform,
  );
  ilhaPut(pieces, gBox(0.09, 0.1, 2), 0x8a5a3a, ilhaMat(0, 0.58, 0), boatTransform);
  addCollider(-7.9, -7.4, 1);
  addCollider(-7.3, -6.2, 1);
}

function addCampfire({ addPiece, random, addCollider }: Site) {
  const x = 6.6;
  const z = -1.8;
  addPiece(gCyl(0.62, 0.62, 0.03, 14), 0x4a453e, x, 0, z);
  for (let i = 0; i < 8; i++) {
    const angle = (i * Math.PI) / 4;
    const stoneColour = ilhaTint(0x8a867e, random, 0.1);
    addPiece(
      gIco(0.2, 0),
      stoneColour,
      x + 0.75 * Math.cos(angle),
      0.1,
      z + 0.75 * Math.sin(angle),
      1,
      0.8,
      1,
      0,
      i,
    );
  }
  for (const angle of [0.3, 1.4, 2.5]) {
    addPiece(gCyl(0.08, 0.1, 0.95, 6), 0x2b2622, x, 0.13, z, 1, 1, 1, Math.PI / 2 - 0.12, angle);
  }
  addCollider(x, z, 1);
}

/** Adds nets that hang between two poles to dry. */
function addFishingNets({ pieces, doubleSidedPieces, addPiece, addCollider }: Site) {
  for (const x of [8.2, 10.6]) {
    addPiece(gCyl(0.07, 0.09, 2, 7), WOOD_COLOUR, x, 1, -5.8);
    addCollider(x, -5.8, 0.3);
  }
  ilhaBeam(pieces, gCyl(1, 1, 1, 6), 0x8a6a48, 8, 1.9, -5.8, 10.8, 1.9, -5.8, 0.05);
  for (let i = 0; i < 6; i++) {
    const colour = i % 2 ? 0x4a7a6a : 0x3a6a5a;
    const length = 1.05 + 0.25 * Math.sin(2 * i);
    const transform = ilhaMat(
      8.5 + 0.36 * i,
      1.87 - length / 2,
      -5.8,
      0.34,
      length,
      1,
      0.1,
      0.25 * (-1) ** i,
    );
    ilhaPut(
      doubleSidedPieces,
      sharedGeometry('flat', () => new PlaneGeometry(1, 1)),
      colour,
      transform,
    );
  }
}
