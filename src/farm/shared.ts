import type * as v from 'valibot';
import type { Section } from '../engine/core/section';

// What friends on a shared farm see of it. Each thing says so beside its saved section.

/** A part of the farm that changes while it is played, as the host tells it and a guest takes it. */
export interface Shared<S extends v.GenericSchema = v.GenericSchema> {
  /** as it is now, in the shortest form that tells it whole */
  now(): unknown;
  read: S;
  take(value: v.InferOutput<S>): void;
}
export const shared = <S extends v.GenericSchema>(part: Shared<S>): Shared => part;

/** Every part by the key under which it travels. */
export const SHARED: Record<string, Shared> = {};

/** A part of the saved game that may be laid on the running farm as it stands; `anew` takes the one before off first. */
export const fromSection = ({ read, write, clear, load }: Section, anew = false): Shared => ({
  now: write,
  read,
  take: (saved) => {
    if (anew) clear?.();
    load(saved, { fresh: false, raw: {} });
  },
});

/** Yes or no for each thing of a list, one letter each. */
export const flags = (on: readonly boolean[]) => on.map((is) => (is ? '1' : '0')).join('');
export const isOn = (list: string, i: number) => list[i] === '1';

/**
 * What must be built anew on a guest's device when it changes, each part as it is now. It comes out
 * alike on every device, also after the farm was saved and loaded.
 */
export const STRUCTURE: Record<string, () => unknown> = {};
