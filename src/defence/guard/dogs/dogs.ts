import { game } from '../../../engine/core/game';
import type { Pos } from '../../../engine/core/points';
import { setFields } from '../../../engine/core/set';
import { scene } from '../../../engine/core/stage';
import { HOUSE } from '../../../engine/world/landmarks';
import { l2w } from '../../../farm/building/geometry';
import { beingMoved } from '../../../farm/building/placement-rules';
import { type Building, buildings } from '../../../farm/buildings';
import type { Slime } from '../../../farm/haunts/haunt';
import type { Walker } from '../../../farm/nav/walk';
import { caoModelo, type DogRig } from './model';

/** Price, speed and other values that are the same for all guard dogs. */
export const CAO = {
  /** price of a puppy, in coins */
  price: 400,
  /** player level from which dogs and kennels can be bought */
  requiredLevel: 8,
  /** radius in metres around its kennel that a dog guards */
  guardRadius: 15,
  /** speed in m/s when chasing a haunt, a creature that attacks at night */
  chaseSpeed: 4.2,
  /** seconds between two bites */
  biteInterval: 1,
  /** seconds after a hit during which the dog can't be hit again */
  invulnerableTime: 1.6,
  /** seconds for which a wounded dog can be rescued */
  rescueTime: 12,
};

/** Values of a phase of a dog's growth. */
export interface DogPhase {
  name: string;
  /** maximum health */
  vida: number;
  /** damage of a bite */
  biteDamage: number;
  /** scale of the model */
  scale: number;
  /** additional scale of the head: puppies have large heads */
  headScale: number;
  /** number of days with meat needed to reach this phase */
  meatDays: number;
}

/** The phases of a dog's growth. Keep their order: messages to guests contain the index of a phase. */
export const CAO_FASES: readonly [DogPhase, ...DogPhase[]] = [
  { name: 'Filhote', vida: 60, biteDamage: 0, scale: 0.62, headScale: 1.42, meatDays: 0 },
  { name: 'Jovem', vida: 100, biteDamage: 6, scale: 0.82, headScale: 1.22, meatDays: 3 },
  { name: 'Adulto', vida: 160, biteDamage: 12, scale: 1, headScale: 1.1, meatDays: 7 },
];

/** A guard dog. */
export interface Cao extends Walker {
  /** id of its kennel */
  home: number;
  name: string;
  /** index in `CAO_CORES` */
  coat: number;
  /** number of days on which the dog ate meat */
  meatDays: number;
  /** today's meal: 0 none, 1 feed, 2 meat */
  mealKind: number;
  hp: number;
  /** phase of the walking animation, in radians */
  walk: number;
  /** the haunt (night creature) that the dog is chasing */
  target: Slime | null;
  /** haunts that the dog ignores, with the `game.time` until which it does */
  ignoredTargets: WeakMap<object, number>;
  /** seconds until the dog can bite again */
  biteDelay: number;
  /** seconds until the dog can be hit again */
  invulnerableTime: number;
  /** seconds until the dog can bark again */
  barkDelay: number;
  /** point to which the dog strolls */
  strollPoint: Pos | null;
  /** seconds until the dog chooses another point for its stroll */
  strollDelay: number;
  /** true while the dog lies wounded */
  isWounded: boolean;
  /** seconds until a wounded dog dies if nobody rescues it */
  rescueTimeLeft: number;
  /** seconds for which the dog has been standing still */
  stillTime: number;
  /** how far the dog's head is thrust forward for a bite or bark, from 0 to 1 */
  headThrust: number;
  rig: DogRig;
}

/** All dogs of the farm, in the order of their arrival. */
export const caes: Cao[] = [];

/** Names of the dogs. */
export const CAO_NOMES = [
  'Rex',
  'Totó',
  'Pipoca',
  'Bidu',
  'Pretinha',
  'Caramelo',
  'Thor',
  'Mel',
  'Paçoca',
  'Zeus',
  'Luna',
  'Farofa',
];

/** Key of the kennel in `BUILDS`. */
export const KENNEL_BUILDING_TYPE = 'casinha_cao';

/** Returns the index of the dog's phase. */
export const phaseIndex = ({ meatDays }: Pick<Cao, 'meatDays'>) =>
  Math.max(
    0,
    CAO_FASES.findLastIndex((phase) => meatDays >= phase.meatDays),
  );
/** Returns the values of the dog's phase. */
export const caoFase = (dog: Pick<Cao, 'meatDays'>): DogPhase =>
  CAO_FASES[phaseIndex(dog)] ?? CAO_FASES[0];

/** Returns a dog's kennel, or undefined while it is being moved. */
export function casinhaDe({ home: kennelId }: Cao): Building | undefined {
  for (const building of buildings)
    if (
      building.id === kennelId &&
      building.type === KENNEL_BUILDING_TYPE &&
      building !== beingMoved.building
    )
      return building;
  return undefined;
}
/** Returns the dog of a kennel. */
export const caoDa = ({ id }: Pick<Building, 'id'>) => caes.find((dog) => dog.home === id);

/** Returns the first kennel without a dog. */
export const casinhaLivre = () =>
  buildings.find((building) => building.type === KENNEL_BUILDING_TYPE && !caoDa(building));

/** Returns the dog's place in front of its kennel, or near the farmhouse while the kennel is being moved. */
export function dogHomePlace(dog: Cao): Pos {
  const kennel = casinhaDe(dog);
  return kennel ? l2w(kennel, 0, 1.4) : { x: HOUSE.x + 2, z: HOUSE.z + 3 };
}

/** Returns the Portuguese article for the dog's name, "o" or "a". It is also the ending of adjectives. */
export const caoArt = ({ name }: Pick<Cao, 'name'>) =>
  name.endsWith('a') && name !== 'Paçoca' ? 'a' : 'o';
/**
 * Returns the name of a phase for use within a sentence, in the dog's gender: "filhote", "adulta". By default it is the
 * dog's current phase.
 */
export const phaseName = (dog: Cao, { name } = caoFase(dog)) =>
  name.toLowerCase().replace(/o$/, caoArt(dog));
/** Returns "ele" or "ela", according to the dog's gender. */
export const dogPronoun = (dog: Pick<Cao, 'name'>) => (caoArt(dog) === 'a' ? 'ela' : 'ele');

declare module '../../../farm/buildings' {
  interface Building {
    /** for a kennel: the food in the dog's bowl, a part of the model */
    bowlFood?: { visible: boolean };
  }
}

/** Data of a new or loaded dog. */
type DogData = Pick<Cao, 'home' | 'name' | 'coat'> &
  Partial<Pick<Cao, 'meatDays' | 'mealKind' | 'hp'>>;

/** Adds a dog to the farm, in front of its kennel unless a position is given. */
export function caoCria(dogData: DogData, position?: Pos): Cao {
  const dog: Cao = {
    meatDays: 0,
    mealKind: 0,
    hp: 0,
    ...dogData,
    pos: { x: 0, z: 0 },
    yaw: 0,
    walkAnimationStrength: 0,
    plannedPath: null,
    walk: 0,
    target: null,
    ignoredTargets: new WeakMap(),
    biteDelay: 0,
    invulnerableTime: 0,
    barkDelay: 0,
    strollPoint: null,
    strollDelay: 0,
    isWounded: false,
    rescueTimeLeft: 0,
    stillTime: 0,
    headThrust: 0,
    rig: caoModelo(dogData.coat),
  };
  dog.hp = dogData.hp ?? caoFase(dog).vida;
  const kennel = casinhaDe(dog);
  setFields(dog.pos, position ?? (kennel ? l2w(kennel, 0.2, 1.4) : dogHomePlace(dog)));
  dog.rig.root.position.set(dog.pos.x, 0, dog.pos.z);
  scene.add(dog.rig.root);
  caes.push(dog);
  return dog;
}

/** Removes a dog from the farm. */
export function caoTira(dog: Cao): void {
  dog.rig.root.removeFromParent();
  const index = caes.indexOf(dog);
  if (index >= 0) caes.splice(index, 1);
}

/** Makes the dog ignore its current target for some seconds. */
export function ignoreTarget(dog: Cao, seconds: number): void {
  if (dog.target) dog.ignoredTargets.set(dog.target, game.time + seconds);
  dog.target = dog.plannedPath = null;
}
