import { angDiff } from '../../../engine/core/maths';
import type { Pos } from '../../../engine/core/points';
import { setFields } from '../../../engine/core/set';
import { l2w, worldToLocal } from '../../../farm/building/geometry';
import type { Building } from '../../../farm/buildings';
import { navGo, type Walker } from '../../../farm/nav/walk';
import { player } from '../../../farm/player';
import { workHours } from '../../../farm/workers/day';
import { doorSpot, workHouse } from '../../../farm/workers/worker';
import type { Attendant } from '../../../production/stations/attendant';
import {
  defaultWorkPlaceOf,
  isAnimatedByOtherModule,
} from '../../../production/stations/attendants';
import { stationDefOf } from '../../../production/stations/station';
import { poseSitting, poseWalking, waveArm } from './poses';
import { findStationPath, floorHeight, placeStool, SEATS, type Seat } from './seats';

// The people who work at the farm's buildings. Without work they sit on a stool beside the building; in the evening
// they walk to the workers' house, and in the morning back.

/** Where a worker wants to be: at work, on the stool, or asleep in the house. */
type WalkGoal = 'post' | 'seat' | 'house';

/** What the worker of a building is doing. */
interface AttendantState {
  /**
   * post: at work; seat: sitting down, sitting or standing up; inside: walking at the building; road: walking between
   * the building and the workers' house; house: asleep
   */
  place: 'post' | 'seat' | 'inside' | 'road' | 'house';
  /** where the worker is going */
  goal: WalkGoal;
  /** remaining points of the worker's path at the building */
  route: Pos[];
  /** position and path on the farm, in world coordinates */
  walker: Walker;
  walkPhase: number;
  /** how far the worker has sat down, from 0 (standing) to 1 (sitting) */
  sittingShare: number;
  /** seconds for which the worker still waves at the player */
  waveTime: number;
  /** true if the worker has greeted the player since the player came near */
  hasGreeted: boolean;
}

const attendantStates = new WeakMap<Attendant, AttendantState>();

/** Speed in m/s at which a worker walks to work, at the building. */
const SPEED_TO_WORK = 1.9;
/** Speed in m/s at which a worker walks to the stool, or to the building's entrance to leave. */
const SPEED_FROM_WORK = 1.7;
/** Speed in m/s at which a worker walks across the farm. */
const FARM_WALK_SPEED = 2.1;
/** Distance in metres within which a worker greets the player. */
const GREETING_DISTANCE = 5;
/** Distance in metres beyond which the player must have gone before the worker greets them again. */
const GREET_AGAIN_DISTANCE = 9;

const entranceOf = (seat: Seat) => seat.entrance ?? seat;

/** Returns where the worker stands while working, or while finished goods wait for the player. */
function currentWorkPlace(building: Building, seat: Seat): Pos {
  const waitPlace = building.job?.done ? stationDefOf(building)?.waitPos : undefined;
  return waitPlace ?? seat.getMovingWorkPlace?.(building) ?? defaultWorkPlaceOf(building) ?? seat;
}

function createAttendantState(
  building: Building,
  attendant: Attendant,
  seat: Seat,
): AttendantState {
  if (building.model) placeStool(building.model, seat);
  const isAsleep = !workHours() && !!workHouse();
  const state: AttendantState = {
    place: isAsleep ? 'house' : 'seat',
    goal: 'seat',
    route: [],
    walker: { pos: { x: 0, z: 0 }, yaw: 0, walkAnimationStrength: 0, plannedPath: null },
    walkPhase: 0,
    sittingShare: 1,
    waveTime: 0,
    hasGreeted: false,
  };
  placeAt(attendant, seat, seat, seat.yaw);
  attendantStates.set(attendant, state);
  return state;
}

/** Puts a worker's model at a point of the building, on its floor. */
function placeAt({ rig: { root } }: Attendant, seat: Seat, { x, z }: Pos, yaw = root.rotation.y) {
  root.position.set(x, floorHeight(seat, z), z);
  root.rotation.y = yaw;
}

/**
 * Puts a worker who is away from the building at the place of work, without the walk. Used when an order begins, when
 * the player has slept through the night, and when there is no workers' house any more.
 */
function moveToWorkPlace(
  building: Building,
  attendant: Attendant,
  state: AttendantState,
  seat: Seat,
) {
  placeAt(attendant, seat, currentWorkPlace(building, seat), defaultWorkPlaceOf(building)?.yaw);
  poseWalking(attendant, 0, 0);
  setFields(state, { place: 'post', sittingShare: 0 });
}

isAnimatedByOtherModule.answer((building, attendant, hasWork, dt) => {
  const seat = Object.hasOwn(SEATS, building.type) ? SEATS[building.type] : undefined;
  if (!seat) return false;
  const state = attendantStates.get(attendant) ?? createAttendantState(building, attendant, seat);
  const wantedGoal: WalkGoal = hasWork ? 'post' : workHours() ? 'seat' : 'house';
  const { root } = attendant.rig;

  if (state.place === 'house' || state.place === 'road') {
    if (
      wantedGoal === 'post' ||
      (state.goal === 'house' && state.place === 'road' && wantedGoal === 'seat')
    ) {
      moveToWorkPlace(building, attendant, state, seat);
    } else {
      walkOnFarm(building, attendant, state, seat, wantedGoal, dt);
      return true;
    }
  }
  root.visible = true;
  if (state.place === 'post') {
    const { x, z } = currentWorkPlace(building, seat);
    const isAtWork = Math.hypot(root.position.x - x, root.position.z - z) < 0.6;
    if (wantedGoal === 'post' && isAtWork) return false;
    startWalking(building, attendant, state, seat, wantedGoal);
  }
  if (state.place === 'seat') sitOnStool(building, attendant, state, seat, wantedGoal, dt);
  else {
    if (state.goal !== wantedGoal) startWalking(building, attendant, state, seat, wantedGoal);
    walkInside(building, attendant, state, seat, dt);
  }
  return true;
});

// --- at the building ---

/** Makes a worker walk to the place of work, to the stool, or to the building's entrance on the way home. */
function startWalking(
  building: Building,
  attendant: Attendant,
  state: AttendantState,
  seat: Seat,
  goal: WalkGoal,
) {
  const destination = { post: currentWorkPlace(building, seat), seat, house: entranceOf(seat) }[
    goal
  ];
  const { x, z } = attendant.rig.root.position;
  setFields(state, { place: 'inside', goal, route: findStationPath(seat, { x, z }, destination) });
}

function turnTo({ rig: { root } }: Attendant, yaw: number, turnShare: number) {
  root.rotation.y += angDiff(root.rotation.y, yaw) * Math.min(1, turnShare);
}

function sitOnStool(
  building: Building,
  attendant: Attendant,
  state: AttendantState,
  seat: Seat,
  wantedGoal: WalkGoal,
  dt: number,
) {
  const wantsSeat = wantedGoal === 'seat';
  state.sittingShare = Math.min(1, Math.max(0, state.sittingShare + dt * (wantsSeat ? 2.5 : -3.5)));
  poseSitting(attendant, 1 - (1 - state.sittingShare) ** 3, seat.height, floorHeight(seat, seat.z));
  if (!wantsSeat) {
    if (!state.sittingShare) startWalking(building, attendant, state, seat, wantedGoal);
    return;
  }
  const playerPlace = worldToLocal(building, player.pos.x, player.pos.z);
  const dx = playerPlace.x - seat.x;
  const dz = playerPlace.z - seat.z;
  const distance = Math.hypot(dx, dz);
  turnTo(attendant, distance < 8 ? Math.atan2(dx, dz) : seat.yaw, 5 * dt);
  if (distance > GREET_AGAIN_DISTANCE) state.hasGreeted = false;
  if (distance < GREETING_DISTANCE && state.sittingShare === 1 && !state.hasGreeted) {
    state.hasGreeted = true;
    state.waveTime = 1.8;
  }
  if (state.waveTime <= 0) return;
  state.waveTime -= dt;
  waveArm(attendant, dt);
}

function walkInside(
  building: Building,
  attendant: Attendant,
  state: AttendantState,
  seat: Seat,
  dt: number,
) {
  const { position } = attendant.rig.root;
  const { route, goal } = state;
  const distanceTo = (p: Pos) => Math.hypot(p.x - position.x, p.z - position.z);
  while (route[0] && distanceTo(route[0]) < 0.08) route.shift();
  const nextPoint = route[0];
  if (!nextPoint) {
    poseWalking(attendant, 0, 0);
    state.place = goal === 'house' ? (workHouse() ? 'road' : 'house') : goal;
    if (state.place === 'road') startFarmWalk(building, attendant, state);
    return;
  }
  const stepShare = Math.min(
    1,
    ((goal === 'post' ? SPEED_TO_WORK : SPEED_FROM_WORK) * dt) / distanceTo(nextPoint),
  );
  const dx = nextPoint.x - position.x;
  const dz = nextPoint.z - position.z;
  position.x += dx * stepShare;
  position.z += dz * stepShare;
  position.y = floorHeight(seat, position.z);
  turnTo(attendant, Math.atan2(dx, dz), 10 * dt);
  state.walkPhase += 9 * dt;
  poseWalking(attendant, state.walkPhase, 1);
}

// --- on the farm ---

/**
 * Places the model of a worker who walks on the farm. It is a child of the building's model, so the worker's position
 * is converted to the building's coordinates.
 */
function placeOnFarm(building: Building, { rig: { root } }: Attendant, { pos, yaw }: Walker) {
  const { x, z } = worldToLocal(building, pos.x, pos.z);
  root.position.set(x, 0, z);
  root.rotation.y = yaw - (building.quarterTurns * Math.PI) / 2;
}

function startFarmWalk(
  building: Building,
  { rig: { root } }: Attendant,
  { walker }: AttendantState,
) {
  const { x, z } = l2w(building, root.position.x, root.position.z);
  const yaw = root.rotation.y + (building.quarterTurns * Math.PI) / 2;
  setFields(walker, { pos: { x, z }, yaw, plannedPath: null });
}

/** Moves a worker between the building and the workers' house. */
function walkOnFarm(
  building: Building,
  attendant: Attendant,
  state: AttendantState,
  seat: Seat,
  wantedGoal: WalkGoal,
  dt: number,
) {
  const { root } = attendant.rig;
  const { walker } = state;
  const house = workHouse();
  if (state.place === 'house') {
    root.visible = false;
    if (wantedGoal === 'house') return;
    if (!house) {
      moveToWorkPlace(building, attendant, state, seat);
      return;
    }
    const { x, z } = doorSpot(house);
    setFields(walker, { pos: { x, z }, yaw: 0, plannedPath: null });
    setFields(state, { place: 'road', goal: 'seat' });
  }
  if (state.goal !== wantedGoal) walker.plannedPath = null;
  state.goal = wantedGoal;
  const isGoingHome = wantedGoal === 'house';
  const entrance = entranceOf(seat);
  const destination = isGoingHome
    ? doorSpot(house ?? building)
    : l2w(building, entrance.x, entrance.z);
  walker.walkAnimationStrength = 0;
  const walkResult = navGo(
    walker,
    destination.x,
    destination.z,
    isGoingHome ? 0.9 : 0.35,
    dt,
    FARM_WALK_SPEED,
  );
  root.visible = true;
  state.walkPhase += 9 * dt * walker.walkAnimationStrength;
  placeOnFarm(building, attendant, walker);
  poseWalking(attendant, state.walkPhase, walker.walkAnimationStrength);
  if (walkResult === 'walk') return;
  // if there is no path, the worker appears at the destination
  if (isGoingHome) {
    state.place = 'house';
    root.visible = false;
  } else {
    placeAt(attendant, seat, entrance);
    startWalking(building, attendant, state, seat, 'seat');
  }
}
