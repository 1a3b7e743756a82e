import { beforeEach, expect, test } from 'vitest';
import { game } from '../engine/core/game';
import { $ } from '../engine/core/page';
import { setFields } from '../engine/core/set';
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
import { updateHUD, updateHudEveryFrame } from './hud';

const textOf = (id: string) => $(id)?.textContent?.trim();
const messages: string[] = [];
toast.replace((line) => void messages.push(line));

beforeEach(() => {
  messages.length = 0;
  setFields(game, { state: 'playing', day: 1, timeOfDay: 0, coins: 50 });
  setFields(player, { hp: 100, tool: 'machado' });
  setFields(bag, newBag());
  inside.place = null;
  touch.on = false;
  clearTiles();
  loadHotbar();
  buildHotbar();
});

test.each<
  [
    time: number,
    rain: number,
    isFullMoon: boolean,
    clock: string,
    phase: string,
    ringOffset: string,
  ]
>([
  [0, 0, false, '06:00', 'Manhã', '175.9'],
  [270, 1, false, '13:00', 'Chuva', '88.0'],
  [270, 0, false, '13:00', 'Tarde', '88.0'],
  [500, 0, true, '18:50', 'Fim de tarde', '13.0'],
  [540, 1, false, '20:00', 'Noite', '175.9'],
  [630, 0, true, '01:00', 'Lua cheia', '88.0'],
])(
  'the clock at %i s, with rain %i and full moon %s',
  (time, rain, isFullMoon, clockText, phaseText, ringOffset) => {
    const restoreFunctions = [rainStrength.replace(() => rain), fullMoon.replace(() => isFullMoon)];
    game.timeOfDay = time;
    updateHUD();
    expect([textOf('clock'), textOf('phase')]).toEqual([clockText, phaseText]);
    expect($('dialProg')?.getAttribute('stroke-dashoffset')).toBe(ringOffset);
    for (const restore of restoreFunctions) restore();
  },
);

test('an update without any change writes nothing to the page', () => {
  bag.inv.cenoura = 1;
  player.hp = 40;
  updateHUD();
  const observer = new MutationObserver(() => {});
  observer.observe(document.body, {
    attributes: true,
    characterData: true,
    childList: true,
    subtree: true,
  });
  updateHUD();
  expect(observer.takeRecords()).toEqual([]);
  game.coins = 1234;
  updateHUD();
  expect(observer.takeRecords()).toHaveLength(1);
  expect(textOf('coins')).toBe('1.234');
});

test('another tool is shown in the next frame, another number of coins within a tenth of a second', () => {
  const toolDisplay = () => [textOf('toolName'), $('slot2')?.classList.contains('on')];
  updateHudEveryFrame(0.01);
  expect(toolDisplay()).toEqual(['3 · Machado', true]);
  player.tool = '';
  updateHudEveryFrame(0.01);
  expect(toolDisplay()).toEqual(['Mãos livres', false]);
  game.coins = 52;
  for (let time = 0; time < 0.1; time += 0.02) updateHudEveryFrame(0.02);
  expect(textOf('coins')).toBe('52');
});

test('the heart is shown at night or if the player is hurt, and opens the best food', () => {
  const heartButton = $('hpWrap');
  const heartState = () => {
    updateHUD();
    return [heartButton?.hidden, heartButton?.classList.contains('can-eat')];
  };
  expect(heartState()).toEqual([true, false]);
  game.timeOfDay = 600;
  expect(heartState()).toEqual([false, false]);
  player.hp = 40;
  expect(heartState()).toEqual([false, false]);
  heartButton?.click();
  bag.inv.torta = 1;
  expect(heartState()).toEqual([false, true]);
  heartButton?.click();
  expect(messages).toEqual(['Sem comida na mochila. Colha algo ou cozinhe no fogão.']);
  expect([game.state, bagView.selectedItem, bagView.category]).toEqual([
    'panel',
    'torta',
    'pratos',
  ]);
});

test('the name of the held tool is shown outdoors', () => {
  const labelOfTool = (tool: string) => {
    player.tool = tool;
    updateHUD();
    return textOf('toolName');
  };
  expect([labelOfTool('machado'), labelOfTool('adubo'), labelOfTool('')]).toEqual([
    '3 · Machado',
    'Adubo',
    'Mãos livres',
  ]);
  inside.place = housePlace;
  updateHUD();
  expect($('toolName')?.hidden).toBe(true);
});
