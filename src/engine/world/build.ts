import { hook } from '../core/hook';
import { mulberry32 } from '../core/random';
import { set } from '../core/set';
import { scene } from '../core/stage';
import { buildMuralModel } from '../models/board';
import { buildMarketStall } from '../models/market';
import { buildWell } from '../models/well';
import { buildFence } from './fence';
import { grain } from './grain';
import { buildFlowers, buildGrass } from './greenery';
import { buildGround } from './ground';
import { drawInGroups } from './groups';
import { HOUSE, MARKET, WELL } from './landmarks';
import { worldLook } from './look';
import { farmHouse, moveHouse, moveWell, well } from './moving';
import { buildRocks, genRocks } from './rocks';
import { cullInstances } from './sight';
import { buildSky } from './sky';
import { obstacles } from './solid';
import { spots } from './spots';
import { buildTrees, genTrees, TI } from './trees';
import { buildSea } from './water';

/** Colour of the well's roof at its first level. */
const ROOF_COLOR = 0x8a3a2a;

/**
 * The steps of building the world that take longest. Their results are kept, so the start of the game can run them one
 * by one before `buildWorld`.
 */
export const SLOWEST_STEPS = [
  grain,
  () => buildWell(ROOF_COLOR),
  buildMarketStall,
  buildMuralModel,
];

/** Puts the house in its place, with the model of its level. */
export const placeHouse = hook((): void => moveHouse(HOUSE.x, HOUSE.z, HOUSE.rot));

/** What other modules add to the world and isn't built yet, in the order of their layers. */
const pendingBuilds: (() => void)[] = [];

/**
 * Adds something to the farm's world. `build` runs when the world is built, or soon after if the world exists already.
 * What `build` adds in turn comes right after it.
 */
export const addToWorld = (build: () => void) => void pendingBuilds.push(build);

/** Builds the next thing that was added; returns false if there is none. An error in one doesn't stop the others. */
export function buildNext(): boolean {
  const [next, ...others] = pendingBuilds.splice(0);
  if (!next) return false;
  try {
    next();
  } catch (error) {
    console.error(error);
  }
  pendingBuilds.push(...others);
  return true;
}

/**
 * Builds the farm's world, once, before any saved game is loaded. Trees, rocks and plants share one seeded random
 * generator, so the order is fixed, and house and well must be where a new farm has them.
 */
export function buildWorld(): void {
  const rnd = mulberry32(4242);
  drawInGroups(scene, cullInstances);
  buildSky();
  const ground = buildGround();
  buildSea();
  buildHouse();
  buildWellAndMarket();
  genTrees(rnd);
  buildTrees();
  genRocks(rnd);
  buildRocks();
  buildFence();
  const grass = buildGrass(rnd);
  const flowers = buildFlowers(rnd);
  set(worldLook, {
    ground,
    grass: grass.material,
    leaves: TI.blobs.material,
    flowers,
    flowersN: flowers.rows.most,
  });
  while (buildNext());
}

function buildHouse() {
  scene.add(farmHouse.group);
  obstacles.push(farmHouse.obs);
  const { x, z } = HOUSE;
  spots.push(
    { id: 'casa', x, z, r: 1.5, label: 'Casa', sub: 'Entrar em casa' },
    {
      id: 'casainfo',
      x,
      z,
      r: 2,
      label: 'Casa',
      sub: 'Clique para ver a casa e fazer a reforma',
    },
  );
  placeHouse();
}

function buildWellAndMarket() {
  set(well, buildWell(ROOF_COLOR));
  scene.add(well.group);
  obstacles.push(well.obs);
  spots.push({ id: 'poco', ...WELL, r: 2, label: 'Poço', sub: 'Encher o regador' });
  moveWell(WELL.x, WELL.z, WELL.rot);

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
    r: 1.8,
    label: 'Mercado',
    sub: 'Vender colheita e comprar',
  });
}
