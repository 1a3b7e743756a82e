import { itemName } from '../../farm/items';
import { sellPrice } from '../../shell/market/trade';
import { semEstado } from './record';
import { SEM_EV, semPlanta } from './themes';

SEM_EV.colheita = {
  nome: 'Semana da Colheita',
  ic: 'milho',
  stats: ['colheitas'],
  un: ['colheita', 'colheitas'],
  metas: [40, 120, 260],
  faz: 'Colha na horta e no pomar.',
  bonus: (crop) => `${itemName(crop)} vale o DOBRO no mercado a semana toda.`,
  begin: (monday) => ({ planta: semPlanta(monday) }),
};

sellPrice.wrap((inner) => (k) => {
  const { planta } = semEstado();
  return k === planta ? 2 * inner(k) : inner(k);
});
