import { Group, type LineSegments, type Object3D } from 'three';
import * as v from 'valibot';
import { fence } from '../../defence/fence/fence';
import { nowSeconds } from '../../engine/core/later';
import { scene } from '../../engine/core/stage';
import { STEPS } from '../../engine/core/steps';
import { CHAPEUS } from '../../engine/models/hats';
import { MARKET } from '../../engine/world/landmarks';
import { setStaticSolid } from '../../engine/world/solid';
import { isNight } from '../../farm/clock';
import { player } from '../../farm/player';
import { api, readReply } from '../../online/account/api';
import { gfx } from '../../render/graphics/options';
import { addPole } from '../fair/models';
import { type Bulb, createBulbs, createCords, natalCores, natalFio } from './bulbs';
import { natalGorro, natalNoel, natalPinheirao, pineRadiusAt } from './models';
import { lastAnswer, NATAL, natalTeste } from './state';

// Christmas on the farm: lights along the fence and over the market, a big pine, Santa, and red hats for the workers.

/** Seconds between two requests to the server. */
const NATAL_CADA = 60;
/** Seconds between two blinks. */
const BLINK_INTERVAL = 0.8;
/** Seconds between two checks of who needs a hat. */
const HAT_CHECK_INTERVAL = 1;
/** Seconds from opening the page to the first request. */
const FIRST_REQUEST_DELAY = 1.5;

const replySchema = v.object({ natal: v.boolean() });

async function natalPergunta() {
  const read = readReply(await api('GET', '/eventos', undefined, { noAuth: true }), replySchema);
  if (!read) return;
  NATAL.quer = read.natal;
  lastAnswer.keep(read);
}

/** Places of the poles, in metres from the centre of the market. The pine and Santa are placed the same way. */
const POLE_PLACES = [
  [-7, -6],
  [7, -6],
  [7, 6],
  [-7, 6],
] as const;
const PINE_PLACE = [-4.6, -3.2] as const;
const SANTA_PLACE = [6, 0.2] as const;
const circle = (x: number, z: number, r: number) => ({ x: MARKET.x + x, z: MARKET.z + z, r });
const obs = [
  ...POLE_PLACES.map(([x, z]) => circle(x, z, 0.15)),
  circle(...PINE_PLACE, 1.1),
  circle(...SANTA_PLACE, 0.5),
];

/** Builds the decorations when Christmas first begins. */
function natalMonta() {
  const group = new Group();
  const market = new Group();
  market.position.set(MARKET.x, 0, MARKET.z);
  group.add(market);
  for (const [x, z] of POLE_PLACES) addPole(market, x, z, 3.4, 0.08);
  const pine = natalPinheirao();
  pine.group.position.set(PINE_PLACE[0], 0, PINE_PLACE[1]);
  const santa = natalNoel();
  santa.root.position.set(SANTA_PLACE[0], 0, SANTA_PLACE[1]);
  santa.root.rotation.y = -0.35;
  market.add(pine.group, santa.root);
  return {
    group,
    star: pine.star,
    santa,
    bulbs: [] as Bulb[],
    meshes: null as Meshes | null,
    cord: null as LineSegments | null,
    fence: '',
  };
}
type Meshes = ReturnType<typeof createBulbs>;
let natal: ReturnType<typeof natalMonta> | null = null;

/** Returns a text that changes when the fence does, as after buying land. */
const describeFence = () =>
  [fence.secs.length, fence.secs[0]?.key, fence.secs.at(-1)?.key].join(':');

function natalLampadas(on: NonNullable<typeof natal>) {
  for (const mesh of on.meshes ?? []) {
    mesh.removeFromParent();
    mesh.dispose();
  }
  on.cord?.removeFromParent();
  on.cord?.geometry.dispose();
  const list: Bulb[] = [];
  for (const { ax, az, bx, bz, nx, nz } of fence.secs) {
    const dx = 0.06 * nx;
    const dz = 0.06 * nz;
    natalFio(list, [ax + dx, 1.02, az + dz], [bx + dx, 1.02, bz + dz], 0.18, 0.45);
  }
  const at = (x: number, y: number, z: number) => [MARKET.x + x, y, MARKET.z + z] as const;
  for (const [i, [x, z]] of POLE_PLACES.entries()) {
    const [x1, z1] = POLE_PLACES[(i + 1) % 4] ?? POLE_PLACES[0];
    natalFio(list, at(x, 3.3, z), at(x1, 3.3, z1), 0.55, 0.5);
  }
  natalFio(list, at(-1.6, 2.3, -0.75), at(1.6, 2.3, -0.75), 0.12, 0.32);
  for (let k = 0; k < 60; k++) {
    const u = k / 59;
    const angle = u * 4.5 * 2 * Math.PI;
    const y = 0.75 + 3.5 * u;
    const r = pineRadiusAt(y) + 0.05;
    const [x, , z] = at(
      PINE_PLACE[0] + r * Math.cos(angle),
      y,
      PINE_PLACE[1] + r * Math.sin(angle),
    );
    list.push({ x, y, z, c: k % 4 });
  }
  on.bulbs = list;
  on.meshes = createBulbs(list);
  on.cord = createCords(list);
  on.group.add(...on.meshes, on.cord);
  on.fence = describeFence();
}

// --- hats ---

/** The red hat that replaces each usual one. */
const redHats = new WeakMap<Group, Group>();

const isWithin = (node: Object3D | null, root: Object3D): boolean =>
  !!node && (node === root || isWithin(node.parent, root));

/** True for hats of people who work on the farm. Players keep their own hats, and so do people who live elsewhere. */
function needsRedHat(hat: Group): boolean {
  const own = [player.rig?.root, natal?.santa.root].some((root) => root && isWithin(hat, root));
  return NATAL.on && !own && !isPlayer(hat) && isWithin(hat, scene);
}

/** True if a player of a shared farm wears this hat. */
const isPlayer = (hat: Object3D | null): boolean =>
  !!hat && (hat.userData.jogador === true || isPlayer(hat.parent));

function natalGorros() {
  for (const hat of CHAPEUS) {
    if (!hat.parent) continue;
    const wants = needsRedHat(hat);
    let red = redHats.get(hat);
    if (wants && !red) {
      red = natalGorro(Number(hat.userData.H) || 0);
      hat.parent.add(red);
      redHats.set(hat, red);
    }
    if (!red) continue;
    red.visible = wants;
    hat.visible = !wants;
  }
}

function natalLiga(on: boolean) {
  natal ??= on ? natalMonta() : null;
  NATAL.on = on;
  if (!natal) return;
  if (on) scene.add(natal.group);
  else natal.group.removeFromParent();
  for (const one of obs) setStaticSolid(one, on);
  natalGorros();
}

const at = { ask: FIRST_REQUEST_DELAY, blink: 0, hats: 0 };
let fase = 0;

STEPS.natal = () => {
  const time = nowSeconds();
  if (!natalTeste && time >= at.ask) {
    at.ask = time + NATAL_CADA;
    void natalPergunta();
  }
  if (NATAL.quer !== NATAL.on) natalLiga(NATAL.quer);
  if (!NATAL.on || !natal) return;
  if (!natal.meshes || natal.fence !== describeFence()) {
    natalLampadas(natal);
    at.blink = 0;
  }
  if (time >= at.blink && natal.meshes) {
    at.blink = time + BLINK_INTERVAL;
    fase = 1 - fase;
    natalCores(natal.bulbs, natal.meshes, fase, isNight());
    natal.meshes[1].visible = isNight() && gfx.vidro;
  }
  if (time >= at.hats) {
    at.hats = time + HAT_CHECK_INTERVAL;
    natalGorros();
  }
  natal.star.rotation.y = 0.8 * time;
  natal.santa.armR.rotation.z = -2.5 + 0.35 * Math.sin(5 * time);
};
