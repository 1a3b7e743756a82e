import { Group } from 'three';
import { localToWorld, pointAbove } from '../../engine/core/points';
import { gCyl, gIco } from '../../engine/core/shapes';
import { buildMuralModel } from '../../engine/models/board';
import { mergeModel } from '../../engine/models/merge';
import { tileMats } from '../../engine/models/roofs';
import { buildWell } from '../../engine/models/well';
import { crownShape, rockShape } from '../../engine/world/wild-shapes';
import { ilhaHalo } from '../../places/scenery/halos';
import { ilhaLampPost } from '../../places/scenery/lamp-post';
import { ilhaMat, ilhaPut, ilhaTint } from '../../places/scenery/pieces';
import { mixColours, type Site } from '../../places/scenery/site';
import { VALE_CASAS, VALE_PRACA, valeTrilhaD } from '../shape';
import { VILLAGE_WELL } from '../trees';
import type { Outlet } from './clouds';
import { buildCottage, CHIMNEY_TOP, tileSmallRoof, weatheredColour } from './cottage';
import { STOVE_OUTLETS } from './trades';

const PLASTER_COLOURS = [0xf7ead0, 0xf4e2c2, 0xfaf0dc, 0xf3dcc0, 0xf2e6e0];

/** Positions of the lanterns around the square, along the trails and at the bridges. */
export const LANTERNS: readonly (readonly [x: number, z: number])[] = [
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

/** Positions in front of the houses where windows and lanterns light the ground at night. */
export const DOORSTEPS = VALE_CASAS.map(
  ({ x, z, yaw }) => [x + 3.1 * Math.sin(yaw), z + 3.1 * Math.cos(yaw)] as const,
);

/** Sources of smoke: a little from every chimney, more from the cook's stove and pot. */
export const SMOKE_OUTLETS: readonly Outlet[] = [
  ...VALE_CASAS.map((house) => {
    const [x, y, z] = CHIMNEY_TOP;
    return {
      ...pointAbove(localToWorld(house, house.yaw, x, z), y),
      wide: 1.7,
      high: 4.2,
      dense: 1.5,
    };
  }),
  { ...STOVE_OUTLETS[0], wide: 0.75, high: 1.8, dense: 0.95 },
  { ...STOVE_OUTLETS[1], wide: 0.5, high: 0.9, dense: 0.9 },
];

/** Builds the village: five cottages around the square, the board in its middle, the well, lanterns and flowers. */
export function addVillage(site: Site): void {
  const { P, G, ground, a, r, add, solid } = site;
  VALE_CASAS.forEach(({ x, z, yaw, roof }, n) => {
    const house = buildCottage(roof, PLASTER_COLOURS[n] as number, n);
    house.position.set(x, 0, z);
    house.rotation.y = yaw;
    add(house);
    const fx = x + 2.5 * Math.sin(yaw);
    const fz = z + 2.5 * Math.cos(yaw);
    ilhaHalo(ground.group, a, fx, 1.9, fz, 2.4);
  });

  const { group: board } = buildMuralModel();
  board.position.set(VALE_PRACA.x, 0.05, VALE_PRACA.z);
  board.scale.setScalar(1.12);
  const blue = weatheredColour(0x3f7fd9);
  const { group: well } = buildWell(blue);
  well.position.set(VILLAGE_WELL.x, 0, VILLAGE_WELL.z);
  // well and board have small roofs with the same tiles as the houses
  const overWell = new Group();
  overWell.position.copy(well.position);
  tileSmallRoof(overWell, [2.78, 0, 0.46], 0.62, [2.24, 1.04], tileMats(blue));
  const overBoard = new Group();
  overBoard.position.copy(board.position);
  overBoard.rotation.y = Math.PI / 2;
  overBoard.scale.copy(board.scale);
  tileSmallRoof(overBoard, [2.48, 0, 0.23], 0.5, [2.74, 0.56], tileMats(weatheredColour(0xb8432f)));
  add(board, well, mergeModel(overWell), mergeModel(overBoard));

  addPaving(site);
  addFlowerBeds(site);
  for (const [x, z] of LANTERNS) {
    ilhaLampPost(P, G, ground.group, a, x, z, 2.6);
    solid(x, z, 0.25);
    for (let k = 0; k < 5; k++) {
      const at = ilhaMat(x + 0.3 * Math.cos(1.26 * k), 0.05, z + 0.3 * Math.sin(1.26 * k), 0.16);
      ilhaPut(P, rockShape(), ilhaTint(0xa39c90, r), at);
    }
  }
}

/** Adds rings of flagstones around the board. */
function addPaving({ P, r }: Site) {
  for (let ring = 0; ring < 6; ring++) {
    const far = 1.5 + 0.95 * ring;
    const count = Math.round((2 * Math.PI * far) / 1.02);
    for (let k = 0; k < count; k++) {
      const ringAngle = (2 * Math.PI * (k + 0.5 * (ring % 2))) / count;
      const x = VALE_PRACA.x + far * Math.cos(ringAngle);
      const z = VALE_PRACA.z + far * Math.sin(ringAngle);
      const place = ilhaMat(x, 0.005, z, 0.5, 0.05, 0.43, 0, -ringAngle - Math.PI / 2);
      ilhaPut(
        P,
        gCyl(1, 1.05, 1, 6),
        ilhaTint(ring % 3 === 1 ? 0xc9b48e : 0xd9c8a4, r, 0.09),
        place,
      );
    }
  }
}

const PETAL_COLOURS = [0xff6f91, 0xffd34e, 0xffffff, 0xb98af0, 0xff9a4a];

/** Adds flower beds on an oval around the square, except where there are trails and houses. */
function addFlowerBeds({ P, r }: Site) {
  for (let k = 0; k < 26; k++) {
    const ringAngle = (2 * Math.PI * k) / 26;
    const x = VALE_PRACA.x + 13 * Math.cos(ringAngle);
    const z = VALE_PRACA.z + 10 * Math.sin(ringAngle);
    const taken = VALE_CASAS.some((house) => Math.hypot(x - house.x, z - house.z) < 3.6);
    if (taken || valeTrilhaD(x, z) < 2.2) continue;
    for (let i = 0; i < 9; i++) {
      const angle = (2 * Math.PI * i) / 9;
      const stone = ilhaMat(
        x + 0.95 * Math.cos(angle),
        0.06,
        z + 0.7 * Math.sin(angle),
        0.22,
        0.17,
        0.2,
        0,
        6 * r(),
      );
      ilhaPut(P, rockShape(), ilhaTint(0xb4ab9c, r), stone);
    }
    ilhaPut(P, gCyl(1, 1, 0.1, 12), 0x5f4228, ilhaMat(x, 0.05, z, 0.9, 1, 0.66));
    const petal = PETAL_COLOURS[k % 5] as number;
    for (let i = 0; i < 14; i++) {
      const angle = 2.4 * i;
      const far = 0.2 * Math.sqrt(i);
      const px = x + far * Math.cos(angle);
      const pz = z + 0.72 * far * Math.sin(angle);
      const high = 0.42 - 0.2 * far + 0.08 * r();
      if (i % 2 === 0) {
        const leaf = ilhaMat(px, 0.66 * high, pz, 0.25, 0.22, 0.23);
        ilhaPut(P, crownShape(), i % 4 ? 0x5c9c3a : 0x70b044, leaf);
      }
      const pale = mixColours(petal, 0xffffff, 0.3 * r()).getHex();
      ilhaPut(P, gIco(0.1, 0), pale, ilhaMat(px, high + 0.12, pz, 1, 0.8, 1, 0, 6 * r()));
    }
  }
}
