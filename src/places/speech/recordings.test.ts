import { afterEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { initAudio } from '../../engine/sound/audio';
import { player } from '../../farm/player';
import { addLines, type Speaker } from './lines';
import { falaFrame, falaSay, lineSpokenBy } from './say';

addLines('eva', { oi1: 'Que dia bonito!' });
const eva: Speaker = {
  voice: 'eva',
  name: 'Eva',
  bubbleY: 2.7,
  getPosition: () => ({ x: player.pos.x, z: player.pos.z }),
  isVisible: () => true,
};

afterEach(() => vi.restoreAllMocks());

test('a recording that starts after its text has ended is not played', async () => {
  game.state = 'playing';
  initAudio();
  vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('offline'));
  let startPlaying = () => {};
  const play = vi
    .spyOn(HTMLMediaElement.prototype, 'play')
    .mockReturnValue(new Promise((done) => (startPlaying = done)));
  const pause = vi.spyOn(HTMLMediaElement.prototype, 'pause');
  falaSay(eva, 'oi1');
  await vi.waitFor(() => expect(play).toHaveBeenCalled());
  for (let time = 0; time < 10; time += 0.1) falaFrame(0.1);
  expect([lineSpokenBy(eva), pause.mock.calls.length]).toEqual([null, 0]);
  startPlaying();
  await vi.waitFor(() => expect(pause).toHaveBeenCalled());
});
