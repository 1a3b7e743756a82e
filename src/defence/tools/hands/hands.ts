import { angDiff } from '../../../engine/core/maths';
import type { Pos } from '../../../engine/core/points';
import { set } from '../../../engine/core/set';
import { l2w, w2l } from '../../../farm/building/space';
import type { Building } from '../../../farm/buildings';
import { navGo, type Walker } from '../../../farm/nav/walk';
import { player } from '../../../farm/player';
import { workHours } from '../../../farm/workers/day';
import { doorOf, workHouse } from '../../../farm/workers/worker';
import type { Attendant } from '../../../production/stations/attendant';
import { elsewhere, postOf } from '../../../production/stations/frame';
import { defOf } from '../../../production/stations/station';
import { greet, sitPose, walkPose } from './poses';
import { floorAt, placeStool, SEATS, type Seat, wayWithin } from './seats';

// The people who work at the farm's buildings. Without work they sit on a stool beside the building; in the evening
// they walk to the workers' house, and in the morning back.

/** Where a worker wants to be: at work, on the stool, or asleep in the house. */
type Goal = 'post' | 'seat' | 'house';

interface Hand {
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

const hands = new WeakMap<Attendant, Hand>();

/** Walking speeds in metres per second: to work, back from it, and on the farm. */
const TO_WORK = 1.9;
const FROM_WORK = 1.7;
const ROAD = 2.1;
/** Distance in metres within which a worker greets the player, and beyond which the greeting can happen again. */
const GREETS = 5;
const GONE = 9;

const gateOf = (seat: Seat) => seat.gate ?? seat;

/** Returns the place where the worker is working, or waits beside finished goods. */
function placeOfWork(b: Building, seat: Seat): Pos {
  const wait = b.job?.done ? defOf(b)?.waitAt : undefined;
  return wait ?? seat.work?.(b) ?? postOf(b) ?? seat;
}

function newHand(b: Building, npc: Attendant, seat: Seat): Hand {
  if (b.group) placeStool(b.group, seat);
  const asleep = !workHours() && !!workHouse();
  const hand: Hand = {
    at: asleep ? 'house' : 'seat',
    goal: 'seat',
    route: [],
    walker: { pos: { x: 0, z: 0 }, yaw: 0, moving: 0, nav: null },
    phase: 0,
    sits: 1,
    waves: 0,
    greeted: false,
  };
  stand(npc, seat, seat, seat.yaw);
  hands.set(npc, hand);
  return hand;
}

function stand({ r: { root } }: Attendant, seat: Seat, { x, z }: Pos, yaw = root.rotation.y) {
  root.position.set(x, floorAt(seat, z), z);
  root.rotation.y = yaw;
}

/** Puts a worker at the post at once, because there is work or because the player slept through the night. */
function toPost(b: Building, npc: Attendant, hand: Hand, seat: Seat) {
  stand(npc, seat, placeOfWork(b, seat), postOf(b)?.yaw);
  walkPose(npc, 0, 0);
  set(hand, { at: 'post', sits: 0 });
}

elsewhere.answer((b, npc, busy, dt) => {
  const seat = Object.hasOwn(SEATS, b.type) ? SEATS[b.type] : undefined;
  if (!seat) return false;
  const hand = hands.get(npc) ?? newHand(b, npc, seat);
  const wants: Goal = busy ? 'post' : workHours() ? 'seat' : 'house';
  const { root } = npc.r;

  if (hand.at === 'house' || hand.at === 'road') {
    if (wants === 'post' || (hand.goal === 'house' && hand.at === 'road' && wants === 'seat')) {
      toPost(b, npc, hand, seat);
    } else {
      roam(b, npc, hand, seat, wants, dt);
      return true;
    }
  }
  root.visible = true;
  if (hand.at === 'post') {
    const { x, z } = placeOfWork(b, seat);
    const there = Math.hypot(root.position.x - x, root.position.z - z) < 0.6;
    if (wants === 'post' && there) return false;
    setOut(b, npc, hand, seat, wants);
  }
  if (hand.at === 'seat') rest(b, npc, hand, seat, wants, dt);
  else {
    if (hand.goal !== wants) setOut(b, npc, hand, seat, wants);
    walkInside(b, npc, hand, seat, dt);
  }
  return true;
});

// --- at the building ---

/** Starts walking to a goal at the building. */
function setOut(b: Building, npc: Attendant, hand: Hand, seat: Seat, goal: Goal) {
  const to = { post: placeOfWork(b, seat), seat, house: gateOf(seat) }[goal];
  const { x, z } = npc.r.root.position;
  set(hand, { at: 'inside', goal, route: wayWithin(seat, { x, z }, to) });
}

function turnTo({ r: { root } }: Attendant, yaw: number, k: number) {
  root.rotation.y += angDiff(root.rotation.y, yaw) * Math.min(1, k);
}

function rest(b: Building, npc: Attendant, hand: Hand, seat: Seat, wants: Goal, dt: number) {
  const stays = wants === 'seat';
  hand.sits = Math.min(1, Math.max(0, hand.sits + dt * (stays ? 2.5 : -3.5)));
  sitPose(npc, 1 - (1 - hand.sits) ** 3, seat.h, floorAt(seat, seat.z));
  if (!stays) {
    if (!hand.sits) setOut(b, npc, hand, seat, wants);
    return;
  }
  const him = w2l(b, player.pos.x, player.pos.z);
  const dx = him.x - seat.x;
  const dz = him.z - seat.z;
  const d = Math.hypot(dx, dz);
  turnTo(npc, d < 8 ? Math.atan2(dx, dz) : seat.yaw, 5 * dt);
  if (d > GONE) hand.greeted = false;
  if (d < GREETS && hand.sits === 1 && !hand.greeted) {
    hand.greeted = true;
    hand.waves = 1.8;
  }
  if (hand.waves <= 0) return;
  hand.waves -= dt;
  greet(npc, dt);
}

function walkInside(b: Building, npc: Attendant, hand: Hand, seat: Seat, dt: number) {
  const { position } = npc.r.root;
  const { route, goal } = hand;
  const far = (p: Pos) => Math.hypot(p.x - position.x, p.z - position.z);
  while (route[0] && far(route[0]) < 0.08) route.shift();
  const next = route[0];
  if (!next) {
    walkPose(npc, 0, 0);
    hand.at = goal === 'house' ? (workHouse() ? 'road' : 'house') : goal;
    if (hand.at === 'road') leave(b, npc, hand);
    return;
  }
  const step = Math.min(1, ((goal === 'post' ? TO_WORK : FROM_WORK) * dt) / far(next));
  const dx = next.x - position.x;
  const dz = next.z - position.z;
  position.x += dx * step;
  position.z += dz * step;
  position.y = floorAt(seat, position.z);
  turnTo(npc, Math.atan2(dx, dz), 10 * dt);
  hand.phase += 9 * dt;
  walkPose(npc, hand.phase, 1);
}

// --- on the farm ---

/** Places the worker's model. It is always a child of the building's model, even far from it. */
function show(b: Building, { r: { root } }: Attendant, { pos, yaw }: Walker) {
  const { x, z } = w2l(b, pos.x, pos.z);
  root.position.set(x, 0, z);
  root.rotation.y = yaw - (b.rot * Math.PI) / 2;
}

function leave(b: Building, { r: { root } }: Attendant, { walker }: Hand) {
  const { x, z } = l2w(b, root.position.x, root.position.z);
  const yaw = root.rotation.y + (b.rot * Math.PI) / 2;
  set(walker, { pos: { x, z }, yaw, nav: null });
}

/** Moves a worker between the building and the workers' house. */
function roam(b: Building, npc: Attendant, hand: Hand, seat: Seat, wants: Goal, dt: number) {
  const { root } = npc.r;
  const { walker } = hand;
  const house = workHouse();
  if (hand.at === 'house') {
    root.visible = false;
    if (wants === 'house') return;
    if (!house) {
      toPost(b, npc, hand, seat);
      return;
    }
    const { x, z } = doorOf(house);
    set(walker, { pos: { x, z }, yaw: 0, nav: null });
    set(hand, { at: 'road', goal: 'seat' });
  }
  if (hand.goal !== wants) walker.nav = null;
  hand.goal = wants;
  const home = wants === 'house';
  const gate = gateOf(seat);
  const to = home ? doorOf(house ?? b) : l2w(b, gate.x, gate.z);
  walker.moving = 0;
  const way = navGo(walker, to.x, to.z, home ? 0.9 : 0.35, dt, ROAD);
  root.visible = true;
  hand.phase += 9 * dt * walker.moving;
  show(b, npc, walker);
  walkPose(npc, hand.phase, walker.moving);
  if (way === 'walk') return;
  // if there is no path, the worker appears at the destination
  if (home) {
    hand.at = 'house';
    root.visible = false;
  } else {
    stand(npc, seat, gate);
    setOut(b, npc, hand, seat, 'seat');
  }
}
