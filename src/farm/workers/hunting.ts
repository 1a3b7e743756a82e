import '../sounds';
import { over } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { burst } from '../../engine/effects/particles';
import { sfx } from '../../engine/sound/sfx';
import { type Deer, deer, killDeer, pushDeer, removeDeer } from '../deer/deer';
import { soundsFrom } from '../hearing';
import { farmText } from '../news';
import { fromHome } from './felling';
import { load } from './goods';
import type { Reason, WorkerTask } from './helper';
import { JOB_INFO } from './jobs';
import { cheapest, far, TASKS } from './tasks';

/** Damage of one blow to a deer. */
const BLOW = 8;
const BLOOD = 0xc0473f;
const there = (d: Deer) => deer.includes(d);

TASKS.cacar = {
  going: ['Atrás de um cervo', 'Caçando'],
  doing: ['Caçando cervo', 'Caçando'],
  tool: 'espada',
  time: () => 1.25,
  valid: there,
  work: (d, w) => {
    if (!d.dead) {
      pushDeer(d, w.pos, 0.3);
      set(d, { hp: d.hp - BLOW, flash: 0.12, wait: 1.5 });
      burst(over(d.pos, 1), BLOOD, 6, 2, 3, 0.5);
      if (d.hp <= 0) {
        killDeer(d);
        soundsFrom(d.pos, 24, () => sfx.deerDown());
      }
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
    farmText(d.pos, 1.4, '+2 carnes · +1 couro', 'info');
    removeDeer(d);
    return true;
  },
};

JOB_INFO.caca.pick = (w): WorkerTask | Reason => {
  // a dead deer is worth a longer way
  const prey = cheapest(w, deer, (d) =>
    fromHome(d.pos) < Infinity ? far(w, d.pos) - (d.dead ? 20 : 0) : Infinity,
  );
  if (!prey) {
    return { status: 'Procurando cervos: não tem nenhum por perto', short: 'Sem cervos' };
  }
  const { x, z } = prey.pos;
  return { kind: prey.dead ? 'carnear' : 'cacar', ref: prey, x, z, arrive: 1.6 };
};
