import { randomSource } from '../../engine/core/random';
import { RECIPES } from '../../farm/interior/recipes';
import { itemDefOf } from '../../farm/items';
import { marketUnlocked } from '../../production/market/producible-items';
import { semRedondo, type WeekRecord } from './record';
import { SEM_EV } from './themes';

SEM_EV.encomenda = {
  name: 'Encomenda da Cidade',
  icon: 'mural',
  counters: [],
  unitNames: ['entrega', 'entregas'],
  goals: [1, 2, 3],
  taskText: 'A cidade encomendou 3 coisas grandes. Junte e entregue aqui.',
  bonusText: () => 'Cada entrega é um degrau. As 3 entregues: ouro!',
  hasFixedGoals: true,
  createRecordFields: (_monday, difficulty) => ({ enc: semEncomenda(difficulty) }),
};

/** Returns three orders that the city places: large amounts of items that the farm produces without a recipe. */
function semEncomenda(difficulty: number): NonNullable<WeekRecord['enc']> {
  const possibleItems = marketUnlocked(true)
    .filter((item) => itemDefOf(item)?.orderAmountRange && !RECIPES[item])
    .map((item) => ({ item, sortKey: randomSource.next() }))
    .sort((a, b) => a.sortKey - b.sortKey)
    .map(({ item }) => item);
  const requestedItems = [
    ...new Set([...possibleItems.slice(0, 3), 'madeira', 'pedra', 'cenoura']),
  ].slice(0, 3);
  return requestedItems.map((item) => ({
    k: item,
    ok: false,
    n: semRedondo((itemDefOf(item)?.orderAmountRange?.[1] ?? 10) * 4 * Math.max(0.6, difficulty)),
  }));
}
