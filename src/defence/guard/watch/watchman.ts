import { game } from '../../../engine/core/game';
import { hook } from '../../../engine/core/hook';
import { integer, lenientList } from '../../../engine/core/outside';
import { isNear, type Pos } from '../../../engine/core/points';
import { randomSource } from '../../../engine/core/random';
import { SAVED_SECTIONS, section } from '../../../engine/core/section';
import { set } from '../../../engine/core/set';
import { sfx } from '../../../engine/sound/sfx';
import { isOwned } from '../../../engine/world/land';
import { frontPt, HOUSE } from '../../../engine/world/landmarks';
import { type Building, buildings } from '../../../farm/buildings';
import { BUILDS } from '../../../farm/catalogue';
import { workersDawn } from '../../../farm/dawn';
import type { Slime } from '../../../farm/haunts/haunt';
import { kindName } from '../../../farm/haunts/kinds';
import { playFrom } from '../../../farm/hearing';
import { navGo } from '../../../farm/nav/walk';
import { news, showFarmText } from '../../../farm/news';
import { fromSection, SHARED } from '../../../farm/shared';
import type { Worker } from '../../../farm/workers/helper';
import { JOB_INFO } from '../../../farm/workers/jobs';
import { distanceTo, TASKS } from '../../../farm/workers/tasks';
import { doorSpot, workers } from '../../../farm/workers/worker';
import { caoVivo, findBestHaunt, hitHaunt } from '../foes';
import './lantern';

/** Values of watchmen. */
const VIGIA = {
  /** health per night, and damage of a blow; both grow with the haunts' strength */
  vida: 100,
  golpe: 10,
  /** seconds that a blow takes, between two blows, and between two hits that the watchman takes */
  ato: 0.45,
  ritmo: 0.9,
  revide: 1.6,
  /** speeds in m/s: towards a haunt, on patrol, and home after fainting */
  vel: 3,
  ronda: 1.8,
  casa: 1.4,
  /** distance in metres from the farm's land within which a haunt is attacked */
  perto: 8,
  /** seconds between two shouts */
  grito: 25,
};

declare module '../../../farm/workers/helper' {
  interface TaskTargets {
    lutar: Slime;
  }
  interface Worker {
    /** true if the watchman has fainted tonight, and the remaining health */
    down?: boolean;
    vhp?: number | undefined;
    vAlvo?: Slime | null;
    /** seconds until the next blow, and until the watchman can be hit again */
    vT?: number;
    vR?: number;
    /** `game.time` of the next shout */
    vGrito?: number;
    /** next point of the patrol, and seconds until another is chosen */
    vPonto?: Pos | null;
    vPontoT?: number;
  }
}

/** Returns the factor by which haunts are stronger than on a new farm. */
export const vigiaMul = hook((): number => 1);

/** Called when a watchman has something to say: on seeing a haunt, or after fainting. */
export const watchmanSpeaks = hook((_w: Worker, _line: 'vigia_ve' | 'vigia_caiu'): void => {});

/** The task of fighting, during which the watchman holds a sword. */
TASKS.lutar = {
  going: ['Lutando', 'Lutando!'],
  tool: 'espada',
  valid: caoVivo,
  work: () => true,
};

/** True if the haunt is on the farm's land or close to it. */
function vigiaPerto({ pos: { x, z } }: Slime): boolean {
  const margin = VIGIA.perto;
  return (
    isOwned(x, z) ||
    isOwned(x + margin, z) ||
    isOwned(x - margin, z) ||
    isOwned(x, z + margin) ||
    isOwned(x, z - margin)
  );
}

/** Bonus in metres for a haunt that another watchman already fights, so that they help each other. */
const HELP_BONUS = 6;

const claimedVigia = (haunt: Slime, worker: Worker) =>
  workers.some((other) => other !== worker && other.vAlvo === haunt);

/** Returns the haunt that a watchman should attack, or null. */
const vigiaAlvo = (worker: Worker): Slime | null =>
  findBestHaunt(worker, (haunt) =>
    vigiaPerto(haunt)
      ? distanceTo(worker, haunt.pos) - (claimedVigia(haunt, worker) ? HELP_BONUS : 0)
      : Infinity,
  );

/** Returns a random point for the patrol: in front of a pen, the farmhouse or the workers' house. */
function vigiaRonda(house: Building): Pos {
  const pens = buildings.flatMap(({ type, x, z, rot }) => {
    const { animal, d = 0 } = BUILDS[type] ?? {};
    return animal ? [frontPt(x, z, rot, d / 2 + 1.4)] : [];
  });
  const points = [...pens, { x: HOUSE.x, z: HOUSE.z + 4 }, doorSpot(house)];
  return points[Math.floor(randomSource.next() * points.length)] ?? HOUSE;
}

function setStatus(worker: Worker, status: string, short: string, warn = false) {
  set(worker, { status, short, warn });
}

/** Updates a watchman on duty for one frame. */
function vigiaTick(worker: Worker, dt: number, house: Building): void {
  const vida = Math.round(VIGIA.vida * vigiaMul());
  worker.vhp ??= vida;
  worker.task = null;
  if (worker.down) {
    walkHome(worker, dt, house);
    return;
  }
  worker.vT = (worker.vT ?? 0) - dt;
  worker.vR = (worker.vR ?? 0) - dt;
  const haunt =
    worker.vAlvo && caoVivo(worker.vAlvo) && vigiaPerto(worker.vAlvo)
      ? worker.vAlvo
      : vigiaAlvo(worker);
  worker.vAlvo = haunt;
  if (haunt) fight(worker, haunt, dt);
  else patrol(worker, dt, house);
}

function walkHome(worker: Worker, dt: number, house: Building) {
  setStatus(worker, 'Desmaiou: volta amanhã à noite', 'Desmaiou', true);
  worker.act = null;
  if (worker.home) return;
  const { x, z } = doorSpot(house);
  if (navGo(worker, x, z, 0.7, dt, VIGIA.casa) === 'walk') return;
  worker.home = true;
  worker.nav = null;
}

/** Seconds after which a watchman chooses another point, even without reaching it. */
const PATROL_POINT_TIME = 25;

function patrol(worker: Worker, dt: number, house: Building) {
  worker.act = null;
  worker.vPontoT = (worker.vPontoT ?? 0) - dt;
  if (
    !worker.vPonto ||
    worker.vPontoT <= 0 ||
    isNear(worker.pos, worker.vPonto.x, worker.vPonto.z, 1)
  ) {
    worker.vPonto = vigiaRonda(house);
    worker.vPontoT = PATROL_POINT_TIME;
    worker.nav = null;
  }
  setStatus(worker, 'Fazendo a ronda com o lampião', 'Ronda');
  const { x, z } = worker.vPonto;
  if (navGo(worker, x, z, 0.8, dt, VIGIA.ronda) === 'fail') worker.vPonto = worker.nav = null;
}

/** Seconds for which a watchman ignores a haunt that couldn't be reached. */
const IGNORE_TIME = 6;

function fight(worker: Worker, haunt: Slime, dt: number) {
  const { pos, K } = haunt;
  if (game.time >= (worker.vGrito ?? 0)) {
    watchmanSpeaks(worker, 'vigia_ve');
    worker.vGrito = game.time + VIGIA.grito;
  }
  worker.task = { kind: 'lutar', ref: haunt, x: pos.x, z: pos.z, arrive: 1 };
  setStatus(worker, `Lutando com ${lowerFirst(kindName(K))}`, 'Lutando!');
  if (worker.act) {
    worker.act.t += dt;
    if (worker.act.t >= worker.act.dur) worker.act = null;
  }
  const reach = 1.2 + 0.35 * K.scale;
  const distance = distanceTo(worker, pos);
  if (distance > reach + 0.5) {
    if (navGo(worker, pos.x, pos.z, reach, dt, VIGIA.vel) !== 'fail') return;
    worker.skip.set(haunt, game.time + IGNORE_TIME);
    worker.vAlvo = worker.nav = null;
    return;
  }
  worker.yaw = Math.atan2(pos.x - worker.pos.x, pos.z - worker.pos.z);
  if ((worker.vT ?? 0) <= 0) {
    worker.vT = VIGIA.ritmo;
    worker.act = { t: 0, dur: VIGIA.ato };
    playFrom(pos, 20, () => sfx.chop());
    if (hitHaunt(haunt, worker.pos, Math.round(VIGIA.golpe * vigiaMul()), 2.5)) {
      worker.vAlvo = null;
      return;
    }
  }
  if ((worker.vR ?? 0) > 0 || distance >= reach + 0.9) return;
  worker.vR = VIGIA.revide;
  const lost = Math.round(0.8 * K.dmg);
  worker.vhp = (worker.vhp ?? 0) - lost;
  showFarmText(worker.pos, 2.2, `-${lost}`, 'hurt');
  if (worker.vhp <= 0) faint(worker);
}

const lowerFirst = (text: string) => text.charAt(0).toLowerCase() + text.slice(1);

function faint(worker: Worker) {
  set(worker, { down: true, vAlvo: null, task: null, act: null, nav: null });
  watchmanSpeaks(worker, 'vigia_caiu');
  news(`${worker.name} desmaiou lutando e voltou para casa. Volta amanhã à noite.`);
}

JOB_INFO.vigia.run = vigiaTick;
JOB_INFO.vigia.stays = (worker) => worker.down === true;

/** Heals all watchmen in the morning. */
workersDawn.wrap((inner) => () => {
  for (const worker of workers) set(worker, { down: false, vhp: undefined, vAlvo: null });
  return inner();
});

/** Indices of the workers who have fainted tonight. Saved so that loading again doesn't heal them. */
const faintedSection = section({
  read: lenientList(integer()),
  write: () => workers.flatMap((worker, i) => (worker.down ? [i] : [])),
  load: (saved = []) => {
    for (const [i, worker] of workers.entries()) worker.down = saved.includes(i);
  },
});
SAVED_SECTIONS.vigias = faintedSection;
SHARED.vg = fromSection(faintedSection);
