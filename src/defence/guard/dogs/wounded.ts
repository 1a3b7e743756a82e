import { hook } from '../../../engine/core/hook';
import { randomBetween } from '../../../engine/core/random';
import { set } from '../../../engine/core/set';
import { banner } from '../../../engine/effects/banner';
import { reward } from '../../../farm/money';
import { showFarmText } from '../../../farm/news';
import { addPuff } from '../../../farm/smoke';
import { CAO, type Cao, caes, caoArt, caoFase, caoTira, dogPronoun } from './dogs';
import { caoLatido } from './voice';

declare module '../../../farm/money' {
  interface Counters {
    /** dogs that have died */
    caesPerdidos: number;
  }
}

/** Seconds until a wounded dog dies if the player gets no chance to save it. */
const TIME_WITHOUT_HELP = 3;

/** True if the player can save a wounded dog by watching an ad. */
export const caoAnuncioOk = hook((): boolean => false);

/** Offers an ad that saves a wounded dog, and calls `_saveDog` afterwards. False if the offer can't be shown now. */
export const offerToSave = hook((_dog: Cao, _saveDog: () => void): boolean => false);

/** Returns "ferido" or "ferida", according to the dog's gender. */
export const woundedWord = (dog: Cao) => `ferid${caoArt(dog)}`;

/** Lets a dog fall wounded when it has no health left. It dies soon, unless the player saves it. */
export function caoCai(dog: Cao): void {
  const canSave = caoAnuncioOk();
  set(dog, {
    hp: 0,
    isWounded: true,
    rescueTimeLeft: canSave ? CAO.rescueTime : TIME_WITHOUT_HELP,
    target: null,
    nav: null,
  });
  announceFall(dog, canSave);
  if (canSave && !offerToSave(dog, () => reviveDog(dog))) dog.rescueTimeLeft = TIME_WITHOUT_HELP;
}

export const announceFall = (dog: Cao, canSave = false) =>
  banner(
    `${dog.name} caiu ${woundedWord(dog)}!`,
    canSave ? 'Veja o anúncio para salvar' : 'As assombrações foram fortes demais',
  );

function reviveDog(dog: Cao) {
  if (!caes.includes(dog)) return;
  set(dog, { isWounded: false, hp: caoFase(dog).vida });
  showFarmText(dog.pos, 1.3, `${dog.name} levantou!`, 'gold');
  caoLatido(dog);
}

/** Removes a dog that wasn't saved in time. */
export const caoMorre = hook((dog: Cao): void => {
  announceDeath(dog);
  caoTira(dog);
  reward('caesPerdidos', 0);
});

export function announceDeath(dog: Cao): void {
  const randomOffset = () => randomBetween(-0.3, 0.3);
  for (let i = 0; i < 6; i++)
    addPuff(dog.pos.x + randomOffset(), 0.3 + 0.1 * i, dog.pos.z + randomOffset(), 1);
  const pronoun = dogPronoun(dog) === 'ela' ? 'Ela' : 'Ele';
  banner(
    `${dog.name} se foi`,
    `${pronoun} protegeu a fazenda até o fim. Dá para comprar outro filhote no mercado`,
  );
}
