import { hook } from '../../engine/core/hook';
import { over, type Pos } from '../../engine/core/points';
import { floatText } from '../../engine/effects/floaters';
import { burst } from '../../engine/effects/particles';
import { fromHome } from './felling';
import { load } from './goods';
import { JOB_INFO } from './jobs';
import { cheapest, far, TASKS, type WorkerTask } from './tasks';
import type { Reason } from './worker';

/** A deer, as a hunter knows it. */
export interface Quarry {
  pos: Pos;
  hp: number;
  dead: boolean;
  /** cuts until a dead one is used up */
  carcass: number;
  /** seconds for which it shows a hit, and for which it stands still */
  flash: number;
  wait: number;
}

/** All deer, alive and dead; none as long as nobody keeps them. */
export const deerAbout = hook((): readonly Quarry[] | null => null);

/** A deer has been hit to death: it falls, with its cry. */
export const deerFalls = hook((d: Quarry): void => {
  d.dead = true;
});

/** Nothing is left of a dead deer: it leaves the world. */
export const deerGone = hook((_d: Quarry): void => {});

const BLOW = 8;
const BLOOD = 0xc0473f;
const there = (d: Quarry) => deerAbout()?.includes(d) ?? false;

TASKS.cacar = {
  going: ['Atrás de um cervo', 'Caçando'],
  doing: ['Caçando cervo', 'Caçando'],
  tool: 'espada',
  time: () => 1.25,
  valid: there,
  work: (d, w) => {
    if (!d.dead) {
      const away = far(w, d.pos) || 1;
      d.pos.x += (0.3 * (d.pos.x - w.pos.x)) / away;
      d.pos.z += (0.3 * (d.pos.z - w.pos.z)) / away;
      Object.assign(d, { hp: d.hp - BLOW, flash: 0.12, wait: 1.5 });
      burst(over(d.pos, 1), BLOOD, 6, 2, 3, 0.5);
      if (d.hp <= 0) deerFalls(d);
    }
    if (d.dead && w.task) w.task = { ...w.task, kind: 'carnear', ref: d };
    return false;
  },
};

TASKS.carnear = {
  going: ['Indo tirar a carne do cervo', 'Indo pegar a carne'],
  doing: ['Tirando carne e couro', 'Tirando a carne'],
  tool: 'espada',
  time: () => 1.25,
  valid: there,
  work: (d, w) => {
    d.carcass--;
    burst(over(d.pos, 0.5), BLOOD, 8, 1.6, 2.5, 0.5);
    if (d.carcass > 0) return false;
    load(w, 'carne', 2);
    load(w, 'couro', 1);
    floatText(over(d.pos, 1.4), '+2 carne · +1 couro', 'info');
    deerGone(d);
    return true;
  },
};

JOB_INFO.caca.there = () => deerAbout() !== null;
JOB_INFO.caca.pick = (w): WorkerTask | Reason => {
  // a dead one is worth a longer way
  const deer = cheapest(w, deerAbout() ?? [], (d) =>
    fromHome(d.pos) < Infinity ? far(w, d.pos) - (d.dead ? 20 : 0) : Infinity,
  );
  if (!deer) {
    return { status: 'Procurando cervos: não tem nenhum por perto', short: 'Sem cervos' };
  }
  const { x, z } = deer.pos;
  return { kind: deer.dead ? 'carnear' : 'cacar', ref: deer, x, z, arrive: 1.6 };
};
