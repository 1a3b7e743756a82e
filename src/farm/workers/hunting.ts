import '../sounds';
import { pointAbove } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { burst } from '../../engine/effects/particles';
import { sfx } from '../../engine/sound/sfx';
import { type Deer, deer, killDeer, pushDeer, removeDeer } from '../deer/deer';
import { playFrom } from '../hearing';
import { showFarmText } from '../news';
import { distanceToHouse } from './felling';
import { giveGoods } from './goods';
import type { Reason, WorkerTask } from './helper';
import { JOB_INFO } from './jobs';
import { distanceTo, findCheapest, TASKS } from './tasks';

/** Damage of one blow to a deer. */
const BLOW_DAMAGE = 8;
const BLOOD_COLOUR = 0xc0473f;
const isPresent = (animal: Deer) => deer.includes(animal);

TASKS.cacar = {
  going: ['Atrás de um cervo', 'Caçando'],
  doing: ['Caçando cervo', 'Caçando'],
  tool: 'espada',
  time: () => 1.25,
  valid: isPresent,
  work: (animal, worker) => {
    if (!animal.dead) {
      pushDeer(animal, worker.pos, 0.3);
      set(animal, { hp: animal.hp - BLOW_DAMAGE, flash: 0.12, wait: 1.5 });
      burst(pointAbove(animal.pos, 1), BLOOD_COLOUR, 6, 2, 3, 0.5);
      if (animal.hp <= 0) {
        killDeer(animal);
        playFrom(animal.pos, 24, () => sfx.deerDown());
      }
    }
    if (animal.dead && worker.task) worker.task = { ...worker.task, kind: 'carnear', ref: animal };
    return false;
  },
};

TASKS.carnear = {
  going: ['Indo tirar a carne do cervo', 'Indo pegar a carne'],
  doing: ['Tirando carne e couro', 'Tirando a carne'],
  tool: 'espada',
  time: () => 1.25,
  valid: isPresent,
  work: (animal, worker) => {
    animal.carcass--;
    burst(pointAbove(animal.pos, 0.5), BLOOD_COLOUR, 8, 1.6, 2.5, 0.5);
    if (animal.carcass > 0) return false;
    giveGoods(worker, 'carne', 2);
    giveGoods(worker, 'couro', 1);
    showFarmText(animal.pos, 1.4, '+2 carnes · +1 couro', 'info');
    removeDeer(animal);
    return true;
  },
};

JOB_INFO.caca.pick = (worker): WorkerTask | Reason => {
  // a dead deer is worth a longer way
  const prey = findCheapest(worker, deer, (animal) =>
    distanceToHouse(animal.pos) < Infinity
      ? distanceTo(worker, animal.pos) - (animal.dead ? 20 : 0)
      : Infinity,
  );
  if (!prey) {
    return { status: 'Procurando cervos: não tem nenhum por perto', short: 'Sem cervos' };
  }
  const { x, z } = prey.pos;
  return { kind: prey.dead ? 'carnear' : 'cacar', ref: prey, x, z, arrive: 1.6 };
};
