import { TAREFAS } from '../../production/tasks/task-list';
import { profile } from '../../shell/profile/profile';

TAREFAS[23] = {
  icon: 'b_casa_trab3',
  title: 'Ajude os moradores do porto',
  goal: 3,
  xp: 60,
  coins: 90,
  currentAmount: () => profile.stats.pedidos ?? 0,
  hint: () =>
    'No porto, todo dia um morador tem um pedido (o ! em cima da cabeça). Faça um por dia',
};
