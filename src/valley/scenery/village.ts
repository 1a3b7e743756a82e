/*
 * Sets the village down in a Site, and also works out where its lights and smoke belong.
 * addVillage drives the work: cottages, board, well and the two small roofs go in as objects,
 * while lamp posts, paving and flower beds are put into the site's shared lists of pieces. The
 * exported positions are computed when the module loads, partly from the same house table that
 * places the cottages, so doorstep light and chimney smoke follow a house that is moved. Random
 * tints, turns and heights draw on the site's one random function, so reordering the calls changes
 * the details of what comes later.
 */
import { Group } from 'three';
import { localToWorld, pointAbove } from '../../engine/core/points';
import { gCyl, gIco } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { buildMuralModel } from '../../engine/models/order-board';
import { roofTileMaterials } from '../../engine/models/roofs';
import { buildWell } from '../../engine/models/well';
import { foliageGeometry, rockGeometry } from '../../engine/world/wild-shapes';
import { ilhaHalo } from '../../places/scenery/halos';
import { ilhaLampPost } from '../../places/scenery/lamp-post';
import { ilhaMat, ilhaPut, ilhaTint } from '../../places/scenery/pieces';
import { mixColours, type Site } from '../../places/scenery/site';
import { VALE_CASAS, VALE_PRACA, valeTrilhaD } from '../shape';
import { VILLAGE_WELL } from '../trees';
import type { PuffSource } from './clouds';
import { buildCottage, CHIMNEY_TOP, tileSmallRoof, weatheredColour } from './cottage';
import { STOVE_SMOKE_POSITIONS } from './workplaces';

/**
 * Indexed by house number in addVillage, where a cast hides a missing entry from the type checker.
 * Keep at least as many colours here as there are houses in VALE_CASAS.
 */
const PLASTER_COLOURS = [0xf7ead0, 0xf4e2c2, 0xfaf0dc, 0xf3dcc0, 0xf2e6e0];

/** Positions of the lanterns around the square, along the trails and at the bridges. */
export const LANTERN_POSITIONS: readonly (readonly [x: number, z: number])[] = [
  [-5.8, 28.9],
  [13.4, 27],
  [7.3, 21.8],
  [11.6, 37.4],
  [-14, 33.3],
  [-27, 34],
  [6.6, 12.4],
  [-1.8, -14],
  [-28.4, -4.8],
  [10.2, -18.6],
  [41.6, 22.6],
];

/** Points in front of the houses. At night, light from the windows and lanterns falls on the ground there. */
export const DOORSTEP_POSITIONS = VALE_CASAS.map(
  ({ x, z, yaw }) => [x + 3.1 * Math.sin(yaw), z + 3.1 * Math.cos(yaw)] as const,
);

/** Sources of smoke: a little from every chimney, more from the cook's stove and pot. */
export const SMOKE_SOURCES: readonly PuffSource[] = [
  ...VALE_CASAS.map((house) => {
    // CHIMNEY_TOP is measured from the cottage's own origin, so x and z have to be turned by the
    // house's yaw before the height is added.
    const [x, y, z] = CHIMNEY_TOP;
    return {
      ...pointAbove(localToWorld(house, house.yaw, x, z), y),
      puffWidth: 1.7,
      riseHeight: 4.2,
      density: 1.5,
    };
  }),
  { ...STOVE_SMOKE_POSITIONS[0], puffWidth: 0.75, riseHeight: 1.8, density: 0.95 },
  { ...STOVE_SMOKE_POSITIONS[1], puffWidth: 0.5, riseHeight: 0.9, density: 0.9 },
];

/** Builds the village: five cottages around the square, the board in its middle, the well, lanterns and flowers. */
export function addVillage(site: Site): void {
  const { pieces, glowingPieces, areaContents, areaIndex, random, addObjects, addCollider } = site;
  VALE_CASAS.forEach(({ x, z, yaw, roof }, houseIndex) => {
    const house = buildCottage(roof, PLASTER_COLOURS[houseIndex] as number, houseIndex);
    house.position.set(x, 0, z);
    house.rotation.y = yaw;
    addObjects(house);
    // The lamp's glow sits 2.5 m out from the house's centre in the direction it faces. With yaw 0
    // that is (x, z + 2.5); with a quarter turn it is (x + 2.5, z). DOORSTEP_POSITIONS uses the
    // same rule with 3.1 m.
    const lampX = x + 2.5 * Math.sin(yaw);
    const lampZ = z + 2.5 * Math.cos(yaw);
    ilhaHalo(areaContents.group, areaIndex, lampX, 1.9, lampZ, 2.4);
  });

  const { group: board } = buildMuralModel();
  board.position.set(VALE_PRACA.x, 0.05, VALE_PRACA.z);
  board.scale.setScalar(1.12);
  const wellRoofColour = weatheredColour(0x3f7fd9);
  const { group: well } = buildWell(wellRoofColour);
  well.position.set(VILLAGE_WELL.x, 0, VILLAGE_WELL.z);
  // well and board have small roofs with the same tiles as the houses
  const wellRoof = new Group();
  // The roofs copy the position of the well and the board, and the board's scale too, so those
  // must be set before this point.
  wellRoof.position.copy(well.position);
  tileSmallRoof(wellRoof, [2.78, 0, 0.46], 0.62, [2.24, 1.04], roofTileMaterials(wellRoofColour));
  const boardRoof = new Group();
  boardRoof.position.copy(board.position);
  boardRoof.rotation.y = Math.PI / 2;
  boardRoof.scale.copy(board.scale);
  tileSmallRoof(
    boardRoof,
    [2.48, 0, 0.23],
    0.5,
    [2.74, 0.56],
    roofTileMaterials(weatheredColour(0xb8432f)),
  );
  addObjects(board, well, mergeModel(wellRoof), mergeModel(boardRoof));

  addPaving(site);
  addFlowerBeds(site);
  for (const [x, z] of LANTERN_POSITIONS) {
    ilhaLampPost(pieces, glowingPieces, areaContents.group, areaIndex, x, z, 2.6);
    // The collider covers the post but ends inside the ring of stones, whose centres lie 0.3 m
    // out.
    addCollider(x, z, 0.25);
    // Steps of 1.26 radians are a fifth of a full turn, so five stones close the ring.
    for (let i = 0; i < 5; i++) {
      const stoneTransform = ilhaMat(
        x + 0.3 * Math.cos(1.26 * i),
        0.05,
        z + 0.3 * Math.sin(1.26 * i),
        0.16,
      );
      ilhaPut(pieces, rockGeometry(), ilhaTint(0xa39c90, random), stoneTransform);
    }
  }
}

/** Paves the square with rings of flagstones around the notice board. */
function addPaving({ pieces, random }: Site) {
  for (let ringIndex = 0; ringIndex < 6; ringIndex++) {
    const radius = 1.5 + 0.95 * ringIndex;
    // Stones keep about 1.02 m between centres on every ring, so outer rings get more of them:
    // radius 1.5 gives 9.24, rounded to 9, and radius 2.45 gives 15.
    const stoneCount = Math.round((2 * Math.PI * radius) / 1.02);
    for (let i = 0; i < stoneCount; i++) {
      // Odd rings are shifted by half a stone, so that their joints don't all line up with those
      // of the rings beside them.
      const ringAngle = (2 * Math.PI * (i + 0.5 * (ringIndex % 2))) / stoneCount;
      const x = VALE_PRACA.x + radius * Math.cos(ringAngle);
      const z = VALE_PRACA.z + radius * Math.sin(ringAngle);
      // The turn keeps the stone's longer side, 0.5 against 0.43, along the ring. At a height of
      // 0.05 around y = 0.005 the stone is half sunk and its top lies at 0.03.
      const stoneTransform = ilhaMat(x, 0.005, z, 0.5, 0.05, 0.43, 0, -ringAngle - Math.PI / 2);
      ilhaPut(
        pieces,
        gCyl(1, 1.05, 1, 6),
        ilhaTint(ringIndex % 3 === 1 ? 0xc9b48e : 0xd9c8a4, random, 0.09),
        stoneTransform,
      );
    }
  }
}

const PETAL_COLOURS = [0xff6f91, 0xffd34e, 0xffffff, 0xb98af0, 0xff9a4a];

/** Adds flower beds on an oval around the square, except where there are trails and houses. */
function addFlowerBeds({ pieces, random }: Site) {
  for (let bedIndex = 0; bedIndex < 26; bedIndex++) {
    const ringAngle = (2 * Math.PI * bedIndex) / 26;
    const x = VALE_PRACA.x + 13 * Math.cos(ringAngle);
    const z = VALE_PRACA.z + 10 * Math.sin(ringAngle);
    const isNearHouse = VALE_CASAS.some((house) => Math.hypot(x - house.x, z - house.z) < 3.6);
    // A skipped bed still uses up its bedIndex, so the places and petal colours of the other beds
    // don't shift when a house or trail moves.
    if (isNearHouse || valeTrilhaD(x, z) < 2.2) continue;
    // The border stones follow an oval of 0.95 by 0.7, just outside the soil's 0.9 by 0.66, and so
    // hide its edge.
    for (let i = 0; i < 9; i++) {
      const angle = (2 * Math.PI * i) / 9;
      const stoneTransform = ilhaMat(
        x + 0.95 * Math.cos(angle),
        0.06,
        z + 0.7 * Math.sin(angle),
        0.22,
        0.17,
        0.2,
        0,
        6 * random(),
      );
      ilhaPut(pieces, rockGeometry(), ilhaTint(0xb4ab9c, random), stoneTransform);
    }
    ilhaPut(pieces, gCyl(1, 1, 0.1, 12), 0x5f4228, ilhaMat(x, 0.05, z, 0.9, 1, 0.66));
    const petalColour = PETAL_COLOURS[bedIndex % 5] as number;
    for (let flower = 0; flower < 14; flower++) {
      // Turning 2.4 radians per flower while the distance grows with the square root spreads the
      // flowers evenly in a spiral. The last one, number 13, is 0.72 m out, still within the
      // soil's 0.9.
      const angle = 2.4 * flower;
      const distance = 0.2 * Math.sqrt(flower);
      const flowerX = x + distance * Math.cos(angle);
      const flowerZ = z + 0.72 * distance * Math.sin(angle);
      // Flowers get lower towards the edge, which gives the bed a domed top: 0.42 at the centre
      // and about 0.28 for the outermost, plus up to 0.08 at random.
      const flowerHeight = 0.42 - 0.2 * distance + 0.08 * random();
      if (flower % 2 === 0) {
        const leafTransform = ilhaMat(flowerX, 0.66 * flowerHeight, flowerZ, 0.25, 0.22, 0.23);
        ilhaPut(pieces, foliageGeometry(), flower % 4 ? 0x5c9c3a : 0x70b044, leafTransform);
      }
      const flowerColour = mixColours(petalColour, 0xffffff, 0.3 * random()).getHex();
      ilhaPut(
        pieces,
        gIco(0.1, 0),
        flowerColour,
        ilhaMat(flowerX, flowerHeight + 0.12, flowerZ, 1, 0.8, 1, 0, 6 * random()),
      );
    }
  }
}
