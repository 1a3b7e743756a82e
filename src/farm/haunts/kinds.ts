import './voices';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { chance } from '../../engine/core/random';
import { buildDryCorpse } from '../../engine/models/haunts/corpse';
import { buildHauntedScarecrow } from '../../engine/models/haunts/scarecrow';
import { buildSoul } from '../../engine/models/haunts/soul';
import { buildWerewolf } from '../../engine/models/haunts/werewolf';
import { buildWisp } from '../../engine/models/haunts/wisp';
import type { AnimalRig } from '../../engine/models/rigs';
import type { Voice } from './voices';

/** One kind of haunt. Its numbers are read from the creature, which may have stronger ones of its own. */
export interface SlimeKindDef {
  name: string;
  /** the article before it: "Um", "Uma", "O" */
  um: string;
  /** of its body and of the sparks that fly from it, and of its glow at rest */
  color: number;
  emissive: number;
  /** of its model, its reach and its body */
  scale: number;
  hp: number;
  /** times `BEAST_SPEED` */
  speed: number;
  /** health that a blow takes from a person; an animal loses four fifths of it */
  dmg: number;
  /** metres within which it leaves all else for a person */
  aggro: number;
  /** how far a blow pushes it, times the usual */
  knock: number;
  /** what it leaves behind */
  coins: number;
  goo: number;
  /** what it is after, the dearest first */
  prey: readonly ('crop' | 'animal' | 'player')[];
  /** seconds for which it draws back before a blow */
  wind: number;
  /** floats */
  ghost?: boolean;
  wolf?: boolean;
  /** how many of a night's haunts it is worth; 1 if absent */
  worth?: number;
  /** what it says, one of them at a time */
  voices: readonly Voice[];
  /** the sound of a step; a thud if absent */
  step?: 'straw';
  build(): AnimalRig;
}

/** Metres per second of a haunt with speed 1. */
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

/** Every kind by the key under which other players know it. Later rooms add theirs. */
export const SLIME_KINDS: Record<string, SlimeKindDef> & Record<keyof typeof rows, SlimeKindDef> =
  rows;

/** The row of a kind; one that nobody knows is a scarecrow. */
export const hauntOf = (kind: string): SlimeKindDef =>
  (Object.hasOwn(SLIME_KINDS, kind) && SLIME_KINDS[kind]) || SLIME_KINDS.comum;

/** "Um espantalho assombrado" */
export const kindName = ({ um, name }: Pick<SlimeKindDef, 'um' | 'name'>) =>
  `${um} ${name.toLowerCase()}`;

/** The kind of the next one that comes out of the woods. */
export const slimeKind = hook((): string => {
  const u = chance.next();
  if (game.day >= 6 && u < 0.18) return 'grande';
  return game.day >= 4 && u < 0.45 ? 'rapida' : 'comum';
});

/** The model of a kind, in its size. */
export function buildBeast(kind: string): AnimalRig {
  const { build, scale } = hauntOf(kind);
  const rig = build();
  rig.root.scale.setScalar(scale);
  return rig;
}
