import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { pointAbove } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { seu } from '../../engine/core/texts';
import { burst } from '../../engine/effects/particles';
import { sfx } from '../../engine/sound/sfx';
import { type Animal, animalName, removeAnimal } from '../animals/animals';
import { animalOf } from '../animals/kinds';
import { playFrom } from '../hearing';
import { reward } from '../money';
import { news, showFarmText } from '../news';
import { addPuff } from '../smoke';
import type { Slime } from './haunt';
import { kindName } from './kinds';

declare module '../animals/animals' {
  interface Animal {
    /** health that is left; full if absent */
    hp?: number;
    /** `game.time` of the last warning */
    scaredT?: number;
  }
}

/** Health of small animals. */
const SMALL_ANIMAL_HEALTH = 55;

/** Seconds between two warnings about the same animal. */
const WARNING_INTERVAL = 8;

/** Returns the animal's name with "your": "sua vaca", "seu porco". */
export function yourAnimal(animal: Animal): string {
  const name = animalName(animal);
  return `${seu(name)} ${name.toLowerCase()}`;
}

/** Warns the player that an animal is under attack. */
export const warnOfAttack = hook((_a: Animal, text: string): void => news(text));

/** Damages an animal. Once it has no health left, the haunt carries it off. */
export function hurtAnimal(animal: Animal, dmg: number, haunt: Slime): void {
  animal.hp = (animal.hp ?? animalOf(animal.type).hp ?? SMALL_ANIMAL_HEALTH) - dmg;
  showFarmText(animal.pos, 1.4, `-${dmg}`, 'hurt');
  burst(pointAbove(animal.pos, 0.8), 0xffffff, 6, 2, 2.5, 0.4);
  playFrom(animal.pos, 30, () => sfx[animalOf(animal.type).sfx]());
  if (animal.hp <= 0) {
    carryOff(animal, haunt);
    return;
  }
  if (game.time - (animal.scaredT ?? -WARNING_INTERVAL) < WARNING_INTERVAL) return;
  animal.scaredT = game.time;
  warnOfAttack(animal, `${kindName(haunt.K)} está atacando ${yourAnimal(animal)}!`);
}

function carryOff(animal: Animal, haunt: Slime) {
  removeAnimal(animal);
  for (let n = 0; n < 6; n++) {
    addPuff(
      animal.pos.x + randomBetween(-0.5, 0.5),
      0.4,
      animal.pos.z + randomBetween(-0.5, 0.5),
      1.2,
    );
  }
  news(`${kindName(haunt.K)} levou ${yourAnimal(animal)}! Proteja os cercados à noite.`);
  reward('levados', 0);
}
