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

export const CAO = {
  /** of a puppy at the market, and the player's level from which it is sold */
  preco: 400,
  lvl: 8,
  /** metres around his place that he guards */
  raio: 15,
  /** m/s after a haunt */
  vel: 4.2,
  /** seconds between two bites, and between two blows that he gets */
  mordida: 1,
  revide: 1.6,
  /** seconds for which a fallen one waits for help */
  caido: 12,
};

export interface Fase {
  nome: string;
  /** health when whole, and what a bite takes */
  vida: number;
  dano: number;
  /** of his figure, and of the head on it: puppies are mostly head */
  esc: number;
  cabeca: number;
  /** days with meat that it takes to get there */
  dias: number;
}

/** How dogs grow. Friends know a phase by its place. */
export const CAO_FASES: readonly [Fase, ...Fase[]] = [
  { nome: 'Filhote', vida: 60, dano: 0, esc: 0.62, cabeca: 1.42, dias: 0 },
  { nome: 'Jovem', vida: 100, dano: 6, esc: 0.82, cabeca: 1.22, dias: 3 },
  { nome: 'Adulto', vida: 160, dano: 12, esc: 1, cabeca: 1.1, dias: 7 },
];

/** A guard dog. */
export interface Cao extends Walker {
  /** number of his house */
  home: number;
  nome: string;
  cor: number;
  /** days on which he ate meat */
  dias: number;
  /** today's meal: 0 none, 1 feed, 2 meat */
  comeu: number;
  hp: number;
  /** phase of his gait */
  walk: number;
  /** the haunt that he is after */
  alvo: Slime | null;
  /** what he gives up on, until `game.time` has passed the value */
  skip: WeakMap<object, number>;
  /** seconds until he bites, is struck and barks again */
  mordT: number;
  revT: number;
  latT: number;
  /** where he strolls, and the seconds until he goes elsewhere */
  passeio: Pos | null;
  passeioT: number;
  /** lies wounded, and the seconds that he still has */
  down: boolean;
  downT: number;
  /** seconds for which he has stood still */
  still: number;
  /** how far he has thrown his head into a bite or a bark, 0 to 1 */
  lunge: number;
  rig: DogRig;
}

/** Every dog of the farm, in the order in which they came. */
export const caes: Cao[] = [];

export const KENNEL = 'casinha_cao';

/** Which phase so many days with meat make. */
export const faseN = ({ dias }: Pick<Cao, 'dias'>) =>
  Math.max(
    0,
    CAO_FASES.findLastIndex((fase) => dias >= fase.dias),
  );
export const caoFase = (c: Pick<Cao, 'dias'>): Fase => CAO_FASES[faseN(c)] ?? CAO_FASES[0];

export function casinhaDe({ home }: Cao): Building | undefined {
  for (const b of buildings) if (b.id === home && b.type === KENNEL) return b;
  return undefined;
}
export const caoDa = ({ id }: Pick<Building, 'id'>) => caes.find((c) => c.home === id);

/** The first house without a dog. */
export const casinhaLivre = () => buildings.find((b) => b.type === KENNEL && !caoDa(b));

/** Before his house; while that is being carried about, near the farm's. */
export function placeOf(c: Cao): Pos {
  const b = casinhaDe(c);
  return b ? l2w(b, 0, 1.4) : { x: HOUSE.x + 2, z: HOUSE.z + 3 };
}

/** "o" or "a", as his name has it. */
export const caoArt = ({ nome }: Pick<Cao, 'nome'>) =>
  nome.endsWith('a') && nome !== 'Paçoca' ? 'a' : 'o';
/** His phase, or another, inside a sentence: "filhote", "adulta" */
export const faseNome = (c: Cao, { nome } = caoFase(c)) =>
  nome.toLowerCase().replace(/o$/, caoArt(c));
export const caoEle = (c: Pick<Cao, 'nome'>) => (caoArt(c) === 'a' ? 'ela' : 'ele');

declare module '../../../farm/buildings' {
  interface Building {
    /** the food in a dog's bowl */
    tigela?: { visible: boolean };
  }
}

/** What is known of a dog who comes, or comes back. */
type Born = Pick<Cao, 'home' | 'nome' | 'cor'> & Partial<Pick<Cao, 'dias' | 'comeu' | 'hp'>>;

/** Brings a dog into the world, before his house if no place is given. */
export function caoCria(born: Born, at?: Pos): Cao {
  const c: Cao = {
    dias: 0,
    comeu: 0,
    hp: 0,
    ...born,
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
    rig: caoModelo(born.cor),
  };
  c.hp = born.hp ?? caoFase(c).vida;
  const b = casinhaDe(c);
  set(c.pos, at ?? (b ? l2w(b, 0.2, 1.4) : placeOf(c)));
  c.rig.root.position.set(c.pos.x, 0, c.pos.z);
  scene.add(c.rig.root);
  caes.push(c);
  return c;
}

export function caoTira(c: Cao): void {
  c.rig.root.removeFromParent();
  const at = caes.indexOf(c);
  if (at >= 0) caes.splice(at, 1);
}

/** He leaves a haunt alone for so many seconds. */
export function giveUp(c: Cao, seconds: number): void {
  if (c.alvo) c.skip.set(c.alvo, game.time + seconds);
  c.alvo = c.nav = null;
}
