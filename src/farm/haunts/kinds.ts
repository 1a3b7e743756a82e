import './voices';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { randomSource } from '../../engine/core/random';
import { buildDryCorpse } from '../../engine/models/haunts/corpse';
import { buildHauntedScarecrow } from '../../engine/models/haunts/scarecrow';
import { buildSoul } from '../../engine/models/haunts/soul';
import { buildWerewolf } from '../../engine/models/haunts/werewolf';
import { buildWisp } from '../../engine/models/haunts/wisp';
import type { AnimalRig } from '../../engine/models/rigs';
import type { Voice } from './voices';

/** A kind of haunt. Read a haunt's values from its `K`, which may be a stronger copy of these. */
export interface SlimeKindDef {
  name: string;
  /** the article in front of the name: "Um", "Uma" or "O" */
  um: string;
  /** colour of its body, and of the sparks when it is hit */
  color: number;
  /** colour of its usual glow */
  emissive: number;
  /** scale of its model, its reach and its body */
  scale: number;
  hp: number;
  /** its speed, as a multiple of `BEAST_SPEED` */
  speed: number;
  /** damage of its blows to players; animals take 80% of it */
  dmg: number;
  /** distance in metres at which it leaves its goal and attacks a player */
  aggro: number;
  /** factor on the distance that a hit pushes it */
  knock: number;
  /** coins that the player gets for its defeat */
  coins: number;
  /** amount of straw that it leaves behind */
  goo: number;
  /** what it attacks, the most wanted first */
  prey: readonly ('crop' | 'animal' | 'player')[];
  /** seconds for which it draws back before a blow */
  wind: number;
  /** floats instead of walking */
  ghost?: boolean;
  wolf?: boolean;
  /** how many ordinary haunts it counts as; 1 if absent */
  worth?: number;
  /** its sounds, played one at a time at random */
  voices: readonly Voice[];
  /** the sound of its steps; a thud if absent */
  step?: 'straw';
  build(): AnimalRig;
}

/** Speed of a haunt whose `speed` is 1, in metres per second. */
export const BEAST_SPEED = 1.8;

const rows = {
  comum: {
    name: 'Espantalho assombrado',
    um: 'Um',
    color: 0xb8432f,
    emissive: 0,
    scale: 1,
    hp: 30,
    speed: 1,
    dmg: 10,
    aggro: 4,
    knock: 1,
    coins: 4,
    goo: 1,
    prey: ['crop', 'animal'],
    wind: 0.55,
    voices: ['cackle', 'moan'],
    step: 'straw',
    build: buildHauntedScarecrow,
  },
  rapida: {
    name: 'Alma penada',
    um: 'Uma',
    color: 0xf4f6ff,
    emissive: 0x3a4a7a,
    scale: 1,
    hp: 22,
    speed: 1.55,
    dmg: 8,
    aggro: 9,
    knock: 1.2,
    coins: 5,
    goo: 0,
    prey: ['player'],
    wind: 0.4,
    ghost: true,
    voices: ['boo'],
    build: buildSoul,
  },
  grande: {
    name: 'Corpo-seco',
    um: 'Um',
    color: 0x7a6a55,
    emissive: 0,
    scale: 1.25,
    hp: 70,
    speed: 0.75,
    dmg: 15,
    aggro: 4.5,
    knock: 0.45,
    coins: 9,
    goo: 2,
    prey: ['animal', 'crop'],
    wind: 0.75,
    voices: ['creak', 'moan'],
    build: buildDryCorpse,
  },
  mini: {
    name: 'Fogo-fátuo',
    um: 'Um',
    color: 0x7affd6,
    emissive: 0x1aa888,
    scale: 0.8,
    hp: 12,
    speed: 1.5,
    dmg: 5,
    aggro: 8,
    knock: 1.4,
    coins: 2,
    goo: 0,
    prey: ['player'],
    wind: 0.35,
    ghost: true,
    voices: ['crackle'],
    build: buildWisp,
  },
  rainha: {
    name: 'Lobisomem',
    um: 'O',
    color: 0x4a3e36,
    emissive: 0,
    scale: 1.6,
    hp: 320,
    speed: 1.05,
    dmg: 20,
    aggro: 12,
    knock: 0.15,
    coins: 120,
    goo: 0,
    prey: ['player'],
    wind: 0.65,
    wolf: true,
    worth: 3,
    voices: ['growl', 'growl', 'howl'],
    build: buildWerewolf,
  },
} satisfies Record<string, SlimeKindDef>;

/** All kinds of haunts, by the key that messages use. Other modules add more. */
export const SLIME_KINDS: Record<string, SlimeKindDef> & Record<keyof typeof rows, SlimeKindDef> =
  rows;

/** Returns the definition of a kind; that of the scarecrow if the kind is unknown. */
export const hauntDef = (kind: string): SlimeKindDef =>
  (Object.hasOwn(SLIME_KINDS, kind) && SLIME_KINDS[kind]) || SLIME_KINDS.comum;

/** Returns the name of a kind with its article: "Um espantalho assombrado". */
export const kindName = ({ um, name }: Pick<SlimeKindDef, 'um' | 'name'>) =>
  `${um} ${name.toLowerCase()}`;

/** Returns a random kind for the next haunt. Stronger kinds come only on later days. */
export const slimeKind = hook((): string => {
  const roll = randomSource.next();
  if (game.day >= 6 && roll < 0.18) return 'grande';
  return game.day >= 4 && roll < 0.45 ? 'rapida' : 'comum';
});

/** Builds the model of a kind, in the right size. */
export function buildBeast(kind: string): AnimalRig {
  const { build, scale } = hauntDef(kind);
  const rig = build();
  rig.root.scale.setScalar(scale);
  return rig;
}
