import * as v from 'valibot';
import { integer, orDefault } from '../engine/core/schemas';
import {
  BEARD_TYPES,
  BODY_TYPES,
  BOTTOM_TYPES,
  HAIR_TYPES,
  HAT_TYPES,
  LOOK0,
  type Look,
} from '../engine/models/look';

const styleSchema = (choices: typeof HAT_TYPES, defaultValue: string) =>
  orDefault(v.picklist(choices.map(([id]) => id)), defaultValue);
const colourSchema = (defaultValue: number) => orDefault(integer(0, 0xffffff), defaultValue);

/**
 * Schema for a player's look from a saved game, an account or another player. Bad values become the default. Saved, so
 * the keys stay: `hatC` is the hat's colour, `hairS` the hair's style, and `hair` its colour.
 */
const lookSchema = v.object({
  body: styleSchema(BODY_TYPES, LOOK0.body),
  hat: styleSchema(HAT_TYPES, LOOK0.hat),
  hatC: colourSchema(LOOK0.hatC),
  hairS: styleSchema(HAIR_TYPES, LOOK0.hairS),
  hair: colourSchema(LOOK0.hair),
  beard: styleSchema(BEARD_TYPES, LOOK0.beard),
  bottom: styleSchema(BOTTOM_TYPES, LOOK0.bottom),
  shirt: colourSchema(LOOK0.shirt),
  pants: colourSchema(LOOK0.pants),
  boots: colourSchema(LOOK0.boots),
  skin: colourSchema(LOOK0.skin),
});

/** Reads a look from untrusted data. Returns undefined if there is none. */
export function readLook(data: unknown): Look | undefined {
  if (typeof data !== 'object' || data === null) return undefined;
  const parsed = v.safeParse(lookSchema, { ...LOOK0, ...data });
  return parsed.success ? parsed.output : undefined;
}
