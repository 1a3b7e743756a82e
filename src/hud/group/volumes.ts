import * as v from 'valibot';
import { clamp } from '../../engine/core/maths';
import { real } from '../../engine/core/outside';
import { lsGet, lsSet } from '../../online/account/state';
import { voiceOf } from '../../online/voice/voice';

const KEY = 'trv-vol-turma';
/** 1 is as he speaks. */
const MOST = 1.5;

/** How loud this player hears each of his friends, by their accounts; 1 if absent. */
const volumes = new Map<string, number>();
const kept = v.safeParse(v.record(v.string(), v.unknown()), lsGet(KEY));
for (const [id, level] of Object.entries(kept.success ? kept.output : {})) {
  const read = v.safeParse(real(0, MOST), level);
  if (read.success) volumes.set(id, read.output);
}

export const turmaVol = (id: number): number => volumes.get(`${id}`) ?? 1;
voiceOf.answer(turmaVol);

export function setVolume(id: number, level: number): void {
  volumes.set(`${id}`, clamp(level, 0, MOST));
  lsSet(KEY, Object.fromEntries(volumes));
}
