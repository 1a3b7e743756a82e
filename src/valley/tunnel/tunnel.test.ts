import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { SAVED_SECTIONS } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { STEPS } from '../../engine/core/steps';
import { buildWorld } from '../../engine/world/build';
import { spotOf } from '../../engine/world/spots';
import { bag, newBag } from '../../farm/bag';
import { clearWorks, skipWorkTime, updateWorks, worksSection } from '../../farm/building/works';
import { moveTo } from '../../farm/doors';
import { toast } from '../../farm/page';
import { inside, player } from '../../farm/player';
import { useSpot } from '../../farm/use';
import { campOfertaDe } from '../../missions/chain/chain';
import { AREA, originOf, toInnerWorld } from '../../places/inner/areas';
import { markHeard } from '../../places/story/heard';
import { missaoPlaca, startMission, story } from '../../places/story/mission';
import { spotTarget } from '../../shell/controls/targets';
import { valeCollide } from '../area';
import { valeE, valeRioD } from '../shape';
import '../../missions';
import '..';
import { tunel, VALE_CUSTO, VALE_MOEDAS, valeObraComeca } from './tunnel';

const said: string[] = [];
toast.replace((text) => void said.push(text));
beforeAll(() => buildWorld());
beforeEach(() => {
  set(bag, newBag());
  set(game, { state: 'playing', coins: VALE_MOEDAS });
  markHeard('valePerto');
  inside.place = null;
  tunel.aberto = false;
  clearWorks();
  said.length = 0;
});

/** What the hint says of the tunnel. */
const hint = () => {
  const spot = spotOf('tunel');
  return spot && spotTarget(spot).sub;
};

test('the tunnel waits for its story, is paid once, and opens while nobody watches', () => {
  useSpot('tunel');
  expect([said.pop(), hint()]).toEqual([
    expect.stringContaining('Pedras enormes'),
    'Fechado por pedras',
  ]);
  story.missoesFeitas = ['bosque', 'rede', 'encomenda', 'capitao', 'ilha'];
  for (const n of [1, 2, 3, 4, 5]) story.missoesFeitas.push(`reparo${n}`);
  expect([campOfertaDe()?.id, missaoPlaca()?.label]).toEqual(['tunel', 'Tonico']);
  startMission('tunel', 0);
  player.pos.set(46, 0, -47);
  STEPS.vale?.(1);
  expect([story.missao?.step, hint()]).toEqual([1, 'Fechado por pedras: abra com uma obra']);

  expect(valeObraComeca()).toBe(false);
  const { madeira, ...rest } = VALE_CUSTO;
  bag.wood = madeira;
  set(bag.inv, rest);
  expect([valeObraComeca(), valeObraComeca()]).toEqual([true, true]);
  expect([game.coins, bag.wood, bag.inv.ferro]).toEqual([0, 0, 0]);
  expect(hint()).toBe('A obra está abrindo o túnel');
  const kept = worksSection.write();
  clearWorks();
  worksSection.load(kept, { fresh: false, raw: {} });
  useSpot('tunel');
  expect(said.pop()).toMatch(/faltam (8 h|7 h 59 min)/);
  skipWorkTime(9 * 3600);
  expect(tunel.aberto).toBe(false);
  updateWorks(0.1);
  expect([tunel.aberto, SAVED_SECTIONS.vale?.write()]).toEqual([true, { t: 1 }]);
  STEPS.vale?.(1);
  expect([story.missao?.step, missaoPlaca()?.label]).toEqual([2, 'Túnel do vale']);

  const went: unknown[] = [];
  const back = moveTo.replace((to) => void went.push(to?.area));
  for (const z of [-50, -51.7, -51.8]) {
    player.pos.z = z;
    STEPS.tunel?.(0.1);
  }
  back();
  expect(went).toEqual([AREA.vale]);
});

test('a walker keeps out of streams and sea, and crosses on bridges', () => {
  const o = originOf(AREA.vale);
  const walk = (x: number, z: number) => {
    const pos = toInnerWorld(AREA.vale, x, z);
    valeCollide(pos);
    return { x: pos.x - o.x, z: pos.z - o.z };
  };
  const wet = walk(-20, -19);
  expect(valeRioD(wet.x, wet.z)).toBeCloseTo(2.72, 1);
  const dry = walk(-32, -9);
  expect(Math.hypot(dry.x + 32, dry.z + 9)).toBeLessThan(0.1);
  const shore = walk(69, -50);
  expect(valeE(shore.x, shore.z)).toBeLessThan(0.97);
});
