import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { pointAbove } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { possessiveOf } from '../../engine/core/texts';
import { burst } from '../../engine/effects/particles';
import { sfx } from '../../engine/sound/sfx';
import { type Animal, animalName, removeAnimal } from '../animals/animals';
import { animalOf } from '../animals/kinds';
import { reward } from '../money';
import { floatTextOnFarm, showNews } from '../news';
import { addPuff } from '../smoke';
import { playSoundsAt } from '../spatial-sound';
import type { Slime } from './haunt';
import { kindName } from './kinds';

declare module '../animals/animals' {
  interface Animal {
    /** health that the animal has left; full if absent */
    hp?: number;
    /** `game.time` when the player was last warned that haunts (night creatures) attack the animal */
    lastAttackWarningTime?: number;
  }
}

/** Full health of animals whose kind defines none. */
const DEFAULT_ANIMAL_HEALTH = 55;

/** Seconds between two warnings about the same animal. */
const WARNING_INTERVAL = 8;

/** Returns the animal's name with the word for "your": "sua vaca", "seu porco". */
export function yourAnimalText(animal: Animal): string {
  const name = animalName(animal);
  return `${possessiveOf(name)} ${name.toLowerCase()}`;
}

/** Warns the player that an animal is under attack. */
export const warnOfAttack = hook((_animal: Animal, text: string): void => showNews(text));

/** Damages an animal. If it has no health left, the haunt carries it away, and the player loses it. */
export function hurtAnimal(animal: Animal, damage: number, haunt: Slime): void {
  animal.hp = (animal.hp ?? animalOf(animal.type).hp ?? DEFAULT_ANIMAL_HEALTH) - damage;
  floatTextOnFarm(animal.pos, 1.4, `-${damage}`, 'hurt');
  burst(pointAbove(animal.pos, 0.8), 0xffffff, 6, 2, 2.5, 0.4);
  playSoundsAt(animal.pos, 30, () => sfx[animalOf(animal.type).sfx]());
  if (animal.hp <= 0) {
    carryOffAnimal(animal, haunt);
    return;
  }
  if (game.time - (animal.lastAttackWarningTime ?? -WARNING_INTERVAL) < WARNING_INTERVAL) return;
  animal.lastAttackWarningTime = game.time;
  warnOfAttack(animal, `${kindName(haunt.def)} está atacando ${yourAnimalText(animal)}!`);
}

function carryOffAnimal(animal: Animal, haunt: Slime) {
  removeAnimal(animal);
  for (let i = 0; i < 6; i++) {
    addPuff(
      animal.pos.x + randomBetween(-0.5, 0.5),
      0.4,
      animal.pos.z + randomBetween(-0.5, 0.5),
      1.2,
    );
  }
  showNews(`${kindName(haunt.def)} levou ${yourAnimalText(animal)}! Proteja os cercados à noite.`);
  reward('levados', 0);
}
