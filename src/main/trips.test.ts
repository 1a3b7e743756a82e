import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../engine/core/game';
import { buildWorld } from '../engine/world/build';
import { movePlayerTo } from '../farm/doors';
import { toast } from '../farm/page';
import { inside } from '../farm/player';
import { useSpot } from '../farm/use';
import { AREA, AREAS, type AreaDef } from '../places/inner/areas';
import { playerMissions } from '../places/story/mission';
import { tunel } from '../valley/tunnel/tunnel';
import './upper-layers';

const toastTexts: string[] = [];
toast.replace((text) => void toastTexts.push(text));

beforeAll(() => buildWorld());
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('offline'));
  game.state = 'playing';
  playerMissions.missoesFeitas = ['bosque', 'rede', 'encomenda', 'capitao', 'ilha'];
  tunel.isOpen = true;
  toastTexts.length = 0;
});
afterEach(() => {
  if (inside.place) movePlayerTo(null);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const SEA_ERROR = 'O mar está bravo demais para atracar. Tente daqui a pouco.';
const LAND_ERROR = 'A névoa fechou o caminho. Tente daqui a pouco.';

test.each([
  ['mina', AREA.nivel1, LAND_ERROR],
  ['porta_velha', AREA.bosque, LAND_ERROR],
  ['cais_porta', AREA.cais, LAND_ERROR],
  ['tunel', AREA.vale, LAND_ERROR],
  ['barco', AREA.porto, SEA_ERROR],
  ['ilha_barco', AREA.ilha, SEA_ERROR],
])(
  'the journey by %s fails with a message if the place can’t be downloaded, and succeeds the next time',
  async (spotId, areaIndex, errorText) => {
    const loadBuilder = vi.spyOn(AREAS[areaIndex] as AreaDef, 'loadBuilder');
    loadBuilder
      .mockRejectedValueOnce(new TypeError('Failed to fetch'))
      .mockResolvedValue(() => ({}));
    const results: unknown[] = [];
    for (let trip = 0; trip < 2; trip++) {
      useSpot(spotId);
      await vi.advanceTimersByTimeAsync(10_000);
      results.push([inside.place?.areaIndex, game.state, toastTexts.includes(errorText)]);
      toastTexts.length = 0;
    }
    expect(results).toEqual([
      [undefined, 'playing', true],
      [areaIndex, 'playing', false],
    ]);
  },
);
