import { beforeEach, expect, test } from 'vitest';
import { game } from '../engine/core/game';
import { $ } from '../engine/core/page';
import { set } from '../engine/core/set';
import { bag, newBag } from '../farm/bag';
import { clearTiles } from '../farm/beds';
import { housePlace } from '../farm/interior/room';
import { fullMoon } from '../farm/night';
import { toast } from '../farm/page';
import { inside, player } from '../farm/player';
import { rainStrength } from '../farm/weather';
import { bagView } from './backpack/detail';
import { touch } from './controls/touch';
import { buildHotbar, loadHotbar } from './hotbar';
import { hudFrame, updateHUD } from './hud';

const text = (id: string) => $(id)?.textContent?.trim();
const said: string[] = [];
toast.replace((line) => void said.push(line));

beforeEach(() => {
  said.length = 0;
  set(game, { state: 'playing', day: 1, t: 0, coins: 50 });
  set(player, { hp: 100, tool: 'machado' });
  set(bag, newBag());
  inside.place = null;
  touch.on = false;
  clearTiles();
  loadHotbar();
  buildHotbar();
});

test.each<[t: number, rain: number, full: boolean, clock: string, phase: string, ring: string]>([
  [0, 0, false, '06:00', 'Manhã', '175.9'],
  [270, 1, false, '13:00', 'Chuva', '88.0'],
  [270, 0, false, '13:00', 'Tarde', '88.0'],
  [500, 0, true, '18:50', 'Fim de tarde', '13.0'],
  [540, 1, false, '20:00', 'Noite', '175.9'],
  [630, 0, true, '01:00', 'Lua cheia', '88.0'],
])('the dial at %i s, rain %i, full moon %s', (t, rain, full, clock, phase, ring) => {
  const back = [rainStrength.replace(() => rain), fullMoon.replace(() => full)];
  game.t = t;
  updateHUD();
  expect([text('clock'), text('phase')]).toEqual([clock, phase]);
  expect($('dialProg')?.getAttribute('stroke-dashoffset')).toBe(ring);
  for (const undo of back) undo();
});

test('a frame in which nothing changed touches nothing on the page', () => {
  bag.inv.cenoura = 1;
  player.hp = 40;
  updateHUD();
  const seen = new MutationObserver(() => {});
  seen.observe(document.body, {
    attributes: true,
    characterData: true,
    childList: true,
    subtree: true,
  });
  updateHUD();
  expect(seen.takeRecords()).toEqual([]);
  game.coins = 1234;
  updateHUD();
  expect(seen.takeRecords()).toHaveLength(1);
  expect(text('coins')).toBe('1.234');
});

test('a press is answered in the next picture, what is counted within a tenth of a second', () => {
  const shows = () => [text('toolName'), $('slot2')?.classList.contains('on')];
  hudFrame(0.01);
  expect(shows()).toEqual(['3 · Machado', true]);
  player.tool = '';
  hudFrame(0.01);
  expect(shows()).toEqual(['Mãos livres', false]);
  game.coins = 52;
  for (let t = 0; t < 0.1; t += 0.02) hudFrame(0.02);
  expect(text('coins')).toBe('52');
});

test('the heart shows when it matters, and proposes food', () => {
  const heart = $('hpWrap');
  const looks = () => {
    updateHUD();
    return [heart?.hidden, heart?.classList.contains('can-eat')];
  };
  expect(looks()).toEqual([true, false]);
  game.t = 600;
  expect(looks()).toEqual([false, false]);
  player.hp = 40;
  expect(looks()).toEqual([false, false]);
  heart?.click();
  bag.inv.torta = 1;
  expect(looks()).toEqual([false, true]);
  heart?.click();
  expect(said).toEqual(['Sem comida na mochila. Colha algo ou cozinhe no fogão.']);
  expect([game.state, bagView.sel, bagView.cat]).toEqual(['panel', 'torta', 'pratos']);
});

test('the hand has a name', () => {
  const named = (tool: string) => {
    player.tool = tool;
    updateHUD();
    return text('toolName');
  };
  expect([named('machado'), named('adubo'), named('')]).toEqual([
    '3 · Machado',
    'Adubo',
    'Mãos livres',
  ]);
  inside.place = housePlace;
  updateHUD();
  expect($('toolName')?.hidden).toBe(true);
});
