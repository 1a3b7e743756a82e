import { expect, test, vi } from 'vitest';
import { audio, initAudio, noise, tone } from './audio';
import { sfx } from './sfx';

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
