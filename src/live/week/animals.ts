import { pointAbove } from '../../engine/core/points';
import { collectAnimal } from '../../farm/animals/collecting';
import { animalOf } from '../../farm/animals/kinds';
import { giveBonusItem, isLucky } from './luck';
import { SEM_EV } from './themes';

SEM_EV.bichos = {
  nome: 'Semana dos Bichos',
  ic: 'ovo',
  stats: ['produtos'],
  un: ['produto', 'produtos'],
  metas: [25, 80, 170],
  faz: 'Recolha ovo, leite, lã, mel e os outros produtos dos bichos.',
  bonus: () => 'Os bichos às vezes dão o produto em dobro.',
};

collectAnimal.wrap((inner) => (a) => {
  const { ready } = a;
  inner(a);
  if (ready && !a.ready && isLucky('bichos', 0.3)) {
    giveBonusItem(animalOf(a.type).prod, pointAbove(a.pos, 2.4), '+1 bônus da semana!');
  }
});
