import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { over } from '../../engine/core/points';
import { between } from '../../engine/core/random';
import { seu } from '../../engine/core/texts';
import { burst } from '../../engine/effects/particles';
import { sfx } from '../../engine/sound/sfx';
import { type Animal, animalName, removeAnimal } from '../animals/animals';
import { animalOf } from '../animals/kinds';
import { soundsFrom } from '../hearing';
import { reward } from '../money';
import { farmText, news } from '../news';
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
const SMALL = 55;

/** Seconds between two warnings about the same animal. */
const WARN = 8;

/** Returns the animal's name with "your": "sua vaca", "seu porco". */
export function yours(a: Animal): string {
  const name = animalName(a);
  return `${seu(name)} ${name.toLowerCase()}`;
}

/** Warns the player that an animal is under attack. */
export const animalCries = hook((_a: Animal, text: string): void => news(text));

/** Damages an animal. Once it has no health left, the haunt carries it off. */
export function hurtAnimal(a: Animal, dmg: number, s: Slime): void {
  a.hp = (a.hp ?? animalOf(a.type).hp ?? SMALL) - dmg;
  farmText(a.pos, 1.4, `-${dmg}`, 'hurt');
  burst(over(a.pos, 0.8), 0xffffff, 6, 2, 2.5, 0.4);
  soundsFrom(a.pos, 30, () => sfx[animalOf(a.type).sfx]());
  if (a.hp <= 0) {
    carryOff(a, s);
    return;
  }
  if (game.time - (a.scaredT ?? -WARN) < WARN) return;
  a.scaredT = game.time;
  animalCries(a, `${kindName(s.K)} está atacando ${yours(a)}!`);
}

function carryOff(a: Animal, s: Slime) {
  removeAnimal(a);
  for (let n = 0; n < 6; n++) {
    addPuff(a.pos.x + between(-0.5, 0.5), 0.4, a.pos.z + between(-0.5, 0.5), 1.2);
  }
  news(`${kindName(s.K)} levou ${yours(a)}! Proteja os cercados à noite.`);
  reward('levados', 0);
}
