import { hook } from '../../engine/core/hook';
import { pointAbove } from '../../engine/core/points';
import { fmtTime, plural } from '../../engine/core/texts';
import { floatText } from '../../engine/effects/floaters';
import { sfx } from '../../engine/sound/sfx';
import { give } from '../bag';
import { deed, wholeNumberSchema } from '../deed';
import { XP } from '../experience';
import { feedTimeLeft } from '../feeding';
import { defineVisitorHelp, reportVisitorHelp } from '../help';
import { itemName } from '../items';
import { reward } from '../money';
import { toast } from '../page';
import { distanceToPlayer } from '../player';
import { type Animal, animals, homeOf } from './animals';
import { animalOf } from './kinds';

/** Returns all animals of one kind in one building. */
const animalsOfKind = (homeId: number, kind: string) =>
  animals.filter((animal) => animal.home === homeId && animal.type === kind);

/**
 * Lets a visitor collect an animal's product for the farm's owner. `key` is "building id:kind:index", with the index in
 * `animalsOfKind`.
 */
const collectingHelp = defineVisitorHelp('coletar', {
  apply: (key, giveToOwner) => {
    const [homeId, kind = '', index] = key.split(':');
    const candidates = animalsOfKind(Number(homeId), kind);
    const chosen = candidates[Number(index)];
    const animal = chosen?.ready ? chosen : candidates.find(({ ready: hasProduct }) => hasProduct);
    if (!animal) return 0;
    animal.ready = false;
    giveToOwner(animalOf(animal.type).product, 1);
    return 1;
  },
  ownerMessage: (count) => plural(count, 'produto dos bichos', 'produtos dos bichos'),
});

/** Collects the animal's product, or tells the player why there is none yet. */
export const collectAnimal = hook((animal: Animal): void => {
  const { product, productHeight } = animalOf(animal.type);
  if (!animal.ready) {
    const pen = homeOf(animal);
    toast(
      pen?.fed
        ? `Alimentado. Produz em ${fmtTime(feedTimeLeft(pen))}.`
        : 'Com fome. Ponha ração no cocho.',
    );
    return;
  }
  animal.ready = false;
  give(product, 1);
  reward('produtos', XP.produto);
  floatText(pointAbove(animal.pos, productHeight), `+1 ${itemName(product).toLowerCase()}`, 'info');
  sfx.pickup();
  reportVisitorHelp(
    collectingHelp,
    `${animal.home}:${animal.type}:${animalsOfKind(animal.home, animal.type).indexOf(animal)}`,
    { p: product },
  );
});

/**
 * Maximum distance in metres from which a guest can collect from an animal. It is generous, because animals walk
 * differently on each device.
 */
const GUEST_REACH = 7;

/** Collects the product of the animal with this index in `animals`. */
export const collectAnimalAt = deed('animal', { n: wholeNumberSchema }, ({ n: index }) => {
  const animal = animals[index];
  if (animal && distanceToPlayer(animal.pos) < GUEST_REACH) collectAnimal(animal);
});
collectAnimalAt.visitorAccess = true;
