import { withArticle } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { animals, countAnimalsIn } from '../animals/animals';
import { animalOf } from '../animals/kinds';
import { bag, give } from '../bag';
import { fillTrough } from '../building/pen';
import { type Building, buildings } from '../buildings';
import { BUILDS } from '../catalogue';
import { playFrom } from '../hearing';
import { itemName } from '../items';
import { showFarmText } from '../news';
import type { Reason, WorkerTask } from './helper';
import { JOB_INFO } from './jobs';
import { distanceTo, findCheapest, TASKS } from './tasks';

const isPen = ({ type }: Building) => BUILDS[type]?.animal !== undefined;

TASKS.racao = {
  going: ['Indo pôr ração no cocho', 'Ração no cocho'],
  doing: ['Pondo ração no cocho', 'Ração no cocho'],
  valid: (pen) => bag.racao > 0 && !pen.fed && buildings.includes(pen),
  work: (pen) => {
    fillTrough(pen);
    showFarmText(pen.feeder ?? pen, 1.4, 'Ração no cocho', 'info');
    return true;
  },
};

/** Returns the texts for collecting a product. */
function collectingTexts(product: string) {
  const name = itemName(product);
  return [`Pegando ${withArticle(name)}`, `Pegando ${name.toLowerCase()}`] as const;
}

TASKS.pegar = {
  going: (animal) => collectingTexts(animalOf(animal.type).prod),
  valid: (animal) => animal.ready && animals.includes(animal),
  work: (animal) => {
    const { prod, hy, sfx: call, range } = animalOf(animal.type);
    give(prod, 1);
    animal.ready = false;
    showFarmText(animal.pos, hy, `+1 ${itemName(prod)}`, 'info');
    if (call in sfx) playFrom(animal.pos, range, () => sfx[call]());
    return true;
  },
};

JOB_INFO.animais.need = () => {
  if (!buildings.some(isPen)) return 'Falta o galinheiro';
  return animals.length ? '' : 'Sem bichos';
};

JOB_INFO.animais.pick = (worker): WorkerTask | Reason => {
  const pens = buildings.filter(isPen);
  const [first] = pens;
  if (!first) {
    return {
      status: 'Sem casa para bichos: construa um galinheiro no Construir',
      short: 'Sem galinheiro',
      warn: true,
    };
  }
  if (!pens.some(countAnimalsIn)) {
    return { status: 'Sem bichos: compre no mercado', short: 'Sem bichos', warn: true };
  }
  const ready = findCheapest(worker, animals, (a) =>
    a.ready ? distanceTo(worker, a.pos) : Infinity,
  );
  if (ready) {
    const { x, z } = ready.pos;
    return { kind: 'pegar', ref: ready, x, z, arrive: 1.1 + 0.3 * animalOf(ready.type).r };
  }
  const unfedPens = pens.filter((pen) => !pen.fed && countAnimalsIn(pen));
  if (unfedPens.length && bag.racao < 1) {
    return {
      status: 'Sem ração: compre no mercado ou faça no celeiro',
      short: 'Sem ração',
      warn: true,
    };
  }
  const pen = findCheapest(worker, unfedPens, (p) => distanceTo(worker, p.feeder ?? p));
  if (pen) {
    const { x, z } = pen.feeder ?? pen;
    return { kind: 'racao', ref: pen, x, z, arrive: 1.35 };
  }
  return {
    status: 'Tudo em dia: esperando os bichos produzirem',
    short: 'Tudo em dia',
    beside: first,
  };
};
