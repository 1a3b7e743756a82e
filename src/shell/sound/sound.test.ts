import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { audio, initAudio } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import '../../farm/animals/voices';
import '../../farm/doors';
import '../../farm/haunts/voices';
import '../../farm/sounds';
import { at, spatial } from '../../farm/hearing';
import { isStoveOn } from '../../farm/house';
import { housePlace } from '../../farm/interior/room';
import { inside, player } from '../../farm/player';
import { setMuted } from '../mute';
import { settings } from '../settings';
import { bgAudio } from './background';
import { fires, updateFireSounds } from './fires';
import { MUSIC, music, musicTrack, setTrack, startMusic, updateMusic } from './music';
import { updateSound } from './sound';

beforeAll(() => initAudio());
beforeEach(() => {
  set(game, { state: 'playing', t: 0 });
  inside.place = null;
  player.pos.set(0, 0, 0);
  player.outPos.set(0, 0, 0);
});
afterEach(() => {
  vi.restoreAllMocks();
  setMuted(false);
});

test('places sound near and far, left and right, and fainter from indoors', () => {
  expect({ ...spatial(0, 13, 26) }).toEqual({ g: 0.25, pan: 0 });
  expect(spatial(20, 0, 26).pan).toBe(0.75);
  expect(at(0, 0.9 * 26, 26)).toBeNull();
  inside.place = housePlace;
  player.pos.set(500, 0, 0);
  expect(spatial(0, 13, 26).g).toBeCloseTo(0.0875);
});

test('every effect can be sent elsewhere, with all its layers', () => {
  const elsewhere = new GainNode(audio.ctx as AudioContext);
  const connect = vi.spyOn(AudioNode.prototype, 'connect');
  vi.spyOn(Math, 'random').mockReturnValue(0.1);
  for (const [name, play] of Object.entries(sfx) as [string, (...args: unknown[]) => void][]) {
    connect.mockClear();
    play(...Array(play.length - 1).fill(undefined), elsewhere);
    const into = connect.mock.calls.map(([to]) => to as unknown);
    expect([name, into.includes(elsewhere), into.includes(audio.here)]).toEqual([
      name,
      true,
      false,
    ]);
  }
});

test('a stove is heard while it cooks, fades when muted, and is forgotten when it is out', () => {
  let on = true;
  const back = isStoveOn.replace(() => on);
  inside.place = housePlace;
  updateFireSounds(0.1);
  expect(fires.get('fogao')?.loud).toBeCloseTo(0.55);
  audio.muted = true;
  updateSound(0.1);
  expect(fires.get('fogao')?.loud).toBe(0);
  on = false;
  for (let i = 0; i < 16; i++) updateSound(0.1);
  expect(fires.size).toBe(0);
  back();
});

test('muting silences at once what sounds already', () => {
  const set = vi.spyOn(audio.sfx?.gain as AudioParam, 'setTargetAtTime');
  for (const muted of [false, true, false]) {
    audio.muted = muted;
    updateSound(0.1);
  }
  expect(set.mock.calls.slice(-2).map(([to]) => to > 0)).toEqual([false, true]);
});

test('music starts, goes on in turn, follows the volume, and returns after the background', async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  const stopped = vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue();
  let paused = true;
  vi.spyOn(HTMLMediaElement.prototype, 'paused', 'get').mockImplementation(() => paused);
  setTrack('vovo');
  expect(music.el?.src).toMatch(/cha-com-a-vovo\.mp3$/);
  expect(music.el?.loop).toBe(true);
  setTrack('todas');
  expect([musicTrack().id, music.el?.loop]).toEqual(['vovo', false]);
  music.el?.dispatchEvent(new Event('ended'));
  expect(musicTrack().id).toBe(MUSIC[0]?.id);
  await Promise.resolve();

  paused = false;
  settings.music = 0;
  stopped.mockClear();
  updateMusic(0.1);
  expect(stopped).toHaveBeenCalled();
  settings.music = 60;
  for (let i = 0; i < 100; i++) updateMusic(0.1);
  expect(music.gain?.gain.value).toBeCloseTo(0.18, 2);

  bgAudio(true);
  paused = true;
  play.mockClear();
  updateMusic(0.1);
  expect(play).not.toHaveBeenCalled();
  bgAudio(false);
  expect(play).toHaveBeenCalledTimes(1);
});

test('after a call the next touch brings the sound back', () => {
  const { ctx } = audio;
  const back = vi.spyOn(ctx as AudioContext, 'resume').mockResolvedValue();
  vi.spyOn(ctx as AudioContext, 'state', 'get').mockReturnValue('interrupted' as AudioContextState);
  audio.bgPaused = true;
  initAudio(); // a finger on the request to turn the phone
  expect(back).not.toHaveBeenCalled();
  audio.bgPaused = false;
  initAudio();
  expect(back).toHaveBeenCalledOnce();
});

test('music that the browser refuses waits for the next touch', async () => {
  await Promise.resolve();
  const no = new DOMException('', 'NotAllowedError');
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValue(no);
  startMusic();
  await vi.waitFor(() => expect(music.started).toBe(false));
});
