import * as v from 'valibot';
import { or, whole, within } from '../../src/engine/core/outside';
import { FARM_MOST, refuse } from './http';

const heading = v.object({
  day: whole(1),
  savedAt: or(whole(), 0),
  coins: or(whole(), 0),
  profile: or(v.object({ lvl: or(whole(1), 1) }), { lvl: 1 }),
});

/** A farm as it is kept: no longer than one can grow, or a few would fill the disk. */
export function written(farm: unknown, most = FARM_MOST): string {
  const text = JSON.stringify(farm);
  if (Buffer.byteLength(text) > most) refuse(413, 'A fazenda não foi salva: é grande demais.');
  return text;
}

/** What the server tells of a farm. */
export const headingOf = (farm: unknown) => v.parse(heading, farm);

/** A saved game from a device, kept as it comes. */
export const savedFarm = v.pipe(
  v.record(v.string(), v.unknown()),
  v.check((farm) => v.is(heading, farm) && within(farm, 20)),
);
