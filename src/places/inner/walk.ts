import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { nowSeconds, runLater } from '../../engine/core/later';
import { clamp } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { banner } from '../../engine/effects/banner';
import { noise, tone } from '../../engine/sound/audio';
import { pushCircle, pushRect } from '../../engine/world/solid';
import { cancelPlacing } from '../../farm/building/placing';
import { actingGuest } from '../../farm/deed';
import { moveTo } from '../../farm/doors';
import { PLACES, type Place, type Stand } from '../../farm/place';
import { inside, player } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { profile } from '../../shell/profile/profile';
import { hasHeard, markHeard } from '../story/heard';
import {
  AREAS,
  type AreaDef,
  areaAt,
  mineDown,
  mineFundo,
  mineUp,
  originOf,
  toInnerWorld,
} from './areas';
import { ensureAreaBuilt, groundOf, innerWorld, mineSetArea, moveLights } from './world';

declare module '../../farm/money' {
  interface Counters {
    /** deepest level of the mine that the player has reached, from 1 */
    minaNivel: number;
  }
}

/** Seconds after entering a place in which walking into an exit does nothing. */
const EXIT_DELAY = 0.9;
/** The same after a change of level in the mine. */
const LEVEL_EXIT_DELAY = 1.1;
/** Until this time walking into an exit does nothing; in seconds of `nowSeconds`. */
export const exitPause = { until: 0 };

/** Default position on arrival: just inside the exit, facing away from it. */
const AT_EXIT: Stand = { x: 0, z: 6, yaw: Math.PI };

/** Converts a position in a place to coordinates of the inner world. */
const standToInnerWorld = (a: number, { x, z, yaw }: Stand): Stand => ({
  ...toInnerWorld(a, x, z),
  yaw,
});

const places = new Map<number, Place>();

/** Returns a place of the inner world in the form that doors and walls use; null if it doesn't exist. */
export function placeOf(a: number): Place | null {
  const def = AREAS[a];
  if (!def) return null;
  const known = places.get(a);
  if (known) return known;
  const ground = groundOf(a);
  const place: Place = {
    where: 2,
    area: a,
    open: !!def.open,
    ...(def.camera && { camera: def.camera }),
    scene: () => innerWorld().scene,
    entrance: () => standToInnerWorld(a, def.arrival ?? AT_EXIT),
    ready: () => ensureAreaBuilt(a),
    shut: def.shut ?? 'A névoa fechou o caminho. Tente daqui a pouco.',
    enter: () => {
      exitPause.until = nowSeconds() + EXIT_DELAY;
      mineSetArea(a);
      def.enter?.();
    },
    spots: () => ground.spots,
    get hint() {
      return def.hint?.() ?? 'Não há nada para usar aqui.';
    },
    walls: (pos, r) => (def.collide ? def.collide(pos, r) : mineCollide(a, def, pos, r)),
    light: (night, eve) => def.light?.(night, eve),
    frame: (dt) => {
      moveLights(dt);
      def.frame?.(dt);
    },
  };
  places.set(a, place);
  return place;
}

PLACES[2] = placeOf;

/** Moves the player from the farm into a place, then calls `arrived`. They will return to the farm at that point. */
export function enterArea(a: number, { x, z }: Pos, arrived: () => void, at?: Stand): void {
  const place = placeOf(a);
  if (!place || inside.indoors || game.state !== 'playing') return;
  cancelPlacing();
  moveTo(place, at && standToInnerWorld(a, at), () => {
    player.outPos.set(x, 0, z);
    arrived();
  });
}

/**
 * Returns the number of the place in which the player is, or -1. While the host runs a guest's deed, the guest's
 * position counts.
 */
export function hereArea(): number {
  if (actingGuest() !== undefined) return areaAt(player.pos);
  return inside.inMine ? (inside.place?.area ?? -1) : -1;
}

// --- between the levels of the mine ---

/** Moves the player to another level of the mine. */
export function mineGo(to: number): void {
  const place = placeOf(to);
  if (!place) return;
  const isDeeper = mineFundo(to) > mineFundo(hereArea());
  const above = { x: 0, z: (AREAS[to]?.down ?? 0) + 2.6, yaw: 0 };
  moveTo(place, standToInnerWorld(to, isDeeper ? AT_EXIT : above), () =>
    arriveOnLevel(to, isDeeper),
  );
}

function arriveOnLevel(to: number, isDeeper: boolean) {
  exitPause.until = nowSeconds() + LEVEL_EXIT_DELAY;
  noise(0.3, 0.1, 500, 1, 250);
  tone(isDeeper ? 150 : 230, 0.3, 'sine', 0.04, isDeeper ? 90 : 300);

  const { stats } = profile;
  stats.minaNivel = Math.max(stats.minaNivel ?? 0, mineFundo(to) + 1);
  const level = `minaN${to}` as const;
  if (!isDeeper || hasHeard(level)) return;
  markHeard(level);
  const { name, tip = '' } = AREAS[to] as AreaDef;
  runLater(0.45, () => inside.inMine && banner(name, tip));
}

export function mineDescend(): void {
  const a = hereArea();
  const def = AREAS[a];
  if (def?.down !== undefined && AREAS[mineDown(a)]) mineGo(mineDown(a));
}

/** Leaves the place: runs its own `onExit`, or else goes up one level of the mine, or back to the farm. */
export function exitMine(): void {
  const a = hereArea();
  const def = AREAS[a];
  if (!def) return;
  if (def.onExit) def.onExit();
  else if (a > 0 && !def.open) mineGo(mineUp(a));
  else moveTo(null);
}

SPOT_KINDS.saida = { use: exitMine, verb: 'Sair', leaves: true, visit: true };
SPOT_KINDS.descer = { use: mineDescend, verb: 'Descer', visit: true };

// --- collisions ---

/** Moves a body of radius `r` back into the nearest room of a place. */
export function keepInRooms(a: number, { rooms }: AreaDef, pos: Pos, r: number): void {
  const o = originOf(a);
  const x = pos.x - o.x;
  const z = pos.z - o.z;
  let smallestDistance = Infinity;
  for (const room of rooms) {
    const nx = clamp(x, room.x0 + r, room.x1 - r);
    const nz = clamp(z, room.z0 + r, room.z1 - r);
    const d = (nx - x) ** 2 + (nz - z) ** 2;
    if (d >= smallestDistance) continue;
    smallestDistance = d;
    pos.x = o.x + nx;
    pos.z = o.z + nz;
  }
}

/** Pushes a body of radius `r` out of a place's obstacles. */
export const pushOutOfObstacles = hook((a: number, pos: Pos, r: number): void => {
  for (const o of groundOf(a).obs) {
    if ('rect' in o) pushRect(pos, r, o);
    else pushCircle(pos, r, o.x, o.z, o.r);
  }
});

function mineCollide(a: number, def: AreaDef, pos: Pos, r: number): void {
  keepInRooms(a, def, pos, r);
  pushOutOfObstacles(a, pos, r);
  if (nowSeconds() < exitPause.until) return;
  const z = pos.z - originOf(a).z;
  const { exitZ = 9.1, down } = def;
  if (exitZ !== null && z > exitZ) exitMine();
  else if (down !== undefined && z < down - 2 && AREAS[mineDown(a)]) mineGo(mineDown(a));
}
