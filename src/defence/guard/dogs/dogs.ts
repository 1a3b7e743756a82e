import { game } from '../../../engine/core/game';
import type { Pos } from '../../../engine/core/points';
import { set } from '../../../engine/core/set';
import { scene } from '../../../engine/core/stage';
import { HOUSE } from '../../../engine/world/landmarks';
import { l2w } from '../../../farm/building/space';
import { type Building, buildings } from '../../../farm/buildings';
import type { Slime } from '../../../farm/haunts/haunt';
import type { Walker } from '../../../farm/nav/walk';
import { caoModelo, type DogRig } from './model';

/** Values of guard dogs. */
export const CAO = {
  /** price of a puppy in coins, and the player level required */
  preco: 400,
  lvl: 8,
  /** radius in metres around its kennel that a dog guards */
  raio: 15,
  /** speed in m/s when chasing a haunt */
  vel: 4.2,
  /** seconds between two bites, and between two hits that the dog takes */
  mordida: 1,
  revide: 1.6,
  /** seconds for which a wounded dog can be saved */
  caido: 12,
};

export interface DogPhase {
  nome: string;
  /** maximum health, and damage of a bite */
  vida: number;
  dano: number;
  /** scale of the model, and of the head on it: puppies have large heads */
  esc: number;
  cabeca: number;
  /** number of days with meat needed to reach this phase */
  dias: number;
}

/** Phases of a dog's growth. Messages to guests contain their index. */
export const CAO_FASES: readonly [DogPhase, ...DogPhase[]] = [
  { nome: 'Filhote', vida: 60, dano: 0, esc: 0.62, cabeca: 1.42, dias: 0 },
  { nome: 'Jovem', vida: 100, dano: 6, esc: 0.82, cabeca: 1.22, dias: 3 },
  { nome: 'Adulto', vida: 160, dano: 12, esc: 1, cabeca: 1.1, dias: 7 },
];

/** A guard dog. */
export interface Cao extends Walker {
  /** id of its kennel */
  home: number;
  nome: string;
  cor: number;
  /** number of days on which it ate meat */
  dias: number;
  /** today's meal: 0 none, 1 feed, 2 meat */
  comeu: number;
  hp: number;
  /** phase of its steps */
  walk: number;
  /** the haunt that the dog is chasing */
  alvo: Slime | null;
  /** haunts that the dog ignores, with the `game.time` until which it does */
  skip: WeakMap<object, number>;
  /** seconds until it can bite, be hit and bark again */
  mordT: number;
  revT: number;
  latT: number;
  /** point to which it strolls, and seconds until it chooses another */
  passeio: Pos | null;
  passeioT: number;
  /** true if it lies wounded, and the seconds left to save it */
  down: boolean;
  downT: number;
  /** seconds for which it has been standing still */
  still: number;
  /** how far its head is thrust forward for a bite or bark, from 0 to 1 */
  lunge: number;
  rig: DogRig;
}

/** All dogs of the farm, in the order of their arrival. */
export const caes: Cao[] = [];

export const KENNEL_TYPE = 'casinha_cao';

/** Returns the index of the dog's phase. */
export const phaseIndex = ({ dias }: Pick<Cao, 'dias'>) =>
  Math.max(
    0,
    CAO_FASES.findLastIndex((fase) => dias >= fase.dias),
  );
/** Returns the values of the dog's phase. */
export const caoFase = (dog: Pick<Cao, 'dias'>): DogPhase =>
  CAO_FASES[phaseIndex(dog)] ?? CAO_FASES[0];

/** Returns a dog's kennel, or undefined while it is being moved. */
export function casinhaDe({ home }: Cao): Building | undefined {
  for (const building of buildings)
    if (building.id === home && building.type === KENNEL_TYPE) return building;
  return undefined;
}
/** Returns the dog of a kennel. */
export const caoDa = ({ id }: Pick<Building, 'id'>) => caes.find((dog) => dog.home === id);

/** Returns the first kennel without a dog. */
export const casinhaLivre = () =>
  buildings.find((building) => building.type === KENNEL_TYPE && !caoDa(building));

/** Returns the dog's place in front of its kennel, or near the farmhouse while the kennel is being moved. */
export function dogPlace(dog: Cao): Pos {
  const building = casinhaDe(dog);
  return building ? l2w(building, 0, 1.4) : { x: HOUSE.x + 2, z: HOUSE.z + 3 };
}

/** Returns "o" or "a", the gender according to the dog's name. */
export const caoArt = ({ nome }: Pick<Cao, 'nome'>) =>
  nome.endsWith('a') && nome !== 'Paçoca' ? 'a' : 'o';
/** Returns the name of the dog's phase, or of another, to be used within a sentence: "filhote", "adulta". */
export const phaseName = (dog: Cao, { nome } = caoFase(dog)) =>
  nome.toLowerCase().replace(/o$/, caoArt(dog));
/** Returns "ele" or "ela", according to the dog's gender. */
export const dogPronoun = (dog: Pick<Cao, 'nome'>) => (caoArt(dog) === 'a' ? 'ela' : 'ele');

declare module '../../../farm/buildings' {
  interface Building {
    /** the food in a dog's bowl */
    tigela?: { visible: boolean };
  }
}

/** Data of a new or loaded dog. */
type NewDog = Pick<Cao, 'home' | 'nome' | 'cor'> & Partial<Pick<Cao, 'dias' | 'comeu' | 'hp'>>;

/** Adds a dog to the farm, in front of its kennel unless a position is given. */
export function caoCria(newDog: NewDog, at?: Pos): Cao {
  const dog: Cao = {
    dias: 0,
    comeu: 0,
    hp: 0,
    ...newDog,
    pos: { x: 0, z: 0 },
    yaw: 0,
    moving: 0,
    nav: null,
    walk: 0,
    alvo: null,
    skip: new WeakMap(),
    mordT: 0,
    revT: 0,
    latT: 0,
    passeio: null,
    passeioT: 0,
    down: false,
    downT: 0,
    still: 0,
    lunge: 0,
    rig: caoModelo(newDog.cor),
  };
  dog.hp = newDog.hp ?? caoFase(dog).vida;
  const building = casinhaDe(dog);
  set(dog.pos, at ?? (building ? l2w(building, 0.2, 1.4) : dogPlace(dog)));
  dog.rig.root.position.set(dog.pos.x, 0, dog.pos.z);
  scene.add(dog.rig.root);
  caes.push(dog);
  return dog;
}

/** Removes a dog from the farm. */
export function caoTira(dog: Cao): void {
  dog.rig.root.removeFromParent();
  const at = caes.indexOf(dog);
  if (at >= 0) caes.splice(at, 1);
}

/** Lets the dog ignore its current target for some seconds. */
export function ignoreTarget(dog: Cao, seconds: number): void {
  if (dog.alvo) dog.skip.set(dog.alvo, game.time + seconds);
  dog.alvo = dog.nav = null;
}
