import { pointAbove } from '../../engine/core/points';
import { player } from '../../farm/player';
import { fish, fishPull } from '../../production/fishing/fishing';
import { giveBonusItem, isLucky } from './luck';
import { SEM_EV } from './themes';

SEM_EV.pesca = {
  nome: 'Semana da Pesca',
  ic: 'tilapia',
  stats: ['peixes'],
  un: ['peixe', 'peixes'],
  metas: [10, 30, 65],
  faz: 'Pesque no lago ou no Vale do Outro Lado.',
  bonus: () => 'Às vezes vêm 2 peixes de uma vez.',
};

fishPull.wrap((inner) => () => {
  const { kind, st } = fish;
  inner();
  if (kind && st === 'bite' && fish.st === 'got' && isLucky('pesca', 0.3)) {
    giveBonusItem(kind, pointAbove(player.pos, 3.3), '+1 peixe · bônus da semana!');
  }
});
