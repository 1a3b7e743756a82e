import { TAREFAS } from '../../production/tasks/task-list';
import { fence, fenceTop } from './fence';
import { fenceTier } from './piece';

TAREFAS[18] = {
  icon: 'portao',
  title: 'Coloque um portão',
  goal: 1,
  xp: 25,
  coins: 30,
  currentAmount: () => fence.gates.size,
  hint: () =>
    'Pegue o martelo (mochila) e toque numa abertura da cerca. Depois, toque no portão para abrir e fechar',
};
TAREFAS[20] = {
  icon: 'cerca2',
  title: 'Reforce um pedaço da cerca',
  goal: 1,
  xp: 50,
  coins: 80,
  currentAmount: () => (fenceTop() > 1 ? 1 : 0),
  hint: () =>
    `Com o martelo na mão, toque num pedaço da cerca · libera no nível ${fenceTier(2).requiredLevel} e pede cobre da mina`,
};
