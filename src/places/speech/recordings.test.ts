import { afterEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { initAudio } from '../../engine/sound/audio';
import { player } from '../../farm/player';
import { addLines, type Speaker } from './lines';
import { currentLine, falaFrame, falaSay } from './say';

addLines('eva', { oi1: 'Que dia bonito!' });
const eva: Speaker = {
  voz: 'eva',
  nome: 'Eva',
  headY: 2.7,
  at: () => ({ x: player.pos.x, z: player.pos.z }),
  seen: () => true,
};

afterEach(() => vi.restoreAllMocks());

test('a voice that comes when the text has gone on without it stays silent', async () => {
  game.state = 'playing';
  initAudio();
  vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('offline'));
  let comes = () => {};
  const play = vi
    .spyOn(HTMLMediaElement.prototype, 'play')
    .mockReturnValue(new Promise((done) => (comes = done)));
  const pause = vi.spyOn(HTMLMediaElement.prototype, 'pause');
  falaSay(eva, 'oi1');
  await vi.waitFor(() => expect(play).toHaveBeenCalled());
  for (let s = 0; s < 10; s += 0.1) falaFrame(0.1);
  expect([currentLine(eva), pause.mock.calls.length]).toEqual([null, 0]);
  comes();
  await vi.waitFor(() => expect(pause).toHaveBeenCalled());
});
