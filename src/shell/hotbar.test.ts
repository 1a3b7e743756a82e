import { beforeEach, expect, test } from 'vitest';
import { game } from '../engine/core/game';
import { $ } from '../engine/core/page';
import { setFields } from '../engine/core/set';
import { bag, newBag } from '../farm/bag';
import { keyOf, toast } from '../farm/page';
import { player } from '../farm/player';
import { touch } from './controls/touch';
import {
  buildHotbar,
  firstSeedSlot,
  HOTBAR0,
  heldToolSection,
  hotbar,
  loadHotbar,
  remainingDurability,
  SLOTS,
  selectTool,
  slotCount,
  updateSlots,
} from './hotbar';

const messages: string[] = [];
toast.replace((text) => void messages.push(text));

beforeEach(() => {
  messages.length = 0;
  setFields(bag, newBag());
  setFields(player, { hp: 100, tool: 'machado' });
  game.maxBeds = 6;
  touch.on = false;
  loadHotbar();
});

test.each<[what: string, saved: unknown, seed: string | undefined, hotbar: (string | null)[]]>([
  ['no hotbar', undefined, undefined, HOTBAR0],
  ['no list', { 0: 'machado' }, undefined, HOTBAR0],
  [
    'a duplicate, invalid items, the former seed bag and an eighth slot',
    ['machado', 'machado', 'constructor', 'pedra', 'sementes', 7, 'torta', 'espada'],
    'milho',
    ['machado', null, null, null, 'sem_milho', null, 'torta'],
  ],
  [
    'the former seed bag without a crop',
    ['sementes'],
    'toString',
    ['sem_cenoura', ...Array(6).fill(null)],
  ],
])('a saved hotbar loads: %s', (_what, saved, savedSeed, expectedHotbar) => {
  loadHotbar(saved as string[], savedSeed);
  expect(hotbar).toEqual(expectedHotbar);
});

test("selecting a slot takes its tool, puts it away, eats its food, or tells the player why it can't", () => {
  selectTool(2, true);
  expect(player.tool).toBe('');
  selectTool(2, true);
  selectTool(2, true); // the second press of a double tap
  expect(player.tool).toBe('machado');

  loadHotbar([null, 'ovo', 'machado']);
  selectTool(0);
  selectTool(1);
  selectTool(9);
  expect(messages).toEqual([
    'Espaço vazio: abra a mochila e arraste um item para cá.',
    'Acabou: ovo.',
  ]);
  bag.inv.ovo = 2;
  player.hp = 20;
  selectTool(1, true);
  expect([bag.inv.ovo, player.hp, player.tool]).toEqual([1, 26, 'machado']);
});

test('after loading, the player holds the same tool as before if it is still in the hotbar, or none', () => {
  const farm = { isNew: false, savedData: {} };
  for (const [savedTool, expectedTool] of [
    ['regador', 'regador'],
    ['vara', 'machado'],
    ['', ''],
    [undefined, 'machado'],
  ] as const) {
    heldToolSection.load(savedTool, farm);
    expect(player.tool).toBe(expectedTool);
  }
  loadHotbar(['regador']);
  heldToolSection.load('vara', farm);
  expect(player.tool).toBe('');
});

test('texts name the key that selects an item, but not on touch screens', () => {
  expect([keyOf('machado'), keyOf('vara')]).toEqual([' (3)', '']);
  touch.on = true;
  expect(keyOf('machado')).toBe('');
});

test('the first seed slot is the first one that still has seeds', () => {
  setFields(bag.seeds, { cenoura: 0, milho: 2 });
  expect(firstSeedSlot()).toBe(5);
  bag.seeds.milho = 0;
  expect(firstSeedSlot()).toBe(4);
});

test('each slot shows its number and the state of its tool', () => {
  loadHotbar(['enxada', 'regador', 'espada', 'sem_cenoura', 'adubo', 'ovo', 'machado']);
  bag.inv.ovo = 3000;
  expect(SLOTS.map(slotCount)).toEqual(['0/6', '10/10', 'Nv 1', '6', '0', '3.000', '']);

  const restoreDurability = remainingDurability.replace((k) =>
    k === 'machado' ? 0.2 : k === 'espada' ? 0 : null,
  );
  buildHotbar();
  bag.water = 0;
  updateSlots();
  const slotClasses = SLOTS.map((_, i) => [...($(`slot${i}`)?.classList ?? [])].slice(1).join(' '));
  expect(slotClasses).toEqual(['', 'empty', 'broken', '', 'empty', 'food', 'on worn']);

  loadHotbar(['enxada', 'regador', 'ovo']);
  buildHotbar();
  updateSlots();
  restoreDurability();
  expect($('slot2')?.querySelector<HTMLElement>('.wear')?.hidden).toBe(true);
});
