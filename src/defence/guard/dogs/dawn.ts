import { bannerWhenFree } from '../../../engine/effects/banner';
import { dawn } from '../../../farm/dawn';
import { multiplayerRole } from '../../../farm/deed';
import { type Cao, caes, caoFase, phaseIndex, phaseName } from './dogs';

/** Tells the player that a dog has grown, and what it can do now. */
export function announceDogGrowth(dog: Cao): void {
  const { vida: maxHealth, biteDamage } = caoFase(dog);
  bannerWhenFree(
    `${dog.name} cresceu!`,
    `Agora é ${phaseName(dog)}: vida ${maxHealth}, mordida ${biteDamage}`,
  );
}

// Every morning, all dogs that aren't wounded get their full health back and are hungry again. Days on which a dog ate
// meat (`mealKind` 2) are counted, because they make it grow.
dawn.after(() => {
  if (multiplayerRole() === 'guest') return;
  for (const dog of caes) {
    if (dog.isWounded) continue;
    const previousPhase = phaseIndex(dog);
    if (dog.mealKind === 2) dog.meatDays++;
    dog.mealKind = 0;
    dog.hp = caoFase(dog).vida;
    if (phaseIndex(dog) > previousPhase) announceDogGrowth(dog);
  }
});
