import { Color, DoubleSide, Fog, HemisphereLight, MeshLambertMaterial, Scene } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { mulberry32 } from '../../engine/core/random';
import { touch } from '../../shell/controls/touch';
import type { Person } from '../wire';
import { addCopy, buildCopies, type Copies, disposeCopies, makeCopies } from './copies';
import { eye } from './eye';
import { createField, type GroundField, markCircle, markPath, TRAIL, WATER, YARD } from './field';
import { bridge, createGround } from './ground';
import { CASTLE_LEVEL, farmModels } from './houses';
import { closePicture, disposeLand, openPicture, showLand } from './picture';
import { type Lot, type MapPlan, planMap, TRAIL_DISTANCE } from './plan';
import { makeSun } from './shadow';
import { type MapHouse, mapa } from './state';
import { groundMatrix, plants, plantWoods } from './woods';
import './answers';

export { closePicture };

const HAZE_COLOUR = 0xf3dcb6;

/** Builds and shows the map of these people's farms; false if it can't be drawn. */
export function buildMap(people: readonly Person[]): boolean {
  if (!openPicture()) return false;
  disposeLand();
  const plan = planMap(people.length);
  const order = devInBack(people.slice(0, plan.farms), plan.lots);
  const copies = makeCopies();
  const field = drawPaths(plan);
  mapa.casas = order.map((g, i) => addFarm(copies, field, g, plan.lots[i] as Lot));
  mapa.grande = plan.villages > 1 || plan.columns > (touch.on ? 3 : 4);
  for (const { x, z } of plan.bridges) addCopy(copies, bridge(), groundMatrix(x, z, 1, 0.08));
  plantWoods(copies, field, plan, mulberry32(7));

  const scene = new Scene();
  const fog = new Fog(HAZE_COLOUR);
  scene.background = new Color(HAZE_COLOUR);
  scene.fog = fog;
  const sun = makeSun();
  const { x0, x1, z0, z1 } = plan;
  const { mesh, textures } = createGround(field, (x0 + x1) / 2, (z0 + z1) / 2, x1 - x0, z1 - z0);
  // houses have no back faces here, so their front faces have to throw the shadow
  const material = new MeshLambertMaterial({ vertexColors: true, shadowSide: DoubleSide });
  const shadowReceivers = new Set([...farmModels().map((farm) => farm?.shape), bridge()]);
  buildCopies(copies, material, (shape) => shadowReceivers.has(shape));
  scene.add(
    new HemisphereLight(0xd6ecff, 0x8a9a5f, lightIntensity(0.62)),
    sun,
    sun.target,
    mesh,
    copies.group,
  );

  setStartView(plan);
  showLand({
    scene,
    fog,
    sun,
    copies,
    free: () => {
      disposeCopies(copies);
      for (const one of [...textures, mesh.geometry, mesh.material, material, sun]) {
        (one as { dispose(): void }).dispose();
      }
      mapa.casas = [];
    },
  });
  return true;
}

/**
 * Moves the developer's farm to a back row, because in the front row the castle would hide the farm behind it: swaps it
 * with the nearest farm that isn't the player's own.
 */
export function devInBack(people: readonly Person[], lots: readonly Lot[]): Person[] {
  const order = [...people];
  const dev = order.findIndex(({ dev, eu }) => dev && !eu);
  if (dev < 0 || lots[dev]?.back) return order;
  for (let far = 1; far < order.length; far++) {
    const other = [dev + far, dev - far].find((i) => order[i] && !order[i]?.eu && lots[i]?.back);
    if (other === undefined) continue;
    [order[dev], order[other]] = [order[other] as Person, order[dev] as Person];
    break;
  }
  return order;
}

function drawPaths(plan: MapPlan): GroundField {
  const field = createField(plan);
  for (const line of plan.trails) markPath(field, TRAIL, line, 2.6);
  for (const line of plan.brooks) markPath(field, WATER, line, 3.6);
  return field;
}

/** Places a person's farm on its lot. */
function addFarm(copies: Copies, field: GroundField, g: Person, lot: Lot): MapHouse {
  const { x, z, back } = lot;
  const level = g.dev ? CASTLE_LEVEL : Math.min(4, Math.max(1, g.casa));
  const farm = farmModels()[level];
  if (!farm) throw new Error(`Não há fazenda de nível ${level}`);
  addCopy(copies, farm.shape, groundMatrix(x, z));
  markCircle(field, YARD, x, z + 1, 7);
  for (let way = 2; way < TRAIL_DISTANCE; way += 0.5) markCircle(field, TRAIL, x, z + way, 0.65);

  const { trees, pines, flowers } = plants();
  const extra = (shape = trees[0], dx = 0, dz = 0, size = 1) => {
    if (shape) addCopy(copies, shape, groundMatrix(x + dx, z + dz, size, dx));
  };
  if (level === CASTLE_LEVEL) {
    extra(pines[0], 4.9, -2.4, 0.9);
    extra(pines[1], 2, -3.6, 0.7);
    extra(flowers, -4.9, 1.6);
    extra(flowers, 4.9, 2.2);
    extra(flowers, -1.8, 5.2);
  } else if (level > 2) {
    extra(flowers, 3.6, 1.9);
    extra(flowers, -3.6, 5.4);
    extra(trees[0], 4.8, -1.5, 0.7);
  }
  return {
    x,
    z,
    g,
    y: farm.top,
    px: x + farm.px,
    pz: z + farm.pz,
    // the castle's name plate is higher, and needs more room above
    zc: lot.zc - (level === CASTLE_LEVEL && back ? 2.5 : 0),
  };
}

/**
 * Points the camera at the first farm, which is the player's own. If a castle is near, the target is chosen so that its
 * name plate is visible, too.
 */
function setStartView({ lots, zc }: MapPlan) {
  const [first] = mapa.casas;
  const nearbyHouses = mapa.casas.filter((one) => first && Math.abs(one.zc - first.zc) <= 3);
  eye.at = { x: first?.x ?? 0, z: Math.min(...nearbyHouses.map((one) => one.zc), first?.zc ?? zc) };
  const xs = lots.map(({ x }) => x);
  const zs = lots.map((lot) => lot.zc);
  eye.lim = {
    x0: Math.min(...xs) - 4,
    x1: Math.max(...xs) + 4,
    z0: Math.min(...zs) - 6,
    z1: Math.max(...zs) + 6,
  };
}
