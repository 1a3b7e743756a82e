import { hook } from '../../../engine/core/hook';
import { randomBetween } from '../../../engine/core/random';
import { setFields } from '../../../engine/core/set';
import { banner } from '../../../engine/effects/banner';
import { reward } from '../../../farm/money';
import { floatTextOnFarm } from '../../../farm/news';
import { addPuff } from '../../../farm/smoke';
import { CAO, type Cao, caes, caoArt, caoFase, caoTira, dogPronoun } from './dogs';
import { caoLatido } from './voice';

declare module '../../../farm/money' {
  interface Counters {
    /** dogs that have died */
    caesPerdidos: number;
  }
}

/** Seconds until a wounded dog dies if the player can't rescue it by watching an ad. */
const DEATH_DELAY_WITHOUT_AD = 3;

/** True if the player can rescue a wounded dog by watching an ad. */
export const caoAnuncioOk = hook((): boolean => false);

/**
 * Offers the player an ad that rescues a wounded dog. Calls `_rescueDog` when the player has watched it. Returns false
 * if no ad can be offered now.
 */
export const offerDogRescue = hook((_dog: Cao, _rescueDog: () => void): boolean => false);

/** Returns "ferido" or "ferida", according to the dog's gender. */
export const woundedWord = (dog: Cao) => `ferid${caoArt(dog)}`;

/** Lets a dog fall wounded when it has no health left. It dies soon, unless the player rescues it. */
export function caoCai(dog: Cao): void {
  const canRescue = caoAnuncioOk();
  setFields(dog, {
    hp: 0,
    isWounded: true,
    rescueTimeLeft: canRescue ? CAO.rescueTime : DEATH_DELAY_WITHOUT_AD,
    target: null,
    plannedPath: null,
  });
  announceWoundedDog(dog, canRescue);
  if (canRescue && !offerDogRescue(dog, () => reviveDog(dog)))
    dog.rescueTimeLeft = DEATH_DELAY_WITHOUT_AD;
}

export const announceWoundedDog = (dog: Cao, canRescue = false) =>
  banner(
    `${dog.name} caiu ${woundedWord(dog)}!`,
    canRescue ? 'Veja o anúncio para salvar' : 'As assombrações foram fortes demais',
  );

function reviveDog(dog: Cao) {
  if (!caes.includes(dog)) return;
  setFields(dog, { isWounded: false, hp: caoFase(dog).vida });
  floatTextOnFarm(dog.pos, 1.3, `${dog.name} levantou!`, 'gold');
  caoLatido(dog);
}

/** Removes a dog that wasn't rescued in time. */
export const caoMorre = hook((dog: Cao): void => {
  announceDogDeath(dog);
  caoTira(dog);
  reward('caesPerdidos', 0);
});

export function announceDogDeath(dog: Cao): void {
  const randomOffset = () => randomBetween(-0.3, 0.3);
  for (let i = 0; i < 6; i++)
    addPuff(dog.pos.x + randomOffset(), 0.3 + 0.1 * i, dog.pos.z + randomOffset(), 1);
  const pronoun = dogPronoun(dog) === 'ela' ? 'Ela' : 'Ele';
  banner(
    `${dog.name} se foi`,
    `${pronoun} protegeu a fazenda até o fim. Dá para comprar outro filhote no mercado`,
  );
}
