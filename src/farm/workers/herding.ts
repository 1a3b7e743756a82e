import { withArticle } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { animals, countAnimalsIn } from '../animals/animals';
import { animalOf } from '../animals/kinds';
import { bag, give } from '../bag';
import { fillTrough } from '../building/pen';
import { type Building, buildings } from '../buildings';
import { BUILDS } from '../catalogue';
import { itemName } from '../items';
import { floatTextOnFarm } from '../news';
import { playSoundsAt } from '../spatial-sound';
import { JOB_INFO } from './jobs';
import { distanceTo, findCheapestTarget, TASKS } from './tasks';
import type { NoTaskReason, WorkerTask } from './worker-types';

const isPen = ({ type }: Building) => BUILDS[type]?.animalKind !== undefined;

TASKS.racao = {
  onTheWayTexts: ['Indo pôr ração no cocho', 'Ração no cocho'],
  workingTexts: ['Pondo ração no cocho', 'Ração no cocho'],
  isPossible: (pen) => bag.racao > 0 && !pen.fed && buildings.includes(pen),
  finishAction: (pen) => {
    fillTrough(pen);
    floatTextOnFarm(pen.troughPosition ?? pen, 1.4, 'Ração no cocho', 'info');
    return true;
  },
};

/** Returns the status text of a worker who collects a product, and a shorter one. */
function collectingTexts(product: string) {
  const name = itemName(product);
  return [`Pegando ${withArticle(name)}`, `Pegando ${name.toLowerCase()}`] as const;
}

TASKS.pegar = {
  onTheWayTexts: (animal) => collectingTexts(animalOf(animal.type).product),
  isPossible: (animal) => animal.ready && animals.includes(animal),
  finishAction: (animal) => {
    const { product, productHeight, sfx: sound, audibleDistance } = animalOf(animal.type);
    give(product, 1);
    animal.ready = false;
    floatTextOnFarm(animal.pos, productHeight, `+1 ${itemName(product)}`, 'info');
    if (sound in sfx) playSoundsAt(animal.pos, audibleDistance, () => sfx[sound]());
    return true;
  },
};

JOB_INFO.animais.whyNoWork = () => {
  if (!buildings.some(isPen)) return 'Falta o galinheiro';
  return animals.length ? '' : 'Sem bichos';
};

JOB_INFO.animais.findTask = (worker): WorkerTask | NoTaskReason => {
  const pens = buildings.filter(isPen);
  const [firstPen] = pens;
  if (!firstPen) {
    return {
      status: 'Sem casa para bichos: construa um galinheiro no Construir',
      shortStatus: 'Sem galinheiro',
      needsAttention: true,
    };
  }
  if (!pens.some(countAnimalsIn)) {
    return {
      status: 'Sem bichos: compre no mercado',
      shortStatus: 'Sem bichos',
      needsAttention: true,
    };
  }
  const animalWithProduct = findCheapestTarget(worker, animals, (animal) =>
    animal.ready ? distanceTo(worker, animal.pos) : Infinity,
  );
  if (animalWithProduct) {
    const { x, z } = animalWithProduct.pos;
    return {
      kind: 'pegar',
      target: animalWithProduct,
      x,
      z,
      arrivalDistance: 1.1 + 0.3 * animalOf(animalWithProduct.type).radius,
    };
  }
  const unfedPens = pens.filter((pen) => !pen.fed && countAnimalsIn(pen));
  if (unfedPens.length && bag.racao < 1) {
    return {
      status: 'Sem ração: compre no mercado ou faça no celeiro',
      shortStatus: 'Sem ração',
      idleLine: 'p_sem_racao',
      needsAttention: true,
    };
  }
  const pen = findCheapestTarget(worker, unfedPens, (candidate) =>
    distanceTo(worker, candidate.troughPosition ?? candidate),
  );
  if (pen) {
    const { x, z } = pen.troughPosition ?? pen;
    return { kind: 'racao', target: pen, x, z, arrivalDistance: 1.35 };
  }
  return {
    status: 'Tudo em dia: esperando os bichos produzirem',
    shortStatus: 'Tudo em dia',
    waitingPen: firstPen,
  };
};
