import { expect, test } from 'vitest';
import { setFields } from '../../src/engine/core/set';
import { openDevice } from './play';

test('a player farms, sells and buys land, and the farm is saved in between', async () => {
  const { page, startGameWith, closeGame, changeSavedFarm, pressUseUntil, expectNoErrors } =
    await openDevice();
  /** Returns a locator for the number on a slot of the hotbar. It matches only while the number has that text. */
  const hotbarCount = (slot: number, text: string) =>
    page.locator(`#slot${slot} .count:text-is("${text}")`);

  await startGameWith('Começar');
  await changeSavedFarm((farm) => {
    farm.tut = -1; // tutorial completed
    farm.ppos.me = [-4, 3, 0, 0, 0, 0, 0]; // on free ground south of the house
  });
  await page.keyboard.press('1');
  await pressUseUntil(hotbarCount(0, '1/6'));
  await page.keyboard.press('5');
  await pressUseUntil(hotbarCount(4, '5'));
  await page.keyboard.press('2');
  await pressUseUntil(hotbarCount(1, '9/10'));

  await changeSavedFarm((farm) => {
    expect(farm.tiles).toHaveLength(1);
    expect(farm.tiles[0]?.slice(2, 4)).toEqual([1, 'cenoura']);
    expect(farm.seeds.cenoura).toBe(5);
    for (const tile of farm.tiles) tile[4] = 80; // ripe
  });
  await pressUseUntil(page.getByText('+1 cenoura'));

  await changeSavedFarm((farm) => {
    expect(farm.inv.cenoura).toBe(1);
    farm.ppos.me = [0, 20.4, 0, 0, 0, 0, 0]; // on the way to the market
  });
  await page.keyboard.press('e');
  await page.locator('#shopChoose [data-shopmode=sell]').click();
  await page.locator('#shop .go').click(); // sells the carrot even if an order needs it
  await page.keyboard.press('Escape');

  await changeSavedFarm((farm) => {
    expect(farm.coins).toBeGreaterThanOrEqual(65); // more if carrots have a better price today
    expect(farm.inv.cenoura).toBe(0);
    setFields(farm, { coins: 10000 });
    farm.profile.lvl = 11;
    farm.ppos.me = [15.5, 3.4, -Math.PI / 2, 0, 0, 0, 0]; // in front of the eastern land's sign
  });
  await page.keyboard.press('e');
  await page.locator('#landBuy').click();

  const farm = await closeGame();
  expect(farm.owned).toEqual(['0,0', '1,0']);
  expect(farm.coins).toBe(0);
  expectNoErrors();
});
