import * as v from 'valibot';
import { integer, isWithinSizeLimits, orDefault } from '../../src/engine/core/schemas';
import { MAX_FARM_BYTES, refuse } from './http';

const farmSummarySchema = v.object({
  day: integer(1),
  savedAt: orDefault(integer(), 0),
  coins: orDefault(integer(), 0),
  profile: orDefault(v.object({ lvl: orDefault(integer(1), 1) }), { lvl: 1 }),
});

/** Returns a farm as JSON. Refuses a farm that is larger than any real one: players could fill the disk with them. */
export function farmToJson(farm: unknown, maxBytes = MAX_FARM_BYTES): string {
  const json = JSON.stringify(farm);
  if (Buffer.byteLength(json) > maxBytes) refuse(413, 'A fazenda não foi salva: é grande demais.');
  return json;
}

/** Returns the fields of a saved farm that the server itself uses. */
export const readFarmSummary = (farm: unknown) => v.parse(farmSummarySchema, farm);

/** Schema of a saved game. Checks only the fields that the server uses, the depth and the lists' lengths. */
export const savedFarmSchema = v.pipe(
  v.record(v.string(), v.unknown()),
  v.check((farm) => v.is(farmSummarySchema, farm) && isWithinSizeLimits(farm, 20)),
);
