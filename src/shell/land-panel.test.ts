import { beforeEach, expect, test } from 'vitest';
import { game } from '../engine/core/game';
import { $ } from '../engine/core/page';
import { set } from '../engine/core/set';
import { LAND_TIERS, owned } from '../engine/world/land';
import { coopSend } from '../farm/deed';
import { closePanels } from '../farm/page';
import { openLand } from '../farm/use';
import { buyLand } from './land-panel';
import { profile } from './profile/profile';

beforeEach(() => {
  closePanels();
  owned.clear();
  owned.add('0,0');
  game.state = 'playing';
  set(profile, { lvl: 30, xp: 0, gasto: {} });
});

const [first, second] = LAND_TIERS as [
  { lvl: number; price: number },
  { lvl: number; price: number },
];
const button = () => $<HTMLButtonElement>('landBuy');

test('the panel offers the next land at its price, whichever sign it is', () => {
  game.coins = first.price + second.price - 40;
  openLand('-1,0');
  expect($('landTitle')?.textContent).toBe('Terreno oeste');
  button()?.click();
  expect([...owned]).toEqual(['0,0', '-1,0']);
  expect(game.coins).toBe(second.price - 40);
  expect(profile.gasto).toEqual({ terrenos: first.price });
  expect(game.state).toBe('playing');

  openLand('1,0');
  expect(button()?.disabled).toBe(true);
  expect(button()?.textContent).toBe('Faltam 40 moedas');
});

test('what is not for sale, too dear or too early is not bought', () => {
  game.coins = first.price;
  buyLand({ k: '1,-1' }); // touches the farm only at a corner
  buyLand({ k: '0,0' });
  buyLand({ k: 'constructor' });
  game.coins = first.price - 1;
  buyLand({ k: '1,0' });
  game.coins = first.price;
  profile.lvl = first.lvl - 1;
  buyLand({ k: '1,0' });
  expect([[...owned], game.coins]).toEqual([['0,0'], first.price]);

  openLand('1,0');
  expect(button()?.disabled).toBe(true);
  expect(button()?.textContent).toBe(`Libera no nível ${first.lvl}`);
});

test("a guest's purchase leaves the panel of the host as it is", () => {
  game.coins = first.price + second.price;
  openLand('1,0');
  const away = closePanels.replace(() => {}); // as while the host acts for a guest
  buyLand({ k: '-1,0' });
  away();
  button()?.click();
  expect([...owned]).toEqual(['0,0', '-1,0', '1,0']);
});

test('a guest asks for the land and changes nothing himself', () => {
  game.coins = first.price;
  const sent: unknown[] = [];
  const alone = coopSend.replace((a) => sent.push(a) > 0);
  openLand('1,0');
  button()?.click();
  alone();
  expect(sent).toEqual([{ a: 'land', k: '1,0' }]);
  expect([owned.size, game.coins, game.state]).toEqual([1, first.price, 'playing']);
});
