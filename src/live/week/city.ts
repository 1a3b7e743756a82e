import { randomSource } from '../../engine/core/random';
import { RECIPES } from '../../farm/interior/recipes';
import { itemOf } from '../../farm/items';
import { marketUnlocked } from '../../production/market/known';
import { semRedondo, type WeekRecord } from './record';
import { SEM_EV } from './themes';

SEM_EV.encomenda = {
  nome: 'Encomenda da Cidade',
  ic: 'mural',
  stats: [],
  un: ['entrega', 'entregas'],
  metas: [1, 2, 3],
  faz: 'A cidade encomendou 3 coisas grandes. Junte e entregue aqui.',
  bonus: () => 'Cada entrega é um degrau. As 3 entregues: ouro!',
  fixed: true,
  begin: (_monday, f) => ({ enc: semEncomenda(f) }),
};

/** Returns three orders of the city, for large amounts of items that the farm can make. */
function semEncomenda(f: number): NonNullable<WeekRecord['enc']> {
  const pool = marketUnlocked(true)
    .filter((k) => itemOf(k)?.asked && !RECIPES[k])
    .map((k) => ({ k, at: randomSource.next() }))
    .sort((a, b) => a.at - b.at)
    .map(({ k }) => k);
  const keys = [...new Set([...pool.slice(0, 3), 'madeira', 'pedra', 'cenoura'])].slice(0, 3);
  return keys.map((k) => ({
    k,
    ok: false,
    n: semRedondo((itemOf(k)?.asked?.[1] ?? 10) * 4 * Math.max(0.6, f)),
  }));
}
