import { game } from '../../engine/core/game';
import { pointAbove } from '../../engine/core/points';
import { floatText } from '../../engine/effects/floaters';
import { type AnimalRig, turnPart } from '../../engine/models/rigs';
import { type Animal, animals } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { hourNow, isNight } from '../../farm/clock';
import { distanceToPlayer, inside } from '../../farm/player';
import '../../farm/haunts/bites';

declare module '../../farm/animals/animals' {
  interface Animal {
    /** `game.time` of the last "z" above the animal */
    zAt?: number;
  }
}

/** Hour at which animals fall asleep. */
const SLEEP_HOUR = 21.5;
/** Seconds for which a haunt's bite keeps an animal awake. */
const SCARED_TIME = 12;

/** Updates and returns whether an animal sleeps. Its `wait` keeps a sleeping animal from walking. */
export function vidaAnimalSleep(a: Animal): boolean {
  if (game.state === 'menu') return false;
  const scared = a.scaredT !== undefined && game.time - a.scaredT < SCARED_TIME;
  a.asleep = isNight() && hourNow() >= SLEEP_HOUR && !scared;
  if (a.asleep) a.wait = Math.max(1, a.wait);
  return a.asleep;
}

/** Lets animals fall asleep. Runs before the farm moves its animals. */
export function lullAnimals(): void {
  for (const a of animals) vidaAnimalSleep(a);
}

/** Lowers the heads of sleeping animals and shows a "z". Runs after the farm has posed its animals. */
export function poseSleepers(): void {
  for (const a of animals) if (a.asleep) vidaSleepPose(a, !!animalOf(a.type).four);
}

function lieDown({ head, body }: AnimalRig, four: boolean) {
  turnPart(head, 'x', four ? 0.9 : 0.55);
  if (!four) {
    head.position.z = Math.min(0.14, head.position.z);
    body.position.y = -0.04;
  }
}

function vidaSleepPose(a: Animal, four: boolean) {
  if (a.seen) lieDown(a.rig, four);
  if (inside.indoors || distanceToPlayer(a.pos) > 12) return;
  if (game.time - (a.zAt ?? 0) < 3 + (a.walk % 1.7)) return;
  a.zAt = game.time;
  floatText(pointAbove(a.pos, four ? 1.5 : 0.9), 'z', 'info', 1.6);
}
