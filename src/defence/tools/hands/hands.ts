import { angDiff } from '../../../engine/core/maths';
import type { Pos } from '../../../engine/core/points';
import { set } from '../../../engine/core/set';
import { l2w, w2l } from '../../../farm/building/space';
import type { Building } from '../../../farm/buildings';
import { navGo, type Walker } from '../../../farm/nav/walk';
import { player } from '../../../farm/player';
import { workHours } from '../../../farm/workers/day';
import { doorSpot, workHouse } from '../../../farm/workers/worker';
import type { Attendant } from '../../../production/stations/attendant';
import { animatedElsewhere, postOf } from '../../../production/stations/frame';
import { stationDefOf } from '../../../production/stations/station';
import { sitPose, walkPose, waveArm } from './poses';
import { findStationPath, floorHeight, placeStool, SEATS, type Seat } from './seats';

// The people who work at the farm's buildings. Without work they sit on a stool beside the building; in the evening
// they walk to the workers' house, and in the morning back.

/** Where a worker wants to be: at work, on the stool, or asleep in the house. */
type Goal = 'post' | 'seat' | 'house';

interface WorkerState {
  /**
   * post: moved by the station; seat: sitting, or about to; inside: walking at the building; road: walking on the farm;
   * house: asleep
   */
  at: 'post' | 'seat' | 'inside' | 'road' | 'house';
  /** destination, and the rest of the path at the building */
  goal: Goal;
  route: Pos[];
  /** position and path on the farm, in world coordinates */
  walker: Walker;
  phase: number;
  /** from 0 (standing) to 1 (sitting) */
  sits: number;
  /** seconds left of waving, and whether the worker has greeted the player since the player came near */
  waves: number;
  greeted: boolean;
}

const workerStates = new WeakMap<Attendant, WorkerState>();

/** Walking speeds in metres per second: to work, back from it, and on the farm. */
const SPEED_TO_WORK = 1.9;
const SPEED_FROM_WORK = 1.7;
const FARM_SPEED = 2.1;
/** Distance in metres within which a worker greets the player, and beyond which the greeting can happen again. */
const GREETING_DISTANCE = 5;
const GREET_AGAIN_DISTANCE = 9;

const entranceOf = (seat: Seat) => seat.gate ?? seat;

/** Returns the place where the worker is working, or waits beside finished goods. */
function findWorkPlace(building: Building, seat: Seat): Pos {
  const wait = building.job?.done ? stationDefOf(building)?.waitAt : undefined;
  return wait ?? seat.work?.(building) ?? postOf(building) ?? seat;
}

function createWorkerState(building: Building, npc: Attendant, seat: Seat): WorkerState {
  if (building.group) placeStool(building.group, seat);
  const asleep = !workHours() && !!workHouse();
  const state: WorkerState = {
    at: asleep ? 'house' : 'seat',
    goal: 'seat',
    route: [],
    walker: { pos: { x: 0, z: 0 }, yaw: 0, moving: 0, nav: null },
    phase: 0,
    sits: 1,
    waves: 0,
    greeted: false,
  };
  placeAt(npc, seat, seat, seat.yaw);
  workerStates.set(npc, state);
  return state;
}

function placeAt({ r: { root } }: Attendant, seat: Seat, { x, z }: Pos, yaw = root.rotation.y) {
  root.position.set(x, floorHeight(seat, z), z);
  root.rotation.y = yaw;
}

/** Puts a worker at the post at once, because there is work or because the player slept through the night. */
function moveToPost(building: Building, npc: Attendant, state: WorkerState, seat: Seat) {
  placeAt(npc, seat, findWorkPlace(building, seat), postOf(building)?.yaw);
  walkPose(npc, 0, 0);
  set(state, { at: 'post', sits: 0 });
}

animatedElsewhere.answer((building, npc, busy, dt) => {
  const seat = Object.hasOwn(SEATS, building.type) ? SEATS[building.type] : undefined;
  if (!seat) return false;
  const state = workerStates.get(npc) ?? createWorkerState(building, npc, seat);
  const wants: Goal = busy ? 'post' : workHours() ? 'seat' : 'house';
  const { root } = npc.r;

  if (state.at === 'house' || state.at === 'road') {
    if (wants === 'post' || (state.goal === 'house' && state.at === 'road' && wants === 'seat')) {
      moveToPost(building, npc, state, seat);
    } else {
      walkOnFarm(building, npc, state, seat, wants, dt);
      return true;
    }
  }
  root.visible = true;
  if (state.at === 'post') {
    const { x, z } = findWorkPlace(building, seat);
    const there = Math.hypot(root.position.x - x, root.position.z - z) < 0.6;
    if (wants === 'post' && there) return false;
    startWalking(building, npc, state, seat, wants);
  }
  if (state.at === 'seat') sitOnStool(building, npc, state, seat, wants, dt);
  else {
    if (state.goal !== wants) startWalking(building, npc, state, seat, wants);
    walkInside(building, npc, state, seat, dt);
  }
  return true;
});

// --- at the building ---

/** Starts walking to a goal at the building. */
function startWalking(
  building: Building,
  npc: Attendant,
  state: WorkerState,
  seat: Seat,
  goal: Goal,
) {
  const to = { post: findWorkPlace(building, seat), seat, house: entranceOf(seat) }[goal];
  const { x, z } = npc.r.root.position;
  set(state, { at: 'inside', goal, route: findStationPath(seat, { x, z }, to) });
}

function turnTo({ r: { root } }: Attendant, yaw: number, k: number) {
  root.rotation.y += angDiff(root.rotation.y, yaw) * Math.min(1, k);
}

function sitOnStool(
  building: Building,
  npc: Attendant,
  state: WorkerState,
  seat: Seat,
  wants: Goal,
  dt: number,
) {
  const stays = wants === 'seat';
  state.sits = Math.min(1, Math.max(0, state.sits + dt * (stays ? 2.5 : -3.5)));
  sitPose(npc, 1 - (1 - state.sits) ** 3, seat.h, floorHeight(seat, seat.z));
  if (!stays) {
    if (!state.sits) startWalking(building, npc, state, seat, wants);
    return;
  }
  const playerPlace = w2l(building, player.pos.x, player.pos.z);
  const dx = playerPlace.x - seat.x;
  const dz = playerPlace.z - seat.z;
  const d = Math.hypot(dx, dz);
  turnTo(npc, d < 8 ? Math.atan2(dx, dz) : seat.yaw, 5 * dt);
  if (d > GREET_AGAIN_DISTANCE) state.greeted = false;
  if (d < GREETING_DISTANCE && state.sits === 1 && !state.greeted) {
    state.greeted = true;
    state.waves = 1.8;
  }
  if (state.waves <= 0) return;
  state.waves -= dt;
  waveArm(npc, dt);
}

function walkInside(
  building: Building,
  npc: Attendant,
  state: WorkerState,
  seat: Seat,
  dt: number,
) {
  const { position } = npc.r.root;
  const { route, goal } = state;
  const far = (p: Pos) => Math.hypot(p.x - position.x, p.z - position.z);
  while (route[0] && far(route[0]) < 0.08) route.shift();
  const next = route[0];
  if (!next) {
    walkPose(npc, 0, 0);
    state.at = goal === 'house' ? (workHouse() ? 'road' : 'house') : goal;
    if (state.at === 'road') startOnFarm(building, npc, state);
    return;
  }
  const step = Math.min(1, ((goal === 'post' ? SPEED_TO_WORK : SPEED_FROM_WORK) * dt) / far(next));
  const dx = next.x - position.x;
  const dz = next.z - position.z;
  position.x += dx * step;
  position.z += dz * step;
  position.y = floorHeight(seat, position.z);
  turnTo(npc, Math.atan2(dx, dz), 10 * dt);
  state.phase += 9 * dt;
  walkPose(npc, state.phase, 1);
}

// --- on the farm ---

/** Places the worker's model. It is always a child of the building's model, even far from it. */
function placeModel(building: Building, { r: { root } }: Attendant, { pos, yaw }: Walker) {
  const { x, z } = w2l(building, pos.x, pos.z);
  root.position.set(x, 0, z);
  root.rotation.y = yaw - (building.rot * Math.PI) / 2;
}

function startOnFarm(building: Building, { r: { root } }: Attendant, { walker }: WorkerState) {
  const { x, z } = l2w(building, root.position.x, root.position.z);
  const yaw = root.rotation.y + (building.rot * Math.PI) / 2;
  set(walker, { pos: { x, z }, yaw, nav: null });
}

/** Moves a worker between the building and the workers' house. */
function walkOnFarm(
  building: Building,
  npc: Attendant,
  state: WorkerState,
  seat: Seat,
  wants: Goal,
  dt: number,
) {
  const { root } = npc.r;
  const { walker } = state;
  const house = workHouse();
  if (state.at === 'house') {
    root.visible = false;
    if (wants === 'house') return;
    if (!house) {
      moveToPost(building, npc, state, seat);
      return;
    }
    const { x, z } = doorSpot(house);
    set(walker, { pos: { x, z }, yaw: 0, nav: null });
    set(state, { at: 'road', goal: 'seat' });
  }
  if (state.goal !== wants) walker.nav = null;
  state.goal = wants;
  const home = wants === 'house';
  const gate = entranceOf(seat);
  const to = home ? doorSpot(house ?? building) : l2w(building, gate.x, gate.z);
  walker.moving = 0;
  const way = navGo(walker, to.x, to.z, home ? 0.9 : 0.35, dt, FARM_SPEED);
  root.visible = true;
  state.phase += 9 * dt * walker.moving;
  placeModel(building, npc, walker);
  walkPose(npc, state.phase, walker.moving);
  if (way === 'walk') return;
  // if there is no path, the worker appears at the destination
  if (home) {
    state.at = 'house';
    root.visible = false;
  } else {
    placeAt(npc, seat, gate);
    startWalking(building, npc, state, seat, 'seat');
  }
}
