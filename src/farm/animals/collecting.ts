import { hook } from '../../engine/core/hook';
import { over } from '../../engine/core/points';
import { fmtTime } from '../../engine/core/texts';
import { floatText } from '../../engine/effects/floaters';
import { sfx } from '../../engine/sound/sfx';
import { give } from '../bag';
import { deed, index } from '../deed';
import { XP } from '../experience';
import { feedTimeLeft } from '../feeding';
import { itemName } from '../items';
import { reward } from '../money';
import { toast } from '../page';
import { toPlayer } from '../player';
import { type Animal, animals, homeOf } from './animals';
import { animalOf } from './kinds';

/** Using an animal: takes what it gives, or tells how it is. */
export const collectAnimal = hook((a: Animal): void => {
  const { prod, hy } = animalOf(a.type);
  if (!a.ready) {
    const pen = homeOf(a);
    toast(
      pen?.fed
        ? `Alimentado. Produz em ${fmtTime(feedTimeLeft(pen))}.`
        : 'Com fome. Ponha ração no cocho.',
    );
    return;
  }
  a.ready = false;
  give(prod, 1);
  reward('produtos', XP.produto);
  floatText(over(a.pos, hy), `+1 ${itemName(prod).toLowerCase()}`, 'info');
  sfx.pickup();
});

/** How far a guest may stand from an animal, in metres: each device walks its own. */
const GUEST_REACH = 7;

/** Uses the animal of that number. */
export const useAnimal = deed('animal', { n: index }, ({ n }) => {
  const a = animals[n];
  if (a && toPlayer(a.pos) < GUEST_REACH) collectAnimal(a);
});
