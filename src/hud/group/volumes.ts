import * as v from 'valibot';
import { clamp } from '../../engine/core/maths';
import { real } from '../../engine/core/outside';
import { voiceOf } from '../../online/voice/voice';
import { remembered } from '../../shell/device';

/** 1 is as he speaks. */
const MOST = 1.5;

/** How loud this player hears each of his friends, by their accounts; 1 if absent. */
const volumes = new Map<string, number>();
const kept = remembered('trv-vol-turma', v.record(v.string(), v.unknown()), {});
for (const [id, level] of Object.entries(kept.read())) {
  const read = v.safeParse(real(0, MOST), level);
  if (read.success) volumes.set(id, read.output);
}

export const turmaVol = (id: number): number => volumes.get(`${id}`) ?? 1;
voiceOf.answer(turmaVol);

export function setVolume(id: number, level: number): void {
  volumes.set(`${id}`, clamp(level, 0, MOST));
  kept.keep(Object.fromEntries(volumes));
}
