import { game } from '../../../engine/core/game';
import { hook } from '../../../engine/core/hook';
import { isNear, type Pos } from '../../../engine/core/points';
import { randomSource } from '../../../engine/core/random';
import { integer, listSkippingInvalid } from '../../../engine/core/schemas';
import { SAVED_SECTIONS, section } from '../../../engine/core/section';
import { setFields } from '../../../engine/core/set';
import { lowerFirst } from '../../../engine/core/texts';
import { sfx } from '../../../engine/sound/sfx';
import { isOwned } from '../../../engine/world/land';
import { frontPt, HOUSE } from '../../../engine/world/landmarks';
import { type Building, buildings } from '../../../farm/buildings';
import { BUILDS } from '../../../farm/catalogue';
import { workersDawn } from '../../../farm/dawn';
import type { Slime } from '../../../farm/haunts/haunt';
import { kindName } from '../../../farm/haunts/kinds';
import { navGo } from '../../../farm/nav/walk';
import { floatTextOnFarm, showNews } from '../../../farm/news';
import { STATES_BY_MESSAGE_KEY, syncedSection } from '../../../farm/shared';
import { playSoundsAt } from '../../../farm/spatial-sound';
import { setStatus } from '../../../farm/workers/day';
import { JOB_INFO } from '../../../farm/workers/jobs';
import { distanceTo, TASKS } from '../../../farm/workers/tasks';
import { doorSpot, workers } from '../../../farm/workers/worker';
import type { Worker } from '../../../farm/workers/worker-types';
import { caoVivo, findHauntToFight, hitHaunt } from '../fighting-haunts';
import './lantern';

/** Health, speed and other values that are the same for all watchmen. */
const VIGIA = {
  /** health at the beginning of a night; grows with the haunts' strength */
  vida: 100,
  /** damage of a blow; grows with the haunts' strength */
  blowDamage: 10,
  /** duration of a blow, in seconds */
  blowDuration: 0.45,
  /** seconds between two blows */
  blowInterval: 0.9,
  /** seconds after a hit during which the watchman can't be hit again */
  invulnerableTime: 1.6,
  /** speed towards a haunt, in m/s */
  chaseSpeed: 3,
  /** speed on patrol, in m/s */
  patrolSpeed: 1.8,
  /** speed on the way home after fainting, in m/s */
  returnSpeed: 1.4,
  /** distance in metres from the farm's land up to which watchmen attack haunts */
  maxDistanceFromLand: 8,
  /** seconds between two shouts */
  shoutInterval: 25,
};

declare module '../../../farm/workers/worker-types' {
  interface TaskTargets {
    lutar: Slime;
  }
  interface Worker {
    /** true if the watchman has fainted tonight */
    hasFainted?: boolean;
    /** remaining health of a watchman; undefined means full health */
    watchmanHealth?: number | undefined;
    /** the haunt that the watchman is fighting */
    fightTarget?: Slime | null;
    /** seconds until the watchman can strike again */
    blowDelay?: number;
    /** seconds until the watchman can be hit again */
    invulnerableTime?: number;
    /** `game.time` of the next shout */
    nextShoutTime?: number;
    /** next point of the watchman's patrol */
    patrolPoint?: Pos | null;
    /** seconds until the watchman chooses another point for the patrol */
    nextPatrolPointDelay?: number;
  }
}

/** Returns the factor by which haunts are stronger than on a new farm. Watchmen get stronger by the same factor. */
export const vigiaMul = hook((): number => 1);

/** Called when a watchman has something to say: on seeing a haunt ("vigia_ve"), or after fainting ("vigia_caiu"). */
export const sayWatchmanLine = hook(
  (_worker: Worker, _textKey: 'vigia_ve' | 'vigia_caiu'): void => {},
);

/** Task of a watchman who fights a haunt: puts the sword in their hand. `fight` simulates the fight itself. */
TASKS.lutar = {
  onTheWayTexts: ['Lutando', 'Lutando!'],
  tool: 'espada',
  isPossible: caoVivo,
  finishAction: () => true,
};

/** True if the haunt is on the farm's land or close to it. */
function vigiaPerto({ pos: { x, z } }: Slime): boolean {
  const maxDistanceFromLand = VIGIA.maxDistanceFromLand;
  return (
    isOwned(x, z) ||
    isOwned(x + maxDistanceFromLand, z) ||
    isOwned(x - maxDistanceFromLand, z) ||
    isOwned(x, z + maxDistanceFromLand) ||
    isOwned(x, z - maxDistanceFromLand)
  );
}

/** Metres by which a haunt counts as nearer if another watchman already fights it, so that watchmen help each other. */
const HELP_DISTANCE_BONUS = 6;

/** True if another watchman already fights the haunt. */
const claimedVigia = (haunt: Slime, worker: Worker) =>
  workers.some((other) => other !== worker && other.fightTarget === haunt);

/** Returns the haunt that a watchman should attack, or null. */
const vigiaAlvo = (worker: Worker): Slime | null =>
  findHauntToFight(worker, (haunt) =>
    vigiaPerto(haunt)
      ? distanceTo(worker, haunt.pos) - (claimedVigia(haunt, worker) ? HELP_DISTANCE_BONUS : 0)
      : Infinity,
  );

/** Returns a random point for the patrol: in front of a pen, the farmhouse or the workers' house. */
function vigiaRonda(workersHouse: Building): Pos {
  const penFronts = buildings.flatMap(({ type, x, z, quarterTurns }) => {
    const { animalKind, depth = 0 } = BUILDS[type] ?? {};
    return animalKind ? [frontPt(x, z, quarterTurns, depth / 2 + 1.4)] : [];
  });
  const points = [...penFronts, { x: HOUSE.x, z: HOUSE.z + 4 }, doorSpot(workersHouse)];
  return points[Math.floor(randomSource.next() * points.length)] ?? HOUSE;
}

/** Simulates a watchman on duty, in every frame: they fight haunts or patrol the farm, and go home after fainting. */
function vigiaTick(worker: Worker, dt: number, workersHouse: Building): void {
  const maxHealth = Math.round(VIGIA.vida * vigiaMul());
  worker.watchmanHealth ??= maxHealth;
  worker.task = null;
  if (worker.hasFainted) {
    walkHome(worker, dt, workersHouse);
    return;
  }
  worker.blowDelay = (worker.blowDelay ?? 0) - dt;
  worker.invulnerableTime = (worker.invulnerableTime ?? 0) - dt;
  const haunt =
    worker.fightTarget && caoVivo(worker.fightTarget) && vigiaPerto(worker.fightTarget)
      ? worker.fightTarget
      : vigiaAlvo(worker);
  worker.fightTarget = haunt;
  if (haunt) fight(worker, haunt, dt);
  else patrol(worker, dt, workersHouse);
}

function walkHome(worker: Worker, dt: number, workersHouse: Building) {
  setStatus(worker, 'Desmaiou: volta amanhã à noite', 'Desmaiou', true);
  worker.action = null;
  if (worker.isAtHome) return;
  const { x, z } = doorSpot(workersHouse);
  if (navGo(worker, x, z, 0.7, dt, VIGIA.returnSpeed) === 'walk') return;
  worker.isAtHome = true;
  worker.plannedPath = null;
}

/** Seconds after which a watchman chooses another point, even without reaching it. */
const PATROL_POINT_TIME = 25;

function patrol(worker: Worker, dt: number, workersHouse: Building) {
  worker.action = null;
  worker.nextPatrolPointDelay = (worker.nextPatrolPointDelay ?? 0) - dt;
  if (
    !worker.patrolPoint ||
    worker.nextPatrolPointDelay <= 0 ||
    isNear(worker.pos, worker.patrolPoint.x, worker.patrolPoint.z, 1)
  ) {
    worker.patrolPoint = vigiaRonda(workersHouse);
    worker.nextPatrolPointDelay = PATROL_POINT_TIME;
    worker.plannedPath = null;
  }
  setStatus(worker, 'Fazendo a ronda com o lampião', 'Ronda');
  const { x, z } = worker.patrolPoint;
  if (navGo(worker, x, z, 0.8, dt, VIGIA.patrolSpeed) === 'fail')
    worker.patrolPoint = worker.plannedPath = null;
}

/** Seconds for which a watchman ignores a haunt that couldn't be reached. */
const IGNORE_TIME = 6;

function fight(worker: Worker, haunt: Slime, dt: number) {
  const { pos, def } = haunt;
  if (game.time >= (worker.nextShoutTime ?? 0)) {
    sayWatchmanLine(worker, 'vigia_ve');
    worker.nextShoutTime = game.time + VIGIA.shoutInterval;
  }
  worker.task = { kind: 'lutar', target: haunt, x: pos.x, z: pos.z, arrivalDistance: 1 };
  setStatus(worker, `Lutando com ${lowerFirst(kindName(def))}`, 'Lutando!');
  if (worker.action) {
    worker.action.elapsed += dt;
    if (worker.action.elapsed >= worker.action.duration) worker.action = null;
  }
  const reach = 1.2 + 0.35 * def.scale;
  const distance = distanceTo(worker, pos);
  if (distance > reach + 0.5) {
    if (navGo(worker, pos.x, pos.z, reach, dt, VIGIA.chaseSpeed) !== 'fail') return;
    worker.ignoredTargets.set(haunt, game.time + IGNORE_TIME);
    worker.fightTarget = worker.plannedPath = null;
    return;
  }
  worker.yaw = Math.atan2(pos.x - worker.pos.x, pos.z - worker.pos.z);
  if ((worker.blowDelay ?? 0) <= 0) {
    worker.blowDelay = VIGIA.blowInterval;
    worker.action = { elapsed: 0, duration: VIGIA.blowDuration };
    playSoundsAt(pos, 20, () => sfx.chop());
    if (hitHaunt(haunt, worker.pos, Math.round(VIGIA.blowDamage * vigiaMul()), 2.5)) {
      worker.fightTarget = null;
      return;
    }
  }
  if ((worker.invulnerableTime ?? 0) > 0 || distance >= reach + 0.9) return;
  worker.invulnerableTime = VIGIA.invulnerableTime;
  const lostHealth = Math.round(0.8 * def.damage);
  worker.watchmanHealth = (worker.watchmanHealth ?? 0) - lostHealth;
  floatTextOnFarm(worker.pos, 2.2, `-${lostHealth}`, 'hurt');
  if (worker.watchmanHealth <= 0) faint(worker);
}

function faint(worker: Worker) {
  setFields(worker, {
    hasFainted: true,
    fightTarget: null,
    task: null,
    action: null,
    plannedPath: null,
  });
  sayWatchmanLine(worker, 'vigia_caiu');
  showNews(`${worker.name} desmaiou lutando e voltou para casa. Volta amanhã à noite.`);
}

JOB_INFO.vigia.simulate = vigiaTick;
JOB_INFO.vigia.staysInHouse = (worker) => worker.hasFainted === true;

/** Heals all watchmen in the morning. */
workersDawn.wrap((inner) => () => {
  for (const worker of workers)
    setFields(worker, { hasFainted: false, watchmanHealth: undefined, fightTarget: null });
  return inner();
});

/** Indices of the workers who have fainted tonight. Saved so that loading again doesn't heal them. */
const faintedSection = section({
  read: listSkippingInvalid(integer()),
  write: () => workers.flatMap((worker, i) => (worker.hasFainted ? [i] : [])),
  load: (saved = []) => {
    for (const [i, worker] of workers.entries()) worker.hasFainted = saved.includes(i);
  },
});
SAVED_SECTIONS.vigias = faintedSection;
STATES_BY_MESSAGE_KEY.vg = syncedSection(faintedSection);
