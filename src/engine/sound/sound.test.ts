import { expect, test, vi } from 'vitest';
import { set } from '../core/set';
import { audio, buildAudioGraph, initAudio, noise, tone } from './audio';
import { sfx } from './sfx';
import { makeRecordedSound, osc } from './synth';

test('sound is silent before the first touch, when muted and in the background', () => {
  const made = vi.spyOn(AudioScheduledSourceNode.prototype, 'start');
  for (const play of Object.values(sfx)) play();
  initAudio();
  audio.muted = true;
  tone(440, 0.1);
  audio.muted = false;
  audio.bgPaused = true;
  tone(440, 0.1);
  audio.bgPaused = false;
  expect(made).not.toHaveBeenCalled();
  tone(440, 0.1);
  expect(made).toHaveBeenCalledTimes(1);
  made.mockRestore();
});

test('a note glides only to a frequency that is given, never below 1 Hz', () => {
  initAudio();
  const glide = vi.spyOn(AudioParam.prototype, 'exponentialRampToValueAtTime');
  const goals = () => glide.mock.calls.splice(0).map(([goal]) => goal);
  tone(440, 0.1, 'sine', 0.2, 0);
  expect(goals()).toEqual([0.2, 0.0001]);
  tone(440, 0.1, 'sine', 0.2, 0.5);
  expect(goals()).toEqual([1, 0.2, 0.0001]);
  const start = vi.spyOn(AudioBufferSourceNode.prototype, 'start');
  noise(2.5, 0.2, 900);
  expect(start.mock.calls[0]?.[1]).toBe(0);
  vi.restoreAllMocks();
});

/** How loud something gets that is played on a device of its own. */
async function peak(play: () => void) {
  const ctx = new OfflineAudioContext(1, 22_050, 44_100);
  Object.assign(audio, buildAudioGraph(ctx), { ctx });
  play();
  const samples = (await ctx.startRendering()).getChannelData(0);
  return samples.reduce((most, x) => Math.max(most, Math.abs(x)), 0);
}

test('a soft sound right here is lifted, one from elsewhere keeps its distance, and twenty do not clip', async () => {
  initAudio();
  const device = { ...audio };
  const note = (vol: number, out?: AudioNode | null) => () =>
    tone(440, 0.3, 'sine', vol, 0, 0, out);
  const soft = await peak(note(0.03));
  const loud = await peak(note(0.3));
  const far = await peak(() => note(0.03, audio.sfx)());
  const twenty = await peak(() => {
    for (let i = 0; i < 20; i++) sfx.slam();
  });
  set(audio, device);
  expect(soft).toBeGreaterThan(2 * far);
  expect(loud).toBeGreaterThan(1.2 * soft);
  expect(twenty).toBeLessThan(1);
});

test('what a crowd makes soon comes from recordings, which are as loud', async () => {
  initAudio();
  const device = { ...audio };
  const step = makeRecordedSound(0.2, 3, (out) => osc({ f: 200, dur: 0.15, vol: 0.1, out }));
  const worked = vi.spyOn(OscillatorNode.prototype, 'start');
  const first = await peak(step);
  await vi.waitFor(async () => {
    worked.mockClear();
    const later = await peak(step);
    expect(worked).not.toHaveBeenCalled();
    expect(later).toBeCloseTo(first, 3);
  });
  set(audio, device);
  worked.mockRestore();
});

test.each([1e9, -1])('a thousand sounds of %s seconds are some, which end', async (seconds) => {
  initAudio();
  const device = { ...audio };
  const ctx = new OfflineAudioContext(1, 21 * 8000, 8000);
  Object.assign(audio, buildAudioGraph(ctx), { ctx });
  const made = vi.spyOn(AudioScheduledSourceNode.prototype, 'start');
  const play = () => tone(440, seconds, 'sine', 0.1, 0, seconds);
  for (let n = 0; n < 1000; n++) play();
  const some = made.mock.calls.length;
  expect(some).toBeLessThan(101);
  await ctx.startRendering();
  await vi.waitFor(() => {
    play();
    expect(made.mock.calls.length).toBeGreaterThan(some);
  });
  set(audio, device);
  made.mockRestore();
});
