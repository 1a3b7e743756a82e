import { hook } from '../../engine/core/hook';
import { over } from '../../engine/core/points';
import { fmtTime, plural } from '../../engine/core/texts';
import { floatText } from '../../engine/effects/floaters';
import { sfx } from '../../engine/sound/sfx';
import { give } from '../bag';
import { deed, index } from '../deed';
import { XP } from '../experience';
import { feedTimeLeft } from '../feeding';
import { help, helped } from '../help';
import { itemName } from '../items';
import { reward } from '../money';
import { toast } from '../page';
import { toPlayer } from '../player';
import { type Animal, animals, homeOf } from './animals';
import { animalOf } from './kinds';

/** Returns all animals of one kind in one building. */
const kin = (home: number, type: string) =>
  animals.filter((a) => a.home === home && a.type === type);

/** Lets a visitor collect a product for the owner. The key holds building, kind, and the animal's index among those. */
const collecting = help('coletar', {
  apply: (key, gain) => {
    const [home, type = '', at] = key.split(':');
    const all = kin(Number(home), type);
    const one = all[Number(at)];
    const a = one?.ready ? one : all.find(({ ready }) => ready);
    if (!a) return 0;
    a.ready = false;
    gain(animalOf(a.type).prod, 1);
    return 1;
  },
  told: (n) => plural(n, 'produto dos bichos', 'produtos dos bichos'),
});

/** Collects the animal's product, or tells the player why there is none yet. */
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
  helped(collecting, `${a.home}:${a.type}:${kin(a.home, a.type).indexOf(a)}`, { p: prod });
});

/**
 * Maximum distance in metres between a guest and the animal. Generous, because animals walk differently on each device.
 */
const GUEST_REACH = 7;

/** Collects from the animal with index `n`. */
export const useAnimal = deed('animal', { n: index }, ({ n }) => {
  const a = animals[n];
  if (a && toPlayer(a.pos) < GUEST_REACH) collectAnimal(a);
});
useAnimal.visit = true;
