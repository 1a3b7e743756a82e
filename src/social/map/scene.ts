import { Color, DoubleSide, Fog, HemisphereLight, MeshLambertMaterial, Scene } from 'three';
import { lit } from '../../engine/core/colours';
import { mulberry32 } from '../../engine/core/random';
import { touch } from '../../shell/controls/touch';
import type { Person } from '../wire';
import { type Copies, dropCopies, finishCopies, makeCopies, stand } from './copies';
import { eye } from './eye';
import { type Field, makeField, mark, markWay, TRAIL, WATER, YARD } from './field';
import { bridge, makeGround } from './ground';
import { CASTLE, farms } from './houses';
import { closePicture, dropLand, openPicture, showLand } from './picture';
import { type Lot, type Plan, planOf, TO_TRAIL } from './plan';
import { makeSun } from './shadow';
import { type MapHouse, mapa } from './state';
import { plants, plantWoods, standing } from './woods';
import './answers';

export { closePicture };

const HAZE = 0xf3dcb6;

/** Builds and shows the map of these people's farms; false if it can't be drawn. */
export function buildMap(people: readonly Person[]): boolean {
  if (!openPicture()) return false;
  dropLand();
  const plan = planOf(people.length);
  const order = devInBack(people.slice(0, plan.farms), plan.lots);
  const copies = makeCopies();
  const field = layField(plan);
  mapa.casas = order.map((g, i) => settle(copies, field, g, plan.lots[i] as Lot));
  mapa.grande = plan.villages > 1 || plan.columns > (touch.on ? 3 : 4);
  for (const { x, z } of plan.bridges) stand(copies, bridge(), standing(x, z, 1, 0.08));
  plantWoods(copies, field, plan, mulberry32(7));

  const scene = new Scene();
  const fog = new Fog(HAZE);
  scene.background = new Color(HAZE);
  scene.fog = fog;
  const sun = makeSun();
  const { x0, x1, z0, z1 } = plan;
  const { mesh, textures } = makeGround(field, (x0 + x1) / 2, (z0 + z1) / 2, x1 - x0, z1 - z0);
  // houses have no back faces here, so their front faces have to throw the shadow
  const paint = new MeshLambertMaterial({ vertexColors: true, shadowSide: DoubleSide });
  const solid = new Set([...farms().map((farm) => farm?.shape), bridge()]);
  finishCopies(copies, paint, (shape) => solid.has(shape));
  scene.add(
    new HemisphereLight(0xd6ecff, 0x8a9a5f, lit(0.62)),
    sun,
    sun.target,
    mesh,
    copies.group,
  );

  openAt(plan);
  showLand({
    scene,
    fog,
    sun,
    copies,
    free: () => {
      dropCopies(copies);
      for (const one of [...textures, mesh.geometry, mesh.material, paint, sun]) {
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

function layField(plan: Plan): Field {
  const field = makeField(plan);
  for (const line of plan.trails) markWay(field, TRAIL, line, 2.6);
  for (const line of plan.brooks) markWay(field, WATER, line, 3.6);
  return field;
}

/** Places a person's farm on its lot. */
function settle(copies: Copies, field: Field, g: Person, lot: Lot): MapHouse {
  const { x, z, back } = lot;
  const level = g.dev ? CASTLE : Math.min(4, Math.max(1, g.casa));
  const farm = farms()[level];
  if (!farm) throw new Error(`Não há fazenda de nível ${level}`);
  stand(copies, farm.shape, standing(x, z));
  mark(field, YARD, x, z + 1, 7);
  for (let way = 2; way < TO_TRAIL; way += 0.5) mark(field, TRAIL, x, z + way, 0.65);

  const { trees, pines, flowers } = plants();
  const extra = (shape = trees[0], dx = 0, dz = 0, size = 1) => {
    if (shape) stand(copies, shape, standing(x + dx, z + dz, size, dx));
  };
  if (level === CASTLE) {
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
    zc: lot.zc - (level === CASTLE && back ? 2.5 : 0),
  };
}

/**
 * Points the camera at the first farm, which is the player's own. If a castle is near, the target is chosen so that its
 * name plate is visible, too.
 */
function openAt({ lots, zc }: Plan) {
  const [first] = mapa.casas;
  const near = mapa.casas.filter((one) => first && Math.abs(one.zc - first.zc) <= 3);
  eye.at = { x: first?.x ?? 0, z: Math.min(...near.map((one) => one.zc), first?.zc ?? zc) };
  const xs = lots.map(({ x }) => x);
  const zs = lots.map((lot) => lot.zc);
  eye.lim = {
    x0: Math.min(...xs) - 4,
    x1: Math.max(...xs) + 4,
    z0: Math.min(...zs) - 6,
    z1: Math.max(...zs) + 6,
  };
}
