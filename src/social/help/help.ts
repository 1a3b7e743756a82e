import type { Animal } from '../../farm/animals/animals';
import { visita } from '../visit/state';
import type { HelpItem } from '../wire';

/** What the player does for somebody else, and what comes of it on this visit. */
export const AJUDA = {
  /** works that he can't help with again until their owner knows of it */
  obras: new Set<string>(),
  /** beds planted by help, as "i,j": not his to harvest */
  plant: new Set<string>(),
  /** by the house whose trough was filled by help: the animals that had something to give before */
  cochos: new Map<number, Set<Animal>>(),
  /** seeds from a video, and what he held before */
  sem: null as { c: string; n: number; antes: string | null } | null,
  semOf: '',
  /** tools that he doesn't want mended */
  consNao: new Set<string>(),
};

/** Tells the owner of a thing done for him. */
export const ajManda = (_t: HelpItem['t'], _k: string, _d: HelpItem['d'] = null): void => {};

/** Points of helping, which become coins. */
export const ajPonto = (_n: number): void => {};

/** The bar over the farm shows the newest count; it hops when something has come. */
export const ajChipPinta = (_hop = false): void => {};

export const ajNick = () => visita.dono?.nick ?? 'o dono';
