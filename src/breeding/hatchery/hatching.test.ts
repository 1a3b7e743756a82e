import { beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { randomSource } from '../../engine/core/random';
import { setFields } from '../../engine/core/set';
import { addAnimal, animals, removeAnimal } from '../../farm/animals/animals';
import { waitingAnimalCounts } from '../../farm/animals/homes';
import { bag, newBag } from '../../farm/bag';
import { addBuilding, clearBuildings, relocateBuilding } from '../../farm/building/building';
import type { Building } from '../../farm/buildings';
import { toast } from '../../farm/page';
import { profile } from '../../shell/profile/profile';
import '..';
import { criaNome } from '../kinds';
import { BREEDING_ACTIONS } from '../requests';
import { chocDawn, chocFalta, chocPoe, chocSub, chocTira } from './hatching';

const messages: string[] = [];
toast.replace((text) => void messages.push(text));

let hatchery: Building;
beforeEach(() => {
  for (const a of [...animals]) removeAnimal(a);
  clearBuildings();
  waitingAnimalCounts.galinha = 0;
  messages.length = 0;
  setFields(bag, newBag());
  setFields(bag.inv, { ovo: 4, ovo_codorna: 9, cenoura: 5 });
  setFields(game, { timeOfDay: 0, state: 'playing' });
  profile.stats = {};
  hatchery = addBuilding('chocadeira', 0, 0);
});
const addRooster = () => setFields(addAnimal('galinha', 0, 0), { sex: 'm' });

test('a hatchery takes eggs if the farm has a male and the hatchery has room', () => {
  chocPoe(hatchery.id, 'ovo');
  addRooster();
  chocPoe(hatchery.id, 'cenoura');
  chocPoe(99, 'ovo');
  chocPoe(hatchery.id, 'ovo');
  chocPoe(hatchery.id, 'ovo', true);
  chocPoe(hatchery.id, 'ovo');
  setFields(addAnimal('codorna', 0, 0), { sex: 'm' });
  chocPoe(hatchery.id, 'ovo_codorna', true);
  chocPoe(hatchery.id, 'ovo_codorna');
  expect([bag.inv, hatchery.choc?.length]).toMatchObject([
    { ovo: 0, ovo_codorna: 7, cenoura: 5 },
    6,
  ]);
  expect(messages).toEqual([
    'Sem galo os ovos não chocam: compre um no mercado.',
    '1 ovo na chocadeira: 5 dias. Ficam trancados até o fim; nem todos chocam.',
    '3 ovos na chocadeira: 5 dias. Ficam trancados até o fim; nem todos chocam.',
    'Você não tem ovo.',
    '2 ovos na chocadeira: 4 dias. Ficam trancados até o fim; nem todos chocam.',
    'A chocadeira está cheia (6 ovos).',
  ]);
});

test('an egg hatches or fails at its last dawn, and the chick waits in the hatchery for a house', () => {
  const oldRooster = addRooster();
  chocPoe(hatchery.id, 'ovo', true);
  const [slot] = hatchery.choc ?? [];
  if (!slot) throw new Error('The hatchery has no egg.');
  const timesLeft = [0, 360, 719].map((timeOfDay) => {
    game.timeOfDay = timeOfDay;
    return chocFalta(slot);
  });
  expect(timesLeft).toEqual(['5d 0h', '4d 12h', '4d 1h']);
  removeAnimal(oldRooster);
  chocTira(hatchery.id, 0);
  expect(messages.pop()).toBe('Ainda chocando: faltam 4d 1h para saber se nasce.');
  hatchery = relocateBuilding(hatchery, 30, 0, 1); // the eggs move with the hatchery
  const randomDraws = [0.6, 0.7, 0.1, 0.66];
  randomSource.next = () => randomDraws.shift() ?? 0.9;
  const messagesAtDawn = Array.from({ length: 6 }, chocDawn).flat();
  expect(messagesAtDawn).toEqual([
    'Chocadeira: 2 filhotes nasceram · 2 ovos não chocaram. Passe lá para ver.',
  ]);
  expect([profile.stats.chocados, chocSub(hatchery)]).toEqual([2, '0 chocando · 4 para você ver']);

  messages.length = 0;
  chocTira(hatchery.id, 0);
  const henhouse = addBuilding('galinheiro', 0, 0);
  for (let i = 0; i < 7; i++) addAnimal('galinha', 0, 0, false, henhouse.id);
  chocTira(hatchery.id, 0);
  const [hen] = animals;
  if (hen) removeAnimal(hen);
  chocTira(hatchery.id, 0);
  expect([
    messages,
    criaNome(animals.at(-1) ?? oldRooster),
    animals.at(-1)?.daysUntilGrown,
  ]).toEqual([
    [
      'Você precisa de um galinheiro para o pintinho morar.',
      'Sem lugar: galinheiro cheio (máximo 7 bichos). O pintinho espera aqui.',
      'O pintinho foi para o galinheiro.',
    ],
    'Pintinho',
    2,
  ]);
  // a guest's request from before the first slot was emptied still finds the chick
  const otherHen = animals[0];
  if (otherHen) removeAnimal(otherHen);
  BREEDING_ACTIONS.tira?.({ op: 'tira', id: hatchery.id, n: 2, k: 'ovo:p', quem: 0, t: false });
  expect([
    animals.length,
    hatchery.choc?.map(({ hasHatched, hasFailed }) => [hasHatched, hasFailed]),
  ]).toEqual([
    7,
    [
      [false, true],
      [false, true],
    ],
  ]);
});
