import { expect, test } from 'vitest';
import { device, type Kept } from './play';

const stand = (x: number, z: number) => (farm: Kept) => {
  farm.ppos.me = [x, z, 0, 0, 0, 0, 0];
};

test.each([
  ['a computer', false],
  ['a phone', true],
])('a newcomer is led through his first farm, on %s, with breaks', async (_, phone) => {
  const { page, press, enter, leave, meanwhile, use, allWell } = await device({ phone });
  const card = (title: string) => page.locator('.tut-card:not([hidden])', { hasText: title });
  const slot = (i: number) => press(page.locator(`#slot${i}`));
  const bar = (text: string) => page.locator('.tut-bar', { hasText: text });
  const button = (text: string) => press(page.locator('#tut-btn', { hasText: text }));

  await enter('Começar');
  await button('Vamos lá!');
  await card('Pegue a enxada').waitFor();
  await slot(0);
  await card('Are 2 quadrados').waitFor();
  await meanwhile(stand(-4, 3));
  await slot(0);
  await use(bar('1/2'));
  await meanwhile(stand(-0.8, 3));
  await slot(0);
  await use(card('Pegue as sementes'));
  await slot(4);
  await use(bar('1/2'));
  await meanwhile(stand(-4, 3));
  await slot(4);
  await use(card('Pegue o regador'));
  await slot(1);
  await use(bar('1/2'));
  await meanwhile(stand(-0.8, 3));
  await slot(1);
  await use(card('Encha o regador no poço'));

  await meanwhile(stand(3, -4.15)); // at the well
  await use(card('Suas galinhas estão sem casa!'));
  await press(page.locator('#buildHud'));
  await card('Escolha o galinheiro').waitFor();
  await press(page.locator('#build [data-place=galinheiro]'));
  await card('Marque o lugar').waitFor();
  await press(page.locator('#placeOk'));
  await card('Corte árvores').waitFor();
  await meanwhile((farm) => {
    const site = farm.sites[0];
    expect(site).toBeTruthy();
    farm.wood = 30;
    stand(site?.x ?? 0, (site?.z ?? 0) + 3)(farm);
  });
  await use(card('Os construtores estão trabalhando'));
  await card('As galinhas chegaram!').waitFor({ timeout: 60_000 });
  await leave();
  allWell();
});
