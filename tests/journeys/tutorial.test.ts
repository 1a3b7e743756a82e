import { expect, test } from 'vitest';
import { device, type Kept } from './play';

const stand = (x: number, z: number) => (farm: Kept) => {
  farm.ppos.me = [x, z, 0, 0, 0, 0, 0];
};
const atBed = stand(-4, 3);

test.concurrent.each([
  ['a computer', false],
  ['a phone', true],
])(
  'a newcomer is led from his first bed to his first order, on %s, with breaks',
  async (_, phone) => {
    const { page, press, enter, leave, meanwhile, use, allWell } = await device({ phone });
    const card = (title: string) => page.locator('.tut-card:not([hidden])', { hasText: title });
    const tap = (where: string) => press(page.locator(where));
    const answer = (text: string) => press(page.locator('#tut-btn', { hasText: text }));

    await enter('Começar');
    await answer('Vamos lá!');
    await card('Pegue a enxada').waitFor();
    await tap('#slot0');
    await card('Are 2 quadrados').waitFor();
    await meanwhile((farm) => {
      farm.tiles = [[0, 4, 1, 'cenoura', 0, 0]]; // one of his two beds
      atBed(farm);
    });
    await tap('#slot0');
    await use(card('Pegue as sementes'));
    await tap('#slot4');
    await use(card('Pegue o regador'));
    await tap('#slot1');
    await use(card('Encha o regador no poço'));

    await meanwhile(stand(3, -4.15)); // at the well
    await use(card('Suas galinhas estão sem casa!'));
    await tap('#buildHud');
    await card('Escolha o galinheiro').waitFor();
    await tap('#build [data-place=galinheiro]');
    await card('Marque o lugar').waitFor();
    await tap('#placeOk');
    await card('Pegue o machado').waitFor(); // he still holds the watering can
    await tap('#slot2');
    await card('Corte árvores').waitFor();
    await meanwhile((farm) => {
      const [, type, x = 0, z = 0] = farm.sites[0] ?? [];
      expect(type).toBe('galinheiro');
      farm.wood = 40;
      stand(x, z)(farm);
    });
    await use(card('Os construtores estão trabalhando'));

    await meanwhile((farm) => {
      farm.savedAt -= 120_000; // it gets ready, and so do the plants
      farm.racao = 0;
      farm.tiles = farm.tiles.filter(([i]) => i);
      atBed(farm);
    });
    await card('Hora de colher!').waitFor();
    await use(card('Abra a mochila'));
    await tap('#bagHud');
    await tap('#bagClose');
    await card('Vamos ao mercado!').waitFor();

    await meanwhile((farm) => {
      expect(farm.buildings.map(([, type]) => type)).toEqual(['galinheiro']);
      for (const k in farm.seeds) farm.seeds[k] = 0;
      stand(0, 20.4)(farm); // at the stall
    });
    await use(card('Venda sua colheita'));
    await tap('#shopChoose [data-shopmode=sell]');
    await tap('#shop [data-sell=cenoura]');
    await card('Agora compre').waitFor();
    await tap('#shopTabs [data-shopmode=buy]');
    await tap('#shop [data-cat=fazenda]');
    await tap('#shop [data-buy]');
    await card('Boa compra!').waitFor();
    await tap('#shopClose');
    await answer('Pode vir!');
    await card('Pegue a espada').waitFor();

    await meanwhile((farm) => {
      expect(farm.racao).toBe(1);
      farm.t = 100; // the night is over
      farm.market.orders = [{ k: 'madeira', n: 5, coins: 40 }];
      stand(3.4, 21.6)(farm); // at the order board
    });
    await answer('Continuar jogando');
    await use(page.locator('#shop [data-order]'));
    await tap('#shop [data-order]');
    await page.getByText('recebeu o pedido! +40 moedas').waitFor();
    await leave();
    allWell();
  },
);
