import { beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { randomSource } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { addAnimal, animals, removeAnimal } from '../../farm/animals/animals';
import { waiting } from '../../farm/animals/homes';
import { bag, newBag } from '../../farm/bag';
import { addBuilding, clearBuildings, relocateBuilding } from '../../farm/building/building';
import type { Building } from '../../farm/buildings';
import { toast } from '../../farm/page';
import { profile } from '../../shell/profile/profile';
import '..';
import { criaNome } from '../kinds';
import { CRIA_OPS } from '../requests';
import { chocDawn, chocFalta, chocPoe, chocSub, chocTira } from './hatching';

const said: string[] = [];
toast.replace((text) => void said.push(text));

let b: Building;
beforeEach(() => {
  for (const a of [...animals]) removeAnimal(a);
  clearBuildings();
  waiting.galinha = 0;
  said.length = 0;
  set(bag, newBag());
  set(bag.inv, { ovo: 4, ovo_codorna: 9, cenoura: 5 });
  set(game, { t: 0, state: 'playing' });
  profile.stats = {};
  b = addBuilding('chocadeira', 0, 0);
});
const rooster = () => set(addAnimal('galinha', 0, 0), { sx: 'm' });

test('eggs go in while there is a male and room', () => {
  chocPoe(b.id, 'ovo');
  rooster();
  chocPoe(b.id, 'cenoura');
  chocPoe(99, 'ovo');
  chocPoe(b.id, 'ovo');
  chocPoe(b.id, 'ovo', true);
  chocPoe(b.id, 'ovo');
  set(addAnimal('codorna', 0, 0), { sx: 'm' });
  chocPoe(b.id, 'ovo_codorna', true);
  chocPoe(b.id, 'ovo_codorna');
  expect([bag.inv, b.choc?.length]).toMatchObject([{ ovo: 0, ovo_codorna: 7, cenoura: 5 }, 6]);
  expect(said).toEqual([
    'Sem galo os ovos não chocam: compre um no mercado.',
    '1 ovo na chocadeira: 5 dias. Ficam trancados até o fim; nem todos chocam.',
    '3 ovos na chocadeira: 5 dias. Ficam trancados até o fim; nem todos chocam.',
    'Você não tem ovo.',
    '2 ovos na chocadeira: 4 dias. Ficam trancados até o fim; nem todos chocam.',
    'A chocadeira está cheia (6 ovos).',
  ]);
});

test('an egg is decided on its last dawn, and a chick waits for a home', () => {
  const cock = rooster();
  chocPoe(b.id, 'ovo', true);
  const [slot] = b.choc ?? [];
  if (!slot) throw new Error('An egg lies there.');
  const left = [0, 360, 719].map((t) => {
    game.t = t;
    return chocFalta(slot);
  });
  expect(left).toEqual(['5d 0h', '4d 12h', '4d 1h']);
  removeAnimal(cock);
  chocTira(b.id, 0);
  expect(said.pop()).toBe('Ainda chocando: faltam 4d 1h para saber se nasce.');
  b = relocateBuilding(b, 30, 0, 1); // the eggs come along
  const draws = [0.6, 0.7, 0.1, 0.66];
  randomSource.next = () => draws.shift() ?? 0.9;
  const news = Array.from({ length: 6 }, chocDawn).flat();
  expect(news).toEqual([
    'Chocadeira: 2 filhotes nasceram · 2 ovos não chocaram. Passe lá para ver.',
  ]);
  expect([profile.stats.chocados, chocSub(b)]).toEqual([2, '0 chocando · 4 para você ver']);

  said.length = 0;
  chocTira(b.id, 0);
  const coop = addBuilding('galinheiro', 0, 0);
  for (let n = 0; n < 7; n++) addAnimal('galinha', 0, 0, false, coop.id);
  chocTira(b.id, 0);
  const [hen] = animals;
  if (hen) removeAnimal(hen);
  chocTira(b.id, 0);
  expect([said, criaNome(animals.at(-1) ?? cock), animals.at(-1)?.bb]).toEqual([
    [
      'Você precisa de um galinheiro para o pintinho morar.',
      'Sem lugar: galinheiro cheio (máximo 7 bichos). O pintinho espera aqui.',
      'O pintinho foi para o galinheiro.',
    ],
    'Pintinho',
    2,
  ]);
  // a friend's press, made before the first place was emptied, still means the chick
  const other = animals[0];
  if (other) removeAnimal(other);
  CRIA_OPS.tira?.({ op: 'tira', id: b.id, n: 2, k: 'ovo:p', quem: 0, t: false });
  expect([animals.length, b.choc?.map(({ p, x }) => [p, x])]).toEqual([
    7,
    [
      [false, true],
      [false, true],
    ],
  ]);
});
