import { game } from '../../../engine/core/game';
import { hook } from '../../../engine/core/hook';
import { rows, whole } from '../../../engine/core/outside';
import { near, type Pos } from '../../../engine/core/points';
import { chance } from '../../../engine/core/random';
import { SAVED, section } from '../../../engine/core/section';
import { set } from '../../../engine/core/set';
import { sfx } from '../../../engine/sound/sfx';
import { isOwned } from '../../../engine/world/land';
import { frontPt, HOUSE } from '../../../engine/world/landmarks';
import { type Building, buildings } from '../../../farm/buildings';
import { BUILDS } from '../../../farm/catalogue';
import { workersDawn } from '../../../farm/dawn';
import type { Slime } from '../../../farm/haunts/haunt';
import { kindName } from '../../../farm/haunts/kinds';
import { soundsFrom } from '../../../farm/hearing';
import { navGo } from '../../../farm/nav/walk';
import { farmText, news } from '../../../farm/news';
import { fromSection, SHARED } from '../../../farm/shared';
import type { Worker } from '../../../farm/workers/helper';
import { JOB_INFO } from '../../../farm/workers/jobs';
import { far, TASKS } from '../../../farm/workers/tasks';
import { doorOf, workers } from '../../../farm/workers/worker';
import { bestFoe, caoVivo, strikeFoe } from '../foes';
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
export const vigiaFala = hook((_w: Worker, _line: 'vigia_ve' | 'vigia_caiu'): void => {});

/** The task of fighting, during which the watchman holds a sword. */
TASKS.lutar = {
  going: ['Lutando', 'Lutando!'],
  tool: 'espada',
  valid: caoVivo,
  work: () => true,
};

/** True if the haunt is on the farm's land or close to it. */
function vigiaPerto({ pos: { x, z } }: Slime): boolean {
  const d = VIGIA.perto;
  return (
    isOwned(x, z) ||
    isOwned(x + d, z) ||
    isOwned(x - d, z) ||
    isOwned(x, z + d) ||
    isOwned(x, z - d)
  );
}

/** Bonus in metres for a haunt that another watchman already fights, so that they help each other. */
const HELPS = 6;

const claimedVigia = (s: Slime, w: Worker) => workers.some((o) => o !== w && o.vAlvo === s);

/** Returns the haunt that a watchman should attack, or null. */
const vigiaAlvo = (w: Worker): Slime | null =>
  bestFoe(w, (s) => (vigiaPerto(s) ? far(w, s.pos) - (claimedVigia(s, w) ? HELPS : 0) : Infinity));

/** Returns a random point for the patrol: in front of a pen, the farmhouse or the workers' house. */
function vigiaRonda(house: Building): Pos {
  const pens = buildings.flatMap(({ type, x, z, rot }) => {
    const { animal, d = 0 } = BUILDS[type] ?? {};
    return animal ? [frontPt(x, z, rot, d / 2 + 1.4)] : [];
  });
  const points = [...pens, { x: HOUSE.x, z: HOUSE.z + 4 }, doorOf(house)];
  return points[Math.floor(chance.next() * points.length)] ?? HOUSE;
}

function say(w: Worker, status: string, short: string, warn = false) {
  set(w, { status, short, warn });
}

/** Updates a watchman on duty for one frame. */
function vigiaTick(w: Worker, dt: number, house: Building): void {
  const vida = Math.round(VIGIA.vida * vigiaMul());
  w.vhp ??= vida;
  w.task = null;
  if (w.down) {
    goHome(w, dt, house);
    return;
  }
  w.vT = (w.vT ?? 0) - dt;
  w.vR = (w.vR ?? 0) - dt;
  const s = w.vAlvo && caoVivo(w.vAlvo) && vigiaPerto(w.vAlvo) ? w.vAlvo : vigiaAlvo(w);
  w.vAlvo = s;
  if (s) fight(w, s, dt);
  else patrol(w, dt, house);
}

function goHome(w: Worker, dt: number, house: Building) {
  say(w, 'Desmaiou: volta amanhã à noite', 'Desmaiou', true);
  w.act = null;
  if (w.home) return;
  const { x, z } = doorOf(house);
  if (navGo(w, x, z, 0.7, dt, VIGIA.casa) === 'walk') return;
  w.home = true;
  w.nav = null;
}

/** Seconds after which a watchman chooses another point, even without reaching it. */
const ROUND = 25;

function patrol(w: Worker, dt: number, house: Building) {
  w.act = null;
  w.vPontoT = (w.vPontoT ?? 0) - dt;
  if (!w.vPonto || w.vPontoT <= 0 || near(w.pos, w.vPonto.x, w.vPonto.z, 1)) {
    w.vPonto = vigiaRonda(house);
    w.vPontoT = ROUND;
    w.nav = null;
  }
  say(w, 'Fazendo a ronda com o lampião', 'Ronda');
  const { x, z } = w.vPonto;
  if (navGo(w, x, z, 0.8, dt, VIGIA.ronda) === 'fail') w.vPonto = w.nav = null;
}

/** Seconds for which a watchman ignores a haunt that couldn't be reached. */
const SKIP = 6;

function fight(w: Worker, s: Slime, dt: number) {
  const { pos, K } = s;
  if (game.time >= (w.vGrito ?? 0)) {
    vigiaFala(w, 'vigia_ve');
    w.vGrito = game.time + VIGIA.grito;
  }
  w.task = { kind: 'lutar', ref: s, x: pos.x, z: pos.z, arrive: 1 };
  say(w, `Lutando com ${lowFirst(kindName(K))}`, 'Lutando!');
  if (w.act) {
    w.act.t += dt;
    if (w.act.t >= w.act.dur) w.act = null;
  }
  const reach = 1.2 + 0.35 * K.scale;
  const d = far(w, pos);
  if (d > reach + 0.5) {
    if (navGo(w, pos.x, pos.z, reach, dt, VIGIA.vel) !== 'fail') return;
    w.skip.set(s, game.time + SKIP);
    w.vAlvo = w.nav = null;
    return;
  }
  w.yaw = Math.atan2(pos.x - w.pos.x, pos.z - w.pos.z);
  if ((w.vT ?? 0) <= 0) {
    w.vT = VIGIA.ritmo;
    w.act = { t: 0, dur: VIGIA.ato };
    soundsFrom(pos, 20, () => sfx.chop());
    if (strikeFoe(s, w.pos, Math.round(VIGIA.golpe * vigiaMul()), 2.5)) {
      w.vAlvo = null;
      return;
    }
  }
  if ((w.vR ?? 0) > 0 || d >= reach + 0.9) return;
  w.vR = VIGIA.revide;
  const lost = Math.round(0.8 * K.dmg);
  w.vhp = (w.vhp ?? 0) - lost;
  farmText(w.pos, 2.2, `-${lost}`, 'hurt');
  if (w.vhp <= 0) faint(w);
}

const lowFirst = (text: string) => text.charAt(0).toLowerCase() + text.slice(1);

function faint(w: Worker) {
  set(w, { down: true, vAlvo: null, task: null, act: null, nav: null });
  vigiaFala(w, 'vigia_caiu');
  news(`${w.name} desmaiou lutando e voltou para casa. Volta amanhã à noite.`);
}

JOB_INFO.vigia.run = vigiaTick;
JOB_INFO.vigia.stays = (w) => w.down === true;

/** Heals all watchmen in the morning. */
workersDawn.wrap((inner) => () => {
  for (const w of workers) set(w, { down: false, vhp: undefined, vAlvo: null });
  return inner();
});

/** Indices of the workers who have fainted tonight. Saved so that loading again doesn't heal them. */
const fainted = section({
  read: rows(whole()),
  write: () => workers.flatMap((w, i) => (w.down ? [i] : [])),
  load: (saved = []) => {
    for (const [i, w] of workers.entries()) w.down = saved.includes(i);
  },
});
SAVED.vigias = fainted;
SHARED.vg = fromSection(fainted);
