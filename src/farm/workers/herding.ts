import { the } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { animals, livingIn } from '../animals/animals';
import { animalOf } from '../animals/kinds';
import { bag, give } from '../bag';
import { fillTrough } from '../building/pen';
import { type Building, buildings } from '../buildings';
import { BUILDS } from '../catalogue';
import { soundsFrom } from '../hearing';
import { itemName } from '../items';
import { farmText } from '../news';
import type { Reason, WorkerTask } from './helper';
import { JOB_INFO } from './jobs';
import { cheapest, far, TASKS } from './tasks';

const isPen = ({ type }: Building) => BUILDS[type]?.animal !== undefined;

TASKS.racao = {
  going: ['Indo pôr ração no cocho', 'Ração no cocho'],
  doing: ['Pondo ração no cocho', 'Ração no cocho'],
  valid: (pen) => bag.racao > 0 && !pen.fed && buildings.includes(pen),
  work: (pen) => {
    fillTrough(pen);
    farmText(pen.feeder ?? pen, 1.4, 'Ração no cocho', 'info');
    return true;
  },
};

/** Returns the texts for collecting a product. */
function fetched(product: string) {
  const name = itemName(product);
  return [`Pegando ${the(name)}`, `Pegando ${name.toLowerCase()}`] as const;
}

TASKS.pegar = {
  going: (animal) => fetched(animalOf(animal.type).prod),
  valid: (animal) => animal.ready && animals.includes(animal),
  work: (animal) => {
    const { prod, hy, sfx: call, range } = animalOf(animal.type);
    give(prod, 1);
    animal.ready = false;
    farmText(animal.pos, hy, `+1 ${itemName(prod)}`, 'info');
    if (call in sfx) soundsFrom(animal.pos, range, () => sfx[call]());
    return true;
  },
};

JOB_INFO.animais.need = () => {
  if (!buildings.some(isPen)) return 'Falta o galinheiro';
  return animals.length ? '' : 'Sem bichos';
};

JOB_INFO.animais.pick = (w): WorkerTask | Reason => {
  const pens = buildings.filter(isPen);
  const [first] = pens;
  if (!first) {
    return {
      status: 'Sem casa para bichos: construa um galinheiro no Construir',
      short: 'Sem galinheiro',
      warn: true,
    };
  }
  if (!pens.some(livingIn)) {
    return { status: 'Sem bichos: compre no mercado', short: 'Sem bichos', warn: true };
  }
  const ready = cheapest(w, animals, (a) => (a.ready ? far(w, a.pos) : Infinity));
  if (ready) {
    const { x, z } = ready.pos;
    return { kind: 'pegar', ref: ready, x, z, arrive: 1.1 + 0.3 * animalOf(ready.type).r };
  }
  const hungry = pens.filter((pen) => !pen.fed && livingIn(pen));
  if (hungry.length && bag.racao < 1) {
    return {
      status: 'Sem ração: compre no mercado ou faça no celeiro',
      short: 'Sem ração',
      warn: true,
    };
  }
  const pen = cheapest(w, hungry, (p) => far(w, p.feeder ?? p));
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
