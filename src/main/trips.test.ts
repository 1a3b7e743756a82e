import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../engine/core/game';
import { buildWorld } from '../engine/world/build';
import { moveTo } from '../farm/doors';
import { toast } from '../farm/page';
import { inside } from '../farm/player';
import { useSpot } from '../farm/use';
import { AREA, AREAS, type AreaDef } from '../places/inner/areas';
import { story } from '../places/story/mission';
import { tunel } from '../valley/tunnel/tunnel';
import './floors';

const said: string[] = [];
toast.replace((text) => void said.push(text));

beforeAll(() => buildWorld());
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('offline'));
  game.state = 'playing';
  story.missoesFeitas = ['bosque', 'rede', 'encomenda', 'capitao', 'ilha'];
  tunel.aberto = true;
  said.length = 0;
});
afterEach(() => {
  if (inside.place) moveTo(null);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const SEA = 'O mar está bravo demais para atracar. Tente daqui a pouco.';
const LAND = 'A névoa fechou o caminho. Tente daqui a pouco.';

test.each([
  ['mina', AREA.nivel1, LAND],
  ['porta_velha', AREA.bosque, LAND],
  ['cais_porta', AREA.cais, LAND],
  ['tunel', AREA.vale, LAND],
  ['barco', AREA.porto, SEA],
  ['ilha_barco', AREA.ilha, SEA],
])(
  'by %s, without a network: he stays at home and hears why, and arrives the next time',
  async (way, a, words) => {
    const build = vi.spyOn(AREAS[a] as AreaDef, 'build');
    build.mockRejectedValueOnce(new TypeError('Failed to fetch')).mockResolvedValue();
    const ends: unknown[] = [];
    for (let trip = 0; trip < 2; trip++) {
      useSpot(way);
      await vi.advanceTimersByTimeAsync(10_000);
      ends.push([inside.place?.area, game.state, said.includes(words)]);
      said.length = 0;
    }
    expect(ends).toEqual([
      [undefined, 'playing', true],
      [a, 'playing', false],
    ]);
  },
);
