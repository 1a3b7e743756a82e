import * as v from 'valibot';
import { integer, isWithinLimits, orDefault } from '../../src/engine/core/outside';
import { MAX_FARM_BYTES, refuse } from './http';

const summarySchema = v.object({
  day: integer(1),
  savedAt: orDefault(integer(), 0),
  coins: orDefault(integer(), 0),
  profile: orDefault(v.object({ lvl: orDefault(integer(1), 1) }), { lvl: 1 }),
});

/** Returns a farm as JSON. Refuses one that is larger than any real farm: a few of them would fill the disk. */
export function farmToJson(farm: unknown, maxBytes = MAX_FARM_BYTES): string {
  const text = JSON.stringify(farm);
  if (Buffer.byteLength(text) > maxBytes) refuse(413, 'A fazenda não foi salva: é grande demais.');
  return text;
}

/** Returns those fields of a farm that the server itself uses. */
export const readSummary = (farm: unknown) => v.parse(summarySchema, farm);

/** A saved game. Only the fields that the server uses are checked, and the depth; the rest is stored as it is. */
export const savedFarmSchema = v.pipe(
  v.record(v.string(), v.unknown()),
  v.check((farm) => v.is(summarySchema, farm) && isWithinLimits(farm, 20)),
);
