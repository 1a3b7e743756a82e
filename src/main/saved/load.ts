import * as v from 'valibot';
import { integer, invalidValues } from '../../engine/core/schemas';
import type { KeptParts, LoadedFarm, Section } from '../../engine/core/section';
import { cleanUpFarm, leaveFarm } from '../../engine/core/timers';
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
  /** false while the farm is being loaded, and after loading has failed: the farm must not be saved then */
  isComplete: true,
  /** saved fields that this version doesn't know; they are saved again unchanged, for newer versions of the game */
  unknownFields: {} as LoadedFarm['savedData'],
};

serializeGame.answer(() => {
  const farm: Record<string, unknown> = { ...loadedFarm.unknownFields };
  for (const [field, section] of sections()) farm[field] = section.write();
  farm.savedAt = suspendedSince() ?? Date.now();
  return farm;
});

carriedFields.answer(() =>
  sections().flatMap(([field, { own, leftAtHome }]) => (own && !leftAtHome ? [field] : [])),
);

/** A farm whose fields have been parsed. */
interface ParsedFarm extends LoadedFarm {
  /** the valid data of each saved field, by the field's section */
  parsedSections: Map<Section, unknown>;
  /** true if some of the farm's data was invalid and was left out */
  isDamaged: boolean;
}

/** Parses a saved farm; null stands for a new one. Throws an error if the value isn't a farm. */
export function readFarm(farm: unknown): ParsedFarm {
  const savedData = (farm ?? {}) as Record<string, unknown>;
  const hasKnownField = sections().some(([field]) => Object.hasOwn(savedData, field));
  if (farm !== null && !(typeof farm === 'object' && !Array.isArray(farm) && hasKnownField)) {
    throw new Error('Isto não é uma fazenda.');
  }
  const invalidCountBefore = invalidValues.count;
  const parsedSections = new Map<Section, unknown>();
  for (const [field, section] of sections()) {
    if (!Object.hasOwn(savedData, field)) continue;
    const parsed = v.safeParse(section.read, savedData[field]);
    if (parsed.success) parsedSections.set(section, parsed.output);
    else invalidValues.count++;
  }
  return {
    isNew: farm === null,
    savedData,
    parsedSections,
    isDamaged: invalidValues.count > invalidCountBefore,
  };
}

/** Returns the fields of a saved farm that this version of the game doesn't know. */
function pickUnknownFields(farm: LoadedFarm['savedData']): LoadedFarm['savedData'] {
  const knownFields = sections().map(([field]) => field);
  return Object.fromEntries(Object.entries(farm).filter(([field]) => !knownFields.includes(field)));
}

/** Returns functions that clear and load one saved field, except for the data that the player keeps (`keptParts`). */
function planLoading(
  section: Section,
  farm: ParsedFarm,
  keptParts: KeptParts,
): { clear(): void; load(): void } {
  // what the player keeps of this field's data: everything (true), their money ('purse'), or the listed parts
  const { own: ownParts } = section;
  const savedPart = farm.parsedSections.get(section);
  if (!keptParts || !ownParts || (ownParts === 'purse' && keptParts === true)) {
    return { clear: () => section.clear?.(), load: () => section.load(savedPart, farm) };
  }
  if (ownParts === true || keptParts === 'purse') return { clear: () => {}, load: () => {} };
  const currentData = section.write() as Record<string, unknown>;
  const ownFields = Object.fromEntries(
    (ownParts as readonly string[]).filter((f) => f in currentData).map((f) => [f, currentData[f]]),
  );
  const mergedData = { ...(savedPart as object), ...ownFields };
  return { clear: () => section.clear?.(), load: () => section.load(mergedData, farm) };
}

applyState.answer((savedFarm, keptParts = false) => {
  const farm = readFarm(savedFarm); // if this throws, the present farm stays as it is
  const steps = sections().map(([field, section]) => ({
    field,
    ...planLoading(section, farm, keptParts),
  }));
  loadedFarm.isComplete = false;
  // a shared farm has no unknown fields, because all its players have the same version; a visited farm isn't saved
  loadedFarm.unknownFields = keptParts || netMode() ? {} : pickUnknownFields(farm.savedData);
  if (keptParts === true) cleanUpFarm();
  else {
    leaveFarm();
    cancelPlacing();
  }
  for (const { field, clear } of steps.toReversed()) runLoadStep(field, clear);
  for (const { field, load } of steps) runLoadStep(field, load);
  const savedAt = v.safeParse(integer(), farm.savedData.savedAt);
  runLoadStep('savedAt', () => catchUp(savedAt.success ? savedAt.output : undefined));
  loadedFarm.isComplete = true;
});

/** Runs a step of loading; if it fails, the error names the field. */
function runLoadStep(field: string, step: () => void) {
  try {
    step();
  } catch (cause) {
    throw new Error(`A fazenda não carregou: ${field}`, { cause });
  }
}
