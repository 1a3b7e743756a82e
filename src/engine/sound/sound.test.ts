/*
 * Checks when sounds may start, how their pitch glides, how loud they come out and how many can
 * play at once. Some tests spy on Web Audio prototypes; others point the shared `audio` object at
 * an offline context and measure or count what plays there. Those save its fields first and put
 * them back, because later tests use the same object. The first test must stay first, as it plays
 * sounds before `initAudio` has run.
 */
import { expect, test, vi } from 'vitest';
import { setFields } from '../core/set';
import { audio, buildAudioGraph, initAudio, noise, tone } from './audio';
import { sfx } from './sfx';
import { makeRecordedSound, osc } from './synth';

test('no sound plays before the first touch, when muted, or in the background', () => {
  const startedSounds = vi.spyOn(AudioScheduledSourceNode.prototype, 'start');
  for (const play of Object.values(sfx)) play();
  initAudio();
  audio.muted = true;
  tone(440, 0.1);
  audio.muted = false;
  audio.isInBackground = true;
  tone(440, 0.1);
  audio.isInBackground = false;
  expect(startedSounds).not.toHaveBeenCalled();
  tone(440, 0.1);
  expect(startedSounds).toHaveBeenCalledTimes(1);
  startedSounds.mockRestore();
});

test('a note glides only if it has an end frequency, and never below 1 Hz', () => {
  initAudio();
  const glide = vi.spyOn(AudioParam.prototype, 'exponentialRampToValueAtTime');
  // Takes the calls out of the spy, so each reading holds only the ramps since the last one.
  const readTargets = () => glide.mock.calls.splice(0).map(([goal]) => goal);
  tone(440, 0.1, 'sine', 0.2, 0);
  expect(readTargets()).toEqual([0.2, 0.0001]);
  tone(440, 0.1, 'sine', 0.2, 0.5);
  // The end frequency of 0.5 Hz is raised to 1; the other targets are the volume's rise to 0.2 and
  // its fall to 0.0001.
  expect(readTargets()).toEqual([1, 0.2, 0.0001]);
  const start = vi.spyOn(AudioBufferSourceNode.prototype, 'start');
  noise(2.5, 0.2, 900);
  expect(start.mock.calls[0]?.[1]).toBe(0);
  vi.restoreAllMocks();
});

/** Returns the maximum amplitude of what `play` plays, in a separate audio context. */
async function measurePeak(play: () => void) {
  const ctx = new OfflineAudioContext(1, 22_050, 44_100);
  Object.assign(audio, buildAudioGraph(ctx), { ctx });
  play();
  const samples = (await ctx.startRendering()).getChannelData(0);
  return samples.reduce((most, x) => Math.max(most, Math.abs(x)), 0);
}

test("quiet sounds close to the player are amplified, distant ones aren't, and twenty together don't clip", async () => {
  initAudio();
  const originalAudio = { ...audio };
  const note = (vol: number, output?: AudioNode | null) => () =>
    tone(440, 0.3, 'sine', vol, 0, 0, output);
  const quietSound = await measurePeak(note(0.03));
  const loudSound = await measurePeak(note(0.3));
  // Reads `audio.sfx` only after `measurePeak` has swapped the graph, since nodes of two audio
  // contexts can't be connected.
  const distantSound = await measurePeak(() => note(0.03, audio.sfx)());
  const twentySounds = await measurePeak(() => {
    // All twenty start together, so their tones alone could add up to 20 × 0.35 = 7.
    for (let i = 0; i < 20; i++) sfx.slam();
  });
  setFields(audio, originalAudio);
  expect(quietSound).toBeGreaterThan(2 * distantSound);
  expect(loudSound).toBeGreaterThan(1.2 * quietSound);
  expect(twentySounds).toBeLessThan(1);
});

test('a recorded sound replaces the synthesised one, with the same volume', async () => {
  initAudio();
  const originalAudio = { ...audio };
  const step = makeRecordedSound(0.2, 3, (output) =>
    osc({ frequency: 200, duration: 0.15, vol: 0.1, output }),
  );
  const startedOscillators = vi.spyOn(OscillatorNode.prototype, 'start');
  const firstPeak = await measurePeak(step);
  // Recordings arrive asynchronously, one at a time, so each attempt plays the sound again until
  // there are three. Clearing the spy drops the oscillators of earlier attempts.
  await vi.waitFor(async () => {
    startedOscillators.mockClear();
    const laterPeak = await measurePeak(step);
    expect(startedOscillators).not.toHaveBeenCalled();
    expect(laterPeak).toBeCloseTo(firstPeak, 3);
  });
  setFields(audio, originalAudio);
  startedOscillators.mockRestore();
});

test.each([1e9, -1])(
  'of a thousand sounds of %s seconds only a limited number plays, and all end',
  async (seconds) => {
    initAudio();
    const originalAudio = { ...audio };
    const ctx = new OfflineAudioContext(1, 21 * 8000, 8000);
    Object.assign(audio, buildAudioGraph(ctx), { ctx });
    const startedSounds = vi.spyOn(AudioScheduledSourceNode.prototype, 'start');
    const play = () => tone(440, seconds, 'sine', 0.1, 0, seconds);
    for (let count = 0; count < 1000; count++) play();
    const soundCount = startedSounds.mock.calls.length;
    expect(soundCount).toBeLessThan(101);
    await ctx.startRendering();
    // The ends of sounds may be noticed only after rendering has finished, so this keeps trying
    // until a new sound can start.
    await vi.waitFor(() => {
      play();
      expect(startedSounds.mock.calls.length).toBeGreaterThan(soundCount);
    });
    setFields(audio, originalAudio);
    startedSounds.mockRestore();
  },
);
