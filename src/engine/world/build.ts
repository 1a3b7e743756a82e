import { hook } from '../core/hook';
import { mulberry32 } from '../core/random';
import { setFields } from '../core/set';
import { scene } from '../core/stage';
import { buildMarketStall } from '../models/market';
import { buildMuralModel } from '../models/order-board';
import { buildWell } from '../models/well';
import { obstacles } from './colliders';
import { cullInstances } from './culling';
import { buildFence } from './fence';
import { buildFlowers, buildGrass } from './greenery';
import { buildGround } from './ground';
import { drawInGroups } from './groups';
import { farmHouse, moveHouse, moveWell, well } from './house-and-well';
import { HOUSE, MARKET, WELL } from './landmarks';
import { grainTexture } from './noise-texture';
import { buildRocks, genRocks } from './rocks';
import { worldLook } from './seasonal-materials';
import { buildSky } from './sky';
import { spots } from './spots';
import { buildTrees, genTrees, TI } from './trees';
import { buildSea } from './water';

/** Colour of the well's roof at its first level. */
const WELL_ROOF_COLOUR = 0x8a3a2a;

/**
 * The steps of building the world that take longest. Their results are kept, so the start of the game can run them one
 * by one before `buildWorld`.
 */
export const SLOWEST_BUILD_STEPS = [
  grainTexture,
  () => buildWell(WELL_ROOF_COLOUR),
  buildMarketStall,
  buildMuralModel,
];

/** Puts the house in its place when the world is built. The module of the house also adds its model. */
export const placeHouse = hook((): void => moveHouse(HOUSE.x, HOUSE.z, HOUSE.quarterTurns));

/** Functions with which other modules add something to the world, and that haven't run yet. */
const pendingBuilds: (() => void)[] = [];

/**
 * Registers a function that adds something to the farm's world. It runs when the world is built, or soon after if the
 * world exists already. If `build` itself calls `queueWorldBuild`, those functions run right after it.
 */
export const queueWorldBuild = (build: () => void) => void pendingBuilds.push(build);

/**
 * Runs the next function of `queueWorldBuild`; returns false if there is none. If it fails, the error is only logged.
 */
export function buildNextWorldPart(): boolean {
  const [buildPart, ...laterBuilds] = pendingBuilds.splice(0);
  if (!buildPart) return false;
  try {
    buildPart();
  } catch (error) {
    console.error(error);
  }
  pendingBuilds.push(...laterBuilds);
  return true;
}

/**
 * Builds the farm's world, once, before any saved game is loaded. Don't change the order of these steps: trees, rocks
 * and plants take their numbers from one seeded random generator, and must always get the same ones. House and well
 * must still be where a new farm has them, because no tree or rock is placed there.
 */
export function buildWorld(): void {
  const random = mulberry32(4242);
  drawInGroups(scene, cullInstances);
  buildSky();
  const ground = buildGround();
  buildSea();
  buildHouse();
  buildWellAndMarket();
  genTrees(random);
  buildTrees();
  genRocks(random);
  buildRocks();
  buildFence();
  const grass = buildGrass(random);
  const flowers = buildFlowers(random);
  setFields(worldLook, {
    ground,
    grass: grass.material,
    leaves: TI.crowns.material,
    flowers,
    flowerCount: flowers.data.drawLimit,
  });
  while (buildNextWorldPart());
}

function buildHouse() {
  scene.add(farmHouse.group);
  obstacles.push(farmHouse.obs);
  const { x, z } = HOUSE;
  spots.push(
    { id: 'casa', x, z, radius: 1.5, label: 'Casa', hint: 'Entrar em casa' },
    {
      id: 'casainfo',
      x,
      z,
      radius: 2,
      label: 'Casa',
      hint: 'Clique para ver a casa e fazer a reforma',
    },
  );
  placeHouse();
}

function buildWellAndMarket() {
  setFields(well, buildWell(WELL_ROOF_COLOUR));
  scene.add(well.group);
  obstacles.push(well.obs);
  spots.push({ id: 'poco', ...WELL, radius: 2, label: 'Poço', hint: 'Encher o regador' });
  moveWell(WELL.x, WELL.z, WELL.quarterTurns);

  const { x, z } = MARKET;
  const stall = buildMarketStall();
  stall.position.set(x, 0, z);
  stall.rotation.y = Math.PI;
  scene.add(stall);
  obstacles.push({ rect: true, x0: x - 1.6, x1: x + 1.6, z0: z - 0.5, z1: z + 0.5 });
  spots.push({
    id: 'barraca',
    x,
    z: z - 1.4,
    radius: 1.8,
    label: 'Mercado',
    hint: 'Vender colheita e comprar',
  });
}
