import { expect, test } from 'vitest';
import { openDevice, type SavedFarm } from './play';

/** Returns a change of the saved farm that puts the player at that position. */
const standAt = (x: number, z: number) => (farm: SavedFarm) => {
  farm.ppos.me = [x, z, 0, 0, 0, 0, 0];
};
/** Puts the player on free ground, where the tutorial's first bed is tilled. */
const standAtBed = standAt(-4, 3);

test.concurrent.each([
  ['a computer', false],
  ['a phone', true],
])(
  'the tutorial leads from the first bed to the first order, on %s, even if the game is closed in between',
  async (_, phone) => {
    const {
      page,
      press,
      startGameWith,
      closeGame,
      changeSavedFarm,
      pressUseUntil,
      expectNoErrors,
    } = await openDevice({ phone });
    const card = (title: string) => page.locator('.tut-card:not([hidden])', { hasText: title });
    const tapElement = (selector: string) => press(page.locator(selector));
    const pressTutorialButton = (text: string) =>
      press(page.locator('#tut-btn', { hasText: text }));

    await startGameWith('Começar');
    await pressTutorialButton('Vamos lá!');
    await card('Pegue a enxada').waitFor();
    await tapElement('#slot0');
    await card('Are 2 quadrados').waitFor();
    await changeSavedFarm((farm) => {
      farm.tiles = [[0, 4, 1, 'cenoura', 0, 0]]; // one of the two beds that the lesson asks for
      standAtBed(farm);
    });
    await tapElement('#slot0');
    await pressUseUntil(card('Pegue as sementes'));
    await tapElement('#slot4');
    await pressUseUntil(card('Pegue o regador'));
    await tapElement('#slot1');
    await pressUseUntil(card('Encha o regador no poço'));

    await changeSavedFarm(standAt(3, -4.15)); // at the well
    await pressUseUntil(card('Suas galinhas estão sem casa!'));
    await tapElement('#buildHud');
    await card('Escolha o galinheiro').waitFor();
    await tapElement('#build [data-place=galinheiro]');
    await card('Marque o lugar').waitFor();
    await tapElement('#placeOk');
    await card('Pegue o machado').waitFor(); // the player still holds the watering can
    await tapElement('#slot2');
    await card('Corte árvores').waitFor();
    await changeSavedFarm((farm) => {
      const [, type, x = 0, z = 0] = farm.sites[0] ?? [];
      expect(type).toBe('galinheiro');
      farm.wood = 40;
      standAt(x, z)(farm);
    });
    await pressUseUntil(card('Os construtores estão trabalhando'));

    await changeSavedFarm((farm) => {
      farm.savedAt -= 120_000; // long enough to complete the building and ripen the plants
      farm.racao = 0;
      farm.tiles = farm.tiles.filter(([i]) => i); // removes the bed that this test has added at column 0
      standAtBed(farm);
    });
    await card('Hora de colher!').waitFor();
    await pressUseUntil(card('Abra a mochila'));
    await tapElement('#bagHud');
    await tapElement('#bagClose');
    await card('Vamos ao mercado!').waitFor();

    await changeSavedFarm((farm) => {
      expect(farm.buildings.map(([, type]) => type)).toEqual(['galinheiro']);
      for (const cropKey in farm.seeds) farm.seeds[cropKey] = 0;
      standAt(0, 20.4)(farm); // at the stall
    });
    await pressUseUntil(card('Venda sua colheita'));
    await tapElement('#shopChoose [data-shopmode=sell]');
    await tapElement('#shop [data-sell=cenoura]');
    await card('Agora compre').waitFor();
    await tapElement('#shopTabs [data-shopmode=buy]');
    await tapElement('#shop [data-cat=fazenda]');
    await tapElement('#shop [data-buy]');
    await card('Boa compra!').waitFor();
    await tapElement('#shopClose');
    await pressTutorialButton('Pode vir!');
    await card('Pegue a espada').waitFor();

    await changeSavedFarm((farm) => {
      expect(farm.racao).toBe(1);
      farm.t = 100; // skips the night
      farm.market.orders = [{ k: 'madeira', n: 5, coins: 40 }];
      standAt(3.4, 21.6)(farm); // at the order board
    });
    await pressTutorialButton('Continuar jogando');
    await pressUseUntil(page.locator('#shop [data-order]'));
    await tapElement('#shop [data-order]');
    await page.getByText('recebeu o pedido! +40 moedas').waitFor();
    await closeGame();
    expectNoErrors();
  },
);
