import '../sounds';
import { pointAbove } from '../../engine/core/points';
import { setFields } from '../../engine/core/set';
import { burst } from '../../engine/effects/particles';
import { sfx } from '../../engine/sound/sfx';
import { type Deer, deer, killDeer, pushDeer, removeDeer } from '../deer/deer';
import { floatTextOnFarm } from '../news';
import { playSoundsAt } from '../spatial-sound';
import { distanceToWorkHouse } from './felling';
import { addToWorkerBag } from './goods';
import { JOB_INFO } from './jobs';
import { distanceTo, findCheapestTarget, TASKS } from './tasks';
import type { NoTaskReason, WorkerTask } from './worker-types';

/** Damage of one blow to a deer. */
const HUNTER_BLOW_DAMAGE = 8;
const BLOOD_COLOUR = 0xc0473f;
const isDeerPresent = (animal: Deer) => deer.includes(animal);

TASKS.cacar = {
  onTheWayTexts: ['Atrás de um cervo', 'Caçando'],
  workingTexts: ['Caçando cervo', 'Caçando'],
  tool: 'espada',
  duration: () => 1.25,
  isPossible: isDeerPresent,
  finishAction: (animal, worker) => {
    if (!animal.isDead) {
      pushDeer(animal, worker.pos, 0.3);
      setFields(animal, { hp: animal.hp - HUNTER_BLOW_DAMAGE, flash: 0.12, wait: 1.5 });
      burst(pointAbove(animal.pos, 1), BLOOD_COLOUR, 6, 2, 3, 0.5);
      if (animal.hp <= 0) {
        killDeer(animal);
        playSoundsAt(animal.pos, 24, () => sfx.deerDown());
      }
    }
    if (animal.isDead && worker.task)
      worker.task = { ...worker.task, kind: 'carnear', target: animal };
    return false;
  },
};

TASKS.carnear = {
  onTheWayTexts: ['Indo tirar a carne do cervo', 'Indo pegar a carne'],
  workingTexts: ['Tirando carne e couro', 'Tirando a carne'],
  tool: 'espada',
  duration: () => 1.25,
  isPossible: isDeerPresent,
  finishAction: (animal, worker) => {
    animal.cutsLeft--;
    burst(pointAbove(animal.pos, 0.5), BLOOD_COLOUR, 8, 1.6, 2.5, 0.5);
    if (animal.cutsLeft > 0) return false;
    addToWorkerBag(worker, 'carne', 2);
    addToWorkerBag(worker, 'couro', 1);
    floatTextOnFarm(animal.pos, 1.4, '+2 carnes · +1 couro', 'info');
    removeDeer(animal);
    return true;
  },
};

JOB_INFO.caca.findTask = (worker): WorkerTask | NoTaskReason => {
  // workers walk up to 20 m farther for a dead deer than for a live one
  const prey = findCheapestTarget(worker, deer, (animal) =>
    distanceToWorkHouse(animal.pos) < Infinity
      ? distanceTo(worker, animal.pos) - (animal.isDead ? 20 : 0)
      : Infinity,
  );
  if (!prey) {
    return {
      status: 'Procurando cervos: não tem nenhum por perto',
      shortStatus: 'Sem cervos',
      idleLine: 'p_sem_cervos',
    };
  }
  const { x, z } = prey.pos;
  return { kind: prey.isDead ? 'carnear' : 'cacar', target: prey, x, z, arrivalDistance: 1.6 };
};
