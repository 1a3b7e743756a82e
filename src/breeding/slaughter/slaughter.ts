import { plural } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { type Animal, removeAnimal } from '../../farm/animals/animals';
import { housing } from '../../farm/animals/homes';
import { give } from '../../farm/bag';
import { buildings } from '../../farm/buildings';
import { ITEMS, itemCountText } from '../../farm/items';
import { reward } from '../../farm/money';
import { toast } from '../../farm/page';
import { ABATE_DIAS, criaAdulto, criaGordo } from '../kinds';
import { animalRequestFields, BREEDING_ACTIONS, findAnimal, runBreedingAction } from '../requests';
import { purchasePrice, showSmokePuffs } from '../trade';

declare module '../../farm/money' {
  interface Counters {
    /** number of slaughtered animals */
    abates: number;
  }
}

/** Value of the fattest animal's meat, as a multiple of the animal's market price. The thinnest gives half as much. */
const ABATE_MUL = 2.1;

/** Days until an animal has been on the farm for long enough to be slaughtered. */
export const abateFalta = ({ daysOnFarm = 0 }: Animal) => Math.max(0, ABATE_DIAS - daysOnFarm);

/** Tells why an animal can't be slaughtered now; empty if it can. */
export function abatePorque(animal?: Animal): string {
  if (!animal) return 'Bicho não encontrado';
  if (!criaAdulto(animal)) return 'Filhote: espere crescer';
  if (animal.daysUntilBirth) return 'Prenha: espere a cria nascer';
  const daysLeft = abateFalta(animal);
  return daysLeft ? `Chegou há pouco: pode abater em ${plural(daysLeft, 'dia', 'dias')}` : '';
}

/** Number of pieces of meat that an animal gives. */
export const abateCarnes = (animal: Animal) =>
  Math.max(
    1,
    Math.ceil(
      (purchasePrice(animal) * ABATE_MUL * (0.5 + 0.5 * criaGordo(animal))) /
        (ITEMS.carne?.sell || 25),
    ),
  );

/** True if the farm has a slaughterhouse. */
export const lotTemAbate = () => buildings.some(({ type }) => type === 'abatedouro');

/** Slaughters an animal. */
export const abate = (a: Animal) => runBreedingAction('abate', animalRequestFields(a));

BREEDING_ACTIONS.abate = (request) => {
  if (!lotTemAbate()) return;
  const animal = findAnimal(request);
  const reason = abatePorque(animal);
  if (!animal || reason) {
    toast(`${reason}.`);
    return;
  }
  const meatCount = abateCarnes(animal);
  removeAnimal(animal);
  give('carne', meatCount);
  reward('abates', 3);
  sfx.pickup();
  showSmokePuffs(animal.pos, 4);
  toast(`Você ganhou ${itemCountText(meatCount, 'carne')}.`);
  housing();
};
