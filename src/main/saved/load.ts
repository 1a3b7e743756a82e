import * as v from 'valibot';
import { cleanUpFarm, leaveFarm } from '../../engine/core/later';
import { integer, invalidValues } from '../../engine/core/outside';
import type { Farm, KeptParts, Section } from '../../engine/core/section';
import { cancelPlacing } from '../../farm/building/placing';
import { netMode } from '../../farm/deed';
import {
  applyState,
  carriedFields,
  catchUp,
  serializeGame,
  suspendedSince,
} from '../../farm/saved';
import { sections } from './sections';

/** State of the farm that was loaded last. */
export const loadedFarm = {
  /** false while it is being loaded, and after that has failed: it must not be saved then */
  whole: true,
  /** fields that this version doesn't know: they are saved unchanged, for a newer version of the game */
  unknown: {} as Farm['raw'],
};

serializeGame.answer(() => {
  const farm: Record<string, unknown> = { ...loadedFarm.unknown };
  for (const [field, section] of sections()) farm[field] = section.write();
  farm.savedAt = suspendedSince() ?? Date.now();
  return farm;
});

carriedFields.answer(() =>
  sections().flatMap(([field, { own, leftAtHome }]) => (own && !leftAtHome ? [field] : [])),
);

/** A farm whose fields have been parsed. */
interface ParsedFarm extends Farm {
  parts: Map<Section, unknown>;
  /** some of its data was invalid, and is missing now */
  damaged: boolean;
}

/** Parses a saved farm; null stands for a new one. Throws an error if the value isn't a farm. */
export function readFarm(farm: unknown): ParsedFarm {
  const raw = (farm ?? {}) as Record<string, unknown>;
  const known = sections().some(([field]) => Object.hasOwn(raw, field));
  if (farm !== null && !(typeof farm === 'object' && !Array.isArray(farm) && known)) {
    throw new Error('Isto não é uma fazenda.');
  }
  const before = invalidValues.n;
  const parts = new Map<Section, unknown>();
  for (const [field, section] of sections()) {
    if (!Object.hasOwn(raw, field)) continue;
    const read = v.safeParse(section.read, raw[field]);
    if (read.success) parts.set(section, read.output);
    else invalidValues.n++;
  }
  return { fresh: farm === null, raw, parts, damaged: invalidValues.n > before };
}

function unknownFields(farm: Farm['raw']): Farm['raw'] {
  const known = sections().map(([field]) => field);
  return Object.fromEntries(Object.entries(farm).filter(([field]) => !known.includes(field)));
}

/** Returns how to clear and load one section, so that what the player keeps (`keep`) stays as it is. */
function planLoading(
  section: Section,
  farm: ParsedFarm,
  keep: KeptParts,
): { clear(): void; load(): void } {
  const { own } = section;
  const saved = farm.parts.get(section);
  if (!keep || !own || (own === 'purse' && keep === true)) {
    return { clear: () => section.clear?.(), load: () => section.load(saved, farm) };
  }
  if (own === true || keep === 'purse') return { clear: () => {}, load: () => {} };
  const now = section.write() as Record<string, unknown>;
  const kept = Object.fromEntries(
    (own as readonly string[]).filter((f) => f in now).map((f) => [f, now[f]]),
  );
  const whole = { ...(saved as object), ...kept };
  return { clear: () => section.clear?.(), load: () => section.load(whole, farm) };
}

applyState.answer((given, keep = false) => {
  const farm = readFarm(given); // if this throws, the present farm stays as it is
  const steps = sections().map(([field, section]) => ({
    field,
    ...planLoading(section, farm, keep),
  }));
  loadedFarm.whole = false;
  // not needed in a room, where all play the same version, nor on a visit, where the farm isn't saved
  loadedFarm.unknown = keep || netMode() ? {} : unknownFields(farm.raw);
  if (keep === true) cleanUpFarm();
  else {
    leaveFarm();
    cancelPlacing();
  }
  for (const { field, clear } of steps.toReversed()) runLoadStep(field, clear);
  for (const { field, load } of steps) runLoadStep(field, load);
  const savedAt = v.safeParse(integer(), farm.raw.savedAt);
  runLoadStep('savedAt', () => catchUp(savedAt.success ? savedAt.output : undefined));
  loadedFarm.whole = true;
});

/** Runs a step of loading; if it fails, the error names the field. */
function runLoadStep(field: string, step: () => void) {
  try {
    step();
  } catch (cause) {
    throw new Error(`A fazenda não carregou: ${field}`, { cause });
  }
}
