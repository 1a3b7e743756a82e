import { plural } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { type Animal, removeAnimal } from '../../farm/animals/animals';
import { housing } from '../../farm/animals/homes';
import { give } from '../../farm/bag';
import { buildings } from '../../farm/buildings';
import { countOf, ITEMS } from '../../farm/items';
import { reward } from '../../farm/money';
import { toast } from '../../farm/page';
import { ABATE_DIAS, criaAdulto, criaGordo } from '../kinds';
import { CRIA_OPS, criaAsk, meaning, meant } from '../requests';
import { priceOf, puffs } from '../trade';

declare module '../../farm/money' {
  interface Counters {
    abates: number;
  }
}

/** Value of a fat animal's meat, as a multiple of its price. A thin animal gives half as much. */
const ABATE_MUL = 2.1;

/** Days until an animal has been on the farm for long enough. */
export const abateFalta = ({ dias = 0 }: Animal) => Math.max(0, ABATE_DIAS - dias);

/** Tells why an animal can't be slaughtered now; empty if it can. */
export function abatePorque(a?: Animal): string {
  if (!a) return 'Bicho não encontrado';
  if (!criaAdulto(a)) return 'Filhote: espere crescer';
  if (a.preg) return 'Prenha: espere a cria nascer';
  const left = abateFalta(a);
  return left ? `Chegou há pouco: pode abater em ${plural(left, 'dia', 'dias')}` : '';
}

/** Number of pieces of meat that an animal gives. */
export const abateCarnes = (a: Animal) =>
  Math.max(
    1,
    Math.ceil((priceOf(a) * ABATE_MUL * (0.5 + 0.5 * criaGordo(a))) / (ITEMS.carne?.sell || 25)),
  );

/** True if the farm has a slaughterhouse. */
export const lotTemAbate = () => buildings.some(({ type }) => type === 'abatedouro');

export const abate = (a: Animal) => criaAsk('abate', meaning(a));

CRIA_OPS.abate = (which) => {
  if (!lotTemAbate()) return;
  const a = meant(which);
  const why = abatePorque(a);
  if (!a || why) {
    toast(`${why}.`);
    return;
  }
  const meat = abateCarnes(a);
  removeAnimal(a);
  give('carne', meat);
  reward('abates', 3);
  sfx.pickup();
  puffs(a.pos, 4);
  toast(`Você ganhou ${countOf(meat, 'carne')}.`);
  housing();
};
