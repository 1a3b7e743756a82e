import * as v from 'valibot';
import {
  finiteNumber,
  integer,
  listSkippingInvalid,
  orDefault,
} from '../../../engine/core/schemas';
import { SAVED_SECTIONS, section } from '../../../engine/core/section';
import { CAO_NOMES, caes, caoCria, caoTira } from './dogs';

const coordinateSchema = finiteNumber(-200, 200);
const roundToTenth = (length: number) => Math.round(10 * length) / 10;

/** Maximum number of dogs read from a save or a message. A farm with all its land has room for only three. */
export const MAX_DOGS = 20;

/** Visitors and guests read a dog's name, so saves and messages can't bring others than the game's. */
export const dogNameSchema = v.fallback(v.picklist(CAO_NOMES), 'Rex');

/** The saved dogs, each with: id of its kennel, name, coat, days with meat, today's meal, health, x, z. */
SAVED_SECTIONS.caes = section({
  read: listSkippingInvalid(
    v.tuple([
      integer(),
      dogNameSchema,
      orDefault(integer(), 0),
      orDefault(integer(), 0),
      orDefault(integer(0, 2), 0),
      orDefault(integer(1), 1),
      coordinateSchema,
      coordinateSchema,
    ]),
    MAX_DOGS,
  ),
  write: () =>
    caes
      .filter((dog) => !dog.isWounded || dog.rescueTimeLeft > 0)
      .map(({ home: kennelId, name, coat, meatDays, mealKind, hp, pos }) => [
        kennelId,
        name,
        coat,
        meatDays,
        mealKind,
        Math.max(1, Math.round(hp)),
        roundToTenth(pos.x),
        roundToTenth(pos.z),
      ]),
  clear: () => {
    for (const dog of [...caes]) caoTira(dog);
  },
  load: (saved = []) => {
    for (const [kennelId, name, coat, meatDays, mealKind, hp, x, z] of saved) {
      caoCria({ home: kennelId, name, coat, meatDays, mealKind, hp }, { x, z });
    }
  },
});
