import { expect, test } from 'vitest';
import { address, openDevice } from './play';

test('offline the mine can’t be entered, and after an update the game offers to reload the page', async () => {
  const { page, startGameWith, changeSavedFarm, pressUseUntil } = await openDevice();
  const caveFile = /\/assets\/cave-/;
  await page.route(caveFile, (route) => route.abort());
  // the page itself opens, but other requests fail
  const pageRequest = (url: URL) => url.pathname === '/';
  await page.route(pageRequest, (route) =>
    route.request().isNavigationRequest() ? route.continue() : route.abort(),
  );
  await startGameWith('Começar');
  await changeSavedFarm((farm) => {
    farm.tut = -1; // tutorial completed
    farm.ppos.me = [46, -28.1, 0, 0, 0, 0, 0]; // in front of the mine
  });
  await pressUseUntil(page.getByText('A névoa fechou o caminho.'));

  await page.unroute(pageRequest); // the server can be reached again, but its files are those of a newer version
  await pressUseUntil(page.getByText('Abra o jogo de novo'));
  const savedFarm = await page.evaluate(() => localStorage.getItem('trv-save-3'));
  expect(JSON.parse(savedFarm ?? '{}').ppos.me.slice(0, 4)).toEqual([
    46,
    -28.1,
    expect.anything(),
    0,
  ]);
  await page.unroute(caveFile);
  await page.waitForTimeout(800); // a window that opened by itself ignores clicks at first
  const fileResponse = page.waitForResponse(caveFile); // requested because the player stands in front of the mine
  await page.getByRole('button', { name: 'Abrir de novo' }).click(); // reloads the page and continues the game
  expect((await fileResponse).ok()).toBe(true);
});

test('if a part of the game can’t be downloaded, the start screen says so, and the page reloads by itself', async () => {
  const { page, press } = await openDevice({ phone: true });
  const upperLayersFile = /\/assets\/upper-layers-/;
  await page.route(upperLayersFile, (route) => route.abort());
  await page.goto(address());
  await page.getByText('A fazenda não chegou inteira').waitFor();
  const pageReload = page.waitForEvent('load');
  await page.unroute(upperLayersFile);
  await pageReload;
  for (const button of ['Jogar sem conta', 'Começar', 'Começar a jogar']) {
    await press(page.getByText(button, { exact: true }));
  }
  await page.locator('#coins').waitFor();
});
