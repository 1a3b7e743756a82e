import { itemName } from '../../farm/items';
import { sellPrice } from '../../shell/market/trade';
import { semEstado } from './record';
import { SEM_EV, semPlanta } from './themes';

SEM_EV.colheita = {
  name: 'Semana da Colheita',
  icon: 'milho',
  counters: ['colheitas'],
  unitNames: ['colheita', 'colheitas'],
  goals: [40, 120, 260],
  taskText: 'Colha na horta e no pomar.',
  bonusText: (crop) => `${itemName(crop)} vale o DOBRO no mercado a semana toda.`,
  createRecordFields: (monday) => ({ planta: semPlanta(monday) }),
};

sellPrice.wrap((inner) => (item) => {
  const { planta: doubledCrop } = semEstado();
  return item === doubledCrop ? 2 * inner(item) : inner(item);
});
