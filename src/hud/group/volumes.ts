import { clamp } from '../../engine/core/maths';
import { real, table } from '../../engine/core/outside';
import { voiceOf } from '../../online/voice/voice';
import { remembered } from '../../shell/device';

/** 1 is as he speaks. */
const MOST = 1.5;

/** How loud this player hears each of his friends, by their accounts; 1 if absent. */
const kept = remembered('trv-vol-turma', table(real(0, MOST)), {});
const volumes = new Map(Object.entries(kept.read()));

export const turmaVol = (id: number): number => volumes.get(`${id}`) ?? 1;
voiceOf.answer(turmaVol);

export function setVolume(id: number, level: number): void {
  volumes.set(`${id}`, clamp(level, 0, MOST));
  kept.keep(Object.fromEntries(volumes));
}
