import { expect, test } from 'vitest';
import { address, device } from './play';

type Device = Awaited<ReturnType<typeof device>>;

const message = ({ page }: Device, text: string) =>
  page.locator('#homeMsg', { hasText: text }).waitFor();

/** Opens the game and makes an account, or signs in to one. */
async function signIn(who: Device, nick: string, isNew = false) {
  const { page, press } = who;
  await page.goto(address());
  await press(page.locator(isNew ? '#hwNew' : '#hwIn'));
  await page.locator('#hlNick').fill(nick);
  await page.locator('#hlPass').fill('segredo');
  await press(page.locator('#hlGo'));
  if (isNew) await press(page.getByText('Pronto!'));
  await page.locator('#modeOn').waitFor();
}

/** Goes on alone, until the farmer stands on his land. */
async function playAlone({ page, press }: Device) {
  await press(page.locator('#modeOff'));
  await page.waitForTimeout(400); // sooner, it would be a double press
  await press(page.locator('#play'));
  await page.locator('#hotbar').waitFor();
}

/** The farmer goes away from his door and tills before his feet, until that shows on his hotbar. */
async function till({ page }: Device) {
  const sign = page.locator('#slot0 .count:text-is("1/6")');
  await page.keyboard.press('1');
  for (let tries = 0; tries < 20 && !(await sign.isVisible()); tries++) {
    await page.keyboard.press('s', { delay: 300 });
    await page.mouse.click(640, 470);
    await page.waitForTimeout(700);
  }
  await sign.waitFor();
}

test('a farm follows its owner from device to device', async () => {
  const [home, away] = await Promise.all([device(), device()]);
  await signIn(home, 'Rosa', true);
  await playAlone(home);
  await home.page.evaluate(() => localStorage.setItem('trv-tut', '{"done":true}'));
  expect((await home.leave()).tiles).toHaveLength(0);

  await signIn(away, 'rosa');
  await message(away, 'Sua fazenda veio da nuvem.');
  await playAlone(away);
  await till(away);
  expect((await away.leave()).tiles).toHaveLength(1);

  await home.page.goto(address());
  await message(home, 'Fazenda atualizada com a da nuvem.');
  await home.press(home.page.locator('#homeAcct'));
  await home.press(home.page.getByText('Apagar minha conta'));
  await home.page.locator('#haPass').fill('segredo');
  await home.press(home.page.getByText('Apagar para sempre'));
  await message(home, 'Conta apagada.');
  expect((await home.leave()).tiles).toHaveLength(1);
  await away.page.goto(address());
  await message(away, 'Sua sessão expirou.');
  home.allWell();
});

test('two friends work on one farm, which is there again the next time', async () => {
  const [lia, davi] = await Promise.all([device(), device()]);
  await Promise.all([signIn(lia, 'Lia', true), signIn(davi, 'Davi', true)]);
  for (const { page, press } of [lia, davi]) await press(page.locator('#modeOn'));
  const open = async () => {
    await lia.press(lia.page.locator('#onMake'));
    await lia.press(lia.page.locator('#csGo'));
    await lia.page.locator('#netBox').waitFor();
  };
  await open();
  await davi.press(davi.page.locator('#onJoin'));
  await davi.press(davi.page.locator('#svList').getByText('Entrar'));
  await davi.page.locator('#netBox', { hasText: 'com Lia' }).waitFor();
  await lia.page.locator('#netBox', { hasText: 'com Davi' }).waitFor();
  await till(davi);
  await lia.page.locator('#slot0 .count:text-is("1/6")').waitFor();

  for (let twice = 0; twice < 2; twice++) await lia.press(lia.page.locator('#netLeave'));
  await davi.press(davi.page.getByText('Voltar ao início'));
  await davi.page.locator('#modeOn').waitFor();
  await lia.press(lia.page.locator('#modeOn'));
  await open();
  await lia.page.locator('#slot0 .count:text-is("1/6")').waitFor();
  // neither has a farm of his own by that
  for (const who of [lia, davi]) expect(await who.leave()).toEqual({});
  lia.allWell();
  davi.allWell();
});
