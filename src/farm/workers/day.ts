import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { damp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { between } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { gateOf } from '../building/pen';
import { type Building, buildings } from '../buildings';
import { hourNow, isNight } from '../clock';
import { navFree } from '../nav/grid';
import { navGo } from '../nav/walk';
import type { Reason, Worker, WorkerTask } from './helper';
import './farming';
import './felling';
import './herding';
import './hunting';
import { fishFx } from './fishing';
import { bagKind, firstLoad, mustStore, stashBag } from './goods';
import { JOB_INFO } from './jobs';
import { kitchen, MEAL, meals } from './kitchen';
import { inMineNow, leaveMine } from './mining';
import { storeTask } from './storing';
import { actTime, doTask, facedAt, far, isFree, lookFor, taskText, taskValid } from './tasks';
import { doorOf, workers, workHouse } from './worker';

/** Walking speed to work and back home, in metres per second. */
export const WORKER_WALK = 2.2;
/** Walking speed of a worker who has nothing to do, in metres per second. */
const STROLL = 1.2;
/** Seconds of rest after each task. */
const WORKER_REST = 1;
/** Seconds between two searches for a task, as long as there is none. */
const LOOK = 0.5;
/** Seconds for which a worker avoids a target that couldn't be reached. */
const SKIP = 40;

/** True from 06:30 to 18:00. */
export const workHours = () => hourNow() >= 6.5 && hourNow() < 18;

/** True if the worker should be working at this hour. */
export const wOnDuty = ({ job }: Worker) => (JOB_INFO[job].night ? isNight() : workHours());

/** Simulates all workers. Guests receive the result from the host. */
export const updateWorkers = hook((dt: number): void => {
  const house = workHouse();
  for (const w of workers) {
    w.moving = 0;
    live(w, dt, house);
    dress(w);
  }
});

/** Sets the worker's texts: `status` for the panel, `short` for the label. */
function say(w: Worker, status: string, short: string, warn = false) {
  w.status = status;
  w.short = short;
  w.warn = warn;
}

/** Cancels the worker's task. */
function drop(w: Worker) {
  w.task = null;
  w.act = null;
  w.nav = null;
}

/** Simulates one worker for a frame. Only the first case that applies counts. */
function live(w: Worker, dt: number, house: Building | undefined) {
  const onDuty = wOnDuty(w);
  if (!w.fedToday && onDuty && meals() > 0) {
    kitchen.food -= MEAL;
    w.fedToday = true;
  }
  if (!house) {
    say(w, 'Sem casa', 'Sem casa');
    w.home = true;
    return;
  }
  if (!onDuty) {
    goHome(w, dt, house);
    return;
  }
  const { off, run, stays } = JOB_INFO[w.job];
  if (w.home && !stays?.(w)) comeOut(w, house);
  if (off || !w.fedToday) {
    if (w.task) drop(w);
    if (off) say(w, 'De folga', 'De folga');
    else say(w, 'Com fome: ponha comida na cozinha', 'Com fome!', true);
    idleNear(w, doorOf(house), dt);
  } else if (run) run(w, dt, house);
  else if (w.act) goOn(w, w.act, dt);
  else if (w.rest > 0) {
    w.rest -= dt;
    if (w.rest > 2) say(w, 'Descansando depois da caçada', 'Descansando');
  } else if (w.task && taskValid(w, w.task)) goTo(w, w.task, dt);
  else findWork(w, dt, house);
}

// --- home and out ---

function goHome(w: Worker, dt: number, house: Building) {
  leaveMine(w);
  if (w.task) drop(w);
  if (w.home) {
    say(w, JOB_INFO[w.job].night ? 'Dormindo: é vigia de noite' : 'Dormindo', 'Dormindo');
    return;
  }
  say(w, 'Voltando para casa', 'Indo dormir');
  const door = doorOf(house);
  if (navGo(w, door.x, door.z, 0.7, dt, WORKER_WALK) === 'walk') return;
  // a worker who finds no way home is put into the house all the same
  stashBag(w);
  w.home = true;
  w.nav = null;
}

/** Distances beside the door, in metres, where workers can appear: in the morning all come out at once. */
const BESIDE = [0, 0.8, -0.8, 1.6, -1.6, 2.4];

/** Puts the worker at a free point in front of the house. */
function comeOut(w: Worker, house: Building) {
  const yaw = (house.rot * Math.PI) / 2;
  const door = doorOf(house);
  const places = BESIDE.map((n) => ({
    x: door.x + n * Math.cos(yaw),
    z: door.z - n * Math.sin(yaw),
  }));
  const taken = (p: Pos) => workers.some((o) => !o.home && far(o, p) < 0.6);
  const { x, z } = places.find((p) => !taken(p) && navFree(p.x, p.z)) ?? door;
  w.home = false;
  w.pos.set(x, 0, z);
  w.yaw = yaw;
  w.nav = null;
}

// --- work ---

/** Continues the current action, and ends the task once it is done. */
function goOn(w: Worker, act: { t: number; dur: number }, dt: number) {
  act.t += dt;
  if (w.task) face(w, facedAt(w.task), dt);
  if (w.task?.kind === 'pescar') fishFx(w, dt);
  if (act.t < act.dur) return;
  const done = doTask(w);
  w.act = null;
  if (!done) return;
  drop(w);
  w.rest = Math.max(w.rest, WORKER_REST);
}

function face(w: Worker, { x, z }: Pos, dt: number) {
  w.yaw = lerpAngle(w.yaw, Math.atan2(x - w.pos.x, z - w.pos.z), damp(12, dt));
}

function goTo(w: Worker, task: WorkerTask, dt: number) {
  const { ref } = task;
  const { pos } = ref as { pos?: Pos };
  if (pos) {
    // the target moves
    task.x = pos.x;
    task.z = pos.z;
  }
  say(w, ...taskText(w));
  const way = navGo(w, task.x, task.z, task.arrive, dt, WORKER_WALK);
  if (w.nav) w.nav.near = far(w, task) < task.arrive + 1.5;
  if (way === 'ok') {
    w.act = { t: 0, dur: actTime(task.kind) };
    say(w, ...taskText(w)); // the worker has arrived, which changes the text
  }
  if (way !== 'fail') return;
  w.skip.set(ref, game.time + SKIP);
  drop(w);
}

/** Returns the worker's next task, or the reason why there is none. */
function pickTask(w: Worker): WorkerTask | Reason {
  const store = mustStore(w) && storeTask(w);
  if (store && isFree(w, store.ref)) return store;
  return JOB_INFO[w.job].pick?.(w) ?? { status: 'Sem tarefa', short: 'À toa' };
}

/** Starts the next task. If there is none, the worker strolls around, and the label says why. */
function findWork(w: Worker, dt: number, house: Building) {
  if (w.task) drop(w);
  w.lookT -= dt;
  if (!w.why || w.lookT <= 0) {
    const found = pickTask(w);
    if ('kind' in found) {
      set(w, { task: found, why: null, idle: null, nav: null });
      goTo(w, found, dt);
      return;
    }
    w.why = found;
    w.lookT = LOOK;
  }
  const { status, short, warn, beside } = w.why;
  say(w, status, short, warn);
  const pen = beside && buildings.includes(beside) ? beside : null;
  idleNear(w, pen ? gateOf(pen) : doorOf(house), dt);
}

/** Lets the worker stroll around a point. */
export function idleNear(w: Worker, place: Pos, dt: number): void {
  w.idleT -= dt;
  if (!w.idle || w.idleT <= 0 || Math.hypot(w.idle.x - place.x, w.idle.z - place.z) > 4) {
    w.idle = strollPoint(place);
    w.idleT = between(3, 7);
    w.nav = null;
  }
  if (far(w, w.idle) > 0.3) navGo(w, w.idle.x, w.idle.z, 0.3, dt, STROLL);
}

/** Returns a random free point nearby. */
function strollPoint({ x, z }: Pos): Pos {
  for (let n = 0; n < 8; n++) {
    const angle = between(0, 6.28);
    const d = between(1, 3);
    const at = { x: x + d * Math.cos(angle), z: z + d * Math.sin(angle) };
    if (navFree(at.x, at.z)) return at;
  }
  return { x, z };
}

// --- looks ---

/** Updates whether the worker can be seen, and with what in their hands. */
function dress(w: Worker) {
  w.hidden = w.home || inMineNow(w);
  w.look = lookFor(w);
  const kind = bagKind(firstLoad(w) ?? '');
  w.carryK = kind === 'minerio' ? 'pedra' : kind;
}
