import * as v from 'valibot';
import { or, whole, within } from '../../src/engine/core/outside';
import { FARM_MOST, refuse } from './http';

const heading = v.object({
  day: whole(1),
  savedAt: or(whole(), 0),
  coins: or(whole(), 0),
  profile: or(v.object({ lvl: or(whole(1), 1) }), { lvl: 1 }),
});

/** Returns a farm as JSON. Refuses one that is larger than any real farm: a few of them would fill the disk. */
export function written(farm: unknown, most = FARM_MOST): string {
  const text = JSON.stringify(farm);
  if (Buffer.byteLength(text) > most) refuse(413, 'A fazenda não foi salva: é grande demais.');
  return text;
}

/** Returns those fields of a farm that the server itself uses. */
export const headingOf = (farm: unknown) => v.parse(heading, farm);

/** A saved game. Only the fields that the server uses are checked, and the depth; the rest is stored as it is. */
export const savedFarm = v.pipe(
  v.record(v.string(), v.unknown()),
  v.check((farm) => v.is(heading, farm) && within(farm, 20)),
);
