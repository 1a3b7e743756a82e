import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { FRAME_STEPS } from '../../engine/core/steps';
import { buildWorld } from '../../engine/world/build';
import { bag, newBag } from '../../farm/bag';
import { showWay } from '../../farm/building/placing';
import { inside, player } from '../../farm/player';
import { AREA, areaToWorld } from '../../places/inner/areas';
import { placeOfArea } from '../../places/inner/walk';
import { ores } from '../../places/mine/veins';
import { missaoPlaca, playerMissions, startMission } from '../../places/story/mission';
import { profile } from '../../shell/profile/profile';
import '../../places';
import '..';
import { aproxEntrega } from './heads';
import { campAreaAlvos } from './targets';

let shownWay: string | null = null;
showWay.replace((destination, name) => {
  shownWay = destination ? (name ?? '') : null;
});

beforeAll(() => buildWorld());
beforeEach(() => {
  setFields(bag, newBag());
  setFields(game, { state: 'playing' });
  profile.stats = {};
  inside.place = null;
  playerMissions.missoesFeitas = ['bosque', 'rede', 'encomenda'];
  startMission('capitao', 0);
});

test('the mission sign leads to the mine while ore is missing, then to the person who needs it', () => {
  bag.inv.ferro = 3;
  FRAME_STEPS.alvos?.(1);
  expect(missaoPlaca()?.text).toMatch(/3\/5.*0\/1.* · falta ferro e ouro: busque na mina$/);
  expect(aproxEntrega('porto:0')).toEqual({
    kind: 'espera',
    item: 'ferro',
    ownedCount: 3,
    neededCount: 6,
  });
  FRAME_STEPS.missões?.(1);
  setFields(bag.inv, { ferro: 5, ouro: 1 });
  FRAME_STEPS.missões?.(1);
  expect(shownWay).toBe('Barco para o porto');
  expect([missaoPlaca()?.label, aproxEntrega('porto:0')?.kind]).toEqual([shownWay, 'ok']);
});

test('in the mine, the arrow leads to the nearest vein of a missing ore, or to the stairs', () => {
  const targetNamesIn = (areaIndex: number) => {
    inside.place = placeOfArea(areaIndex);
    player.pos.set(areaToWorld(areaIndex, 0, 0).x, 0, areaToWorld(areaIndex, 0, 0).z);
    return campAreaAlvos().map(({ name }) => name);
  };
  const hasIron = (areaIndex: number) =>
    ores.some((o) => o.areaIndex === areaIndex && o.kind === 'ferro');
  expect(hasIron(AREA.nivel2)).toBe(true);
  expect(targetNamesIn(AREA.nivel2)).toEqual(['Minério de ferro']);
  for (const o of ores) if (o.areaIndex === AREA.nivel2 && o.kind !== 'pedra') o.stage = 'gone';
  expect(targetNamesIn(AREA.nivel2).join()).toMatch(/^(Descer: .*ouro.* mais fundo)?$/);
  for (const o of ores) o.stage = 'ore';
});
