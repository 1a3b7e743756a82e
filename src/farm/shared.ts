import type * as v from 'valibot';
import type { Section } from '../engine/core/section';

// What is synchronised between the players of a shared farm. Each part is defined next to its saved section.

/** A part of the farm that changes during play: the host sends it, and guests apply it. */
export interface Shared<S extends v.GenericSchema = v.GenericSchema> {
  /** returns the current state, as short as possible */
  now(): unknown;
  read: S;
  take(value: v.InferOutput<S>): void;
}
export const shared = <S extends v.GenericSchema>(part: Shared<S>): Shared => part;

/** All synchronised parts, by their key in messages. */
export const SHARED: Record<string, Shared> = {};

/** Synchronises a section of the saved game. With `anew`, the old state is cleared first. */
export const fromSection = ({ read, write, clear, load }: Section, anew = false): Shared => ({
  now: write,
  read,
  take: (saved) => {
    if (anew) clear?.();
    load(saved, { fresh: false, raw: {} });
  },
});

/** Writes a list of booleans as a string of 1s and 0s. */
export const flags = (on: readonly boolean[]) => on.map((is) => (is ? '1' : '0')).join('');
export const isFlagOn = (list: string, i: number) => list[i] === '1';

/**
 * What a guest's device must rebuild when it changes, as functions that return the current state. The result
 * must be the same on all devices, also after saving and loading.
 */
export const STRUCTURE: Record<string, () => unknown> = {};
