import * as v from 'valibot';
import { integer, orDefault } from '../engine/core/outside';
import {
  BEARD_TYPES,
  BODY_TYPES,
  BOTTOM_TYPES,
  HAIR_TYPES,
  HAT_TYPES,
  LOOK0,
  type Look,
} from '../engine/models/look';

const styleSchema = (choices: typeof HAT_TYPES, first: string) =>
  orDefault(v.picklist(choices.map(([id]) => id)), first);
const colour = (first: number) => orDefault(integer(0, 0xffffff), first);

/** Schema for a player's look from a saved game, an account or another player. Bad values become the default. */
const lookSchema = v.object({
  body: styleSchema(BODY_TYPES, LOOK0.body),
  hat: styleSchema(HAT_TYPES, LOOK0.hat),
  hatC: colour(LOOK0.hatC),
  hairS: styleSchema(HAIR_TYPES, LOOK0.hairS),
  hair: colour(LOOK0.hair),
  beard: styleSchema(BEARD_TYPES, LOOK0.beard),
  bottom: styleSchema(BOTTOM_TYPES, LOOK0.bottom),
  shirt: colour(LOOK0.shirt),
  pants: colour(LOOK0.pants),
  boots: colour(LOOK0.boots),
  skin: colour(LOOK0.skin),
});

/** Reads a look from untrusted data. Returns undefined if there is none. */
export function readLook(given: unknown): Look | undefined {
  if (typeof given !== 'object' || given === null) return undefined;
  const read = v.safeParse(lookSchema, { ...LOOK0, ...given });
  return read.success ? read.output : undefined;
}
