import './voices';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { randomSource } from '../../engine/core/random';
import { buildDryCorpse } from '../../engine/models/haunts/corpse';
import { buildHauntedScarecrow } from '../../engine/models/haunts/scarecrow';
import { buildLostSoul } from '../../engine/models/haunts/soul';
import { buildWerewolf } from '../../engine/models/haunts/werewolf';
import { buildWisp } from '../../engine/models/haunts/wisp';
import type { AnimalRig } from '../../engine/models/rigs';
import type { Voice } from './voices';

/** A kind of haunt (night creature). Read the values of a single haunt from its `def`, which may be a stronger copy. */
export interface SlimeKindDef {
  name: string;
  /** the Portuguese article in front of the name: "Um", "Uma" or "O" */
  um: string;
  /** colour of the body, and of the sparks when the haunt is hit */
  color: number;
  /** colour in which it usually glows */
  glowColor: number;
  /** factor on the size of its model and body, and on its reach */
  scale: number;
  hp: number;
  /** factor on `BEAST_SPEED` */
  speedFactor: number;
  /** damage of its blows to players; animals take 80% of it */
  damage: number;
  /** distance in metres at which the haunt leaves its goal to attack a player */
  aggroDistance: number;
  /** factor on the speed at which a hit throws the haunt back */
  knockbackFactor: number;
  /** coins that the player gets for defeating the haunt */
  coins: number;
  /** amount of straw that the player gets for defeating the haunt */
  strawCount: number;
  /** what it attacks; it prefers those at the beginning of the list */
  prey: readonly ('crop' | 'animal' | 'player')[];
  /** seconds for which the haunt draws back before it strikes */
  windupTime: number;
  /** true if the haunt floats instead of walking */
  isGhost?: boolean;
  /** true if the haunt howls */
  isWolf?: boolean;
  /** the number of ordinary haunts that are as dangerous as this one; 1 if absent */
  threatValue?: number;
  /** sounds that it makes from time to time, chosen at random */
  voices: readonly Voice[];
  /** the sound of its steps; a thud if absent */
  stepSound?: 'straw';
  buildModel(): AnimalRig;
}

/** Speed of a haunt whose `speedFactor` is 1, in metres per second. */
export const BEAST_SPEED = 1.8;

const hauntKinds = {
  comum: {
    name: 'Espantalho assombrado',
    um: 'Um',
    color: 0xb8432f,
    glowColor: 0,
    scale: 1,
    hp: 30,
    speedFactor: 1,
    damage: 10,
    aggroDistance: 4,
    knockbackFactor: 1,
    coins: 4,
    strawCount: 1,
    prey: ['crop', 'animal'],
    windupTime: 0.55,
    voices: ['cackle', 'moan'],
    stepSound: 'straw',
    buildModel: buildHauntedScarecrow,
  },
  rapida: {
    name: 'Alma penada',
    um: 'Uma',
    color: 0xf4f6ff,
    glowColor: 0x3a4a7a,
    scale: 1,
    hp: 22,
    speedFactor: 1.55,
    damage: 8,
    aggroDistance: 9,
    knockbackFactor: 1.2,
    coins: 5,
    strawCount: 0,
    prey: ['player'],
    windupTime: 0.4,
    isGhost: true,
    voices: ['boo'],
    buildModel: buildLostSoul,
  },
  grande: {
    name: 'Corpo-seco',
    um: 'Um',
    color: 0x7a6a55,
    glowColor: 0,
    scale: 1.25,
    hp: 70,
    speedFactor: 0.75,
    damage: 15,
    aggroDistance: 4.5,
    knockbackFactor: 0.45,
    coins: 9,
    strawCount: 2,
    prey: ['animal', 'crop'],
    windupTime: 0.75,
    voices: ['creak', 'moan'],
    buildModel: buildDryCorpse,
  },
  mini: {
    name: 'Fogo-fátuo',
    um: 'Um',
    color: 0x7affd6,
    glowColor: 0x1aa888,
    scale: 0.8,
    hp: 12,
    speedFactor: 1.5,
    damage: 5,
    aggroDistance: 8,
    knockbackFactor: 1.4,
    coins: 2,
    strawCount: 0,
    prey: ['player'],
    windupTime: 0.35,
    isGhost: true,
    voices: ['crackle'],
    buildModel: buildWisp,
  },
  rainha: {
    name: 'Lobisomem',
    um: 'O',
    color: 0x4a3e36,
    glowColor: 0,
    scale: 1.6,
    hp: 320,
    speedFactor: 1.05,
    damage: 20,
    aggroDistance: 12,
    knockbackFactor: 0.15,
    coins: 120,
    strawCount: 0,
    prey: ['player'],
    windupTime: 0.65,
    isWolf: true,
    threatValue: 3,
    voices: ['growl', 'growl', 'howl'],
    buildModel: buildWerewolf,
  },
} satisfies Record<string, SlimeKindDef>;

/** All kinds of haunts, by the key that stands for them in messages between devices. Other modules add more. */
export const SLIME_KINDS: Record<string, SlimeKindDef> &
  Record<keyof typeof hauntKinds, SlimeKindDef> = hauntKinds;

/** Returns the definition of a kind of haunt. If the kind is unknown, returns that of the haunted scarecrow. */
export const hauntDef = (kind: string): SlimeKindDef =>
  (Object.hasOwn(SLIME_KINDS, kind) && SLIME_KINDS[kind]) || SLIME_KINDS.comum;

/** Returns the name of a kind of haunt with its article: "Um espantalho assombrado". */
export const kindName = ({ um, name }: Pick<SlimeKindDef, 'um' | 'name'>) =>
  `${um} ${name.toLowerCase()}`;

/** Returns a random kind for the next haunt. Stronger kinds come only on later days. */
export const slimeKind = hook((): string => {
  const roll = randomSource.next();
  if (game.day >= 6 && roll < 0.18) return 'grande';
  return game.day >= 4 && roll < 0.45 ? 'rapida' : 'comum';
});

/** Builds the model of a haunt, scaled to the size of its kind. */
export function buildBeast(kind: string): AnimalRig {
  const { buildModel, scale } = hauntDef(kind);
  const rig = buildModel();
  rig.root.scale.setScalar(scale);
  return rig;
}
