import { pointAbove } from '../../engine/core/points';
import { collectAnimal } from '../../farm/animals/collecting';
import { animalOf } from '../../farm/animals/kinds';
import { giveBonusItem, winsBonusItem } from './bonus';
import { SEM_EV } from './themes';

SEM_EV.bichos = {
  name: 'Semana dos Bichos',
  icon: 'ovo',
  counters: ['produtos'],
  unitNames: ['produto', 'produtos'],
  goals: [25, 80, 170],
  taskText: 'Recolha ovo, leite, lã, mel e os outros produtos dos bichos.',
  bonusText: () => 'Os bichos às vezes dão o produto em dobro.',
};

collectAnimal.wrap((inner) => (animal) => {
  const { ready: hadProduct } = animal;
  inner(animal);
  if (hadProduct && !animal.ready && winsBonusItem('bichos', 0.3)) {
    giveBonusItem(
      animalOf(animal.type).product,
      pointAbove(animal.pos, 2.4),
      '+1 bônus da semana!',
    );
  }
});
