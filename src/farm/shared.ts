import type * as v from 'valibot';
import type { Section } from '../engine/core/section';

// What is synchronised between the players of a shared farm. Each state is defined next to its saved section.

/** A part of the farm's state that changes during play: the host sends it, and guests apply it. */
export interface SyncedState<S extends v.GenericSchema = v.GenericSchema> {
  /** returns the current state, as short as possible */
  getState(): unknown;
  schema: S;
  applyState(value: v.InferOutput<S>): void;
}
/**
 * Returns the state unchanged. Through this call, TypeScript infers the type of `applyState`'s argument from `schema`.
 */
export const defineSyncedState = <S extends v.GenericSchema>(state: SyncedState<S>): SyncedState =>
  state;

/** All synchronised states, by their key in messages. */
export const STATES_BY_MESSAGE_KEY: Record<string, SyncedState> = {};

/**
 * Synchronises a section of the saved game. With `clearsOldState`, guests clear the old state before they load the new
 * one.
 */
export const syncedSection = (
  { read, write, clear, load }: Section,
  clearsOldState = false,
): SyncedState => ({
  getState: write,
  schema: read,
  applyState: (saved) => {
    if (clearsOldState) clear?.();
    load(saved, { isNew: false, savedData: {} });
  },
});

/** Writes a list of booleans as a string of 1s and 0s. */
export const flagsToText = (values: readonly boolean[]) =>
  values.map((isOn) => (isOn ? '1' : '0')).join('');
export const isFlagOn = (flagText: string, index: number) => flagText[index] === '1';

/**
 * Functions that return what is built on the farm, such as the house's level. When a result changes, the host sends
 * guests the whole farm again. Guests compare a hash of the results with the host's, so a result must be the same on
 * all devices, also after saving and loading.
 */
export const RELOAD_GUESTS_WHEN_CHANGED: Record<string, () => unknown> = {};
