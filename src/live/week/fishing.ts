import { pointAbove } from '../../engine/core/points';
import { player } from '../../farm/player';
import { fish, fishPull } from '../../production/fishing/fishing';
import { giveBonusItem, winsBonusItem } from './bonus';
import { SEM_EV } from './themes';

SEM_EV.pesca = {
  name: 'Semana da Pesca',
  icon: 'tilapia',
  counters: ['peixes'],
  unitNames: ['peixe', 'peixes'],
  goals: [10, 30, 65],
  taskText: 'Pesque no lago ou no Vale do Outro Lado.',
  bonusText: () => 'Às vezes vêm 2 peixes de uma vez.',
};

fishPull.wrap((inner) => () => {
  const { fishKind, state: stateBefore } = fish;
  inner();
  if (fishKind && stateBefore === 'bite' && fish.state === 'got' && winsBonusItem('pesca', 0.3)) {
    giveBonusItem(fishKind, pointAbove(player.pos, 3.3), '+1 peixe · bônus da semana!');
  }
});
