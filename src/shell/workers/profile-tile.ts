import { plural } from '../../engine/core/texts';
import { workerSlots, workers } from '../../farm/workers/worker';
import { PROFILE_TILES } from '../profile/profile-panel';

PROFILE_TILES.push({
  icon: 'w0',
  label: 'Trabalhadores',
  count: () => workers.length,
  get max() {
    return workerSlots() ? workerSlots : undefined;
  },
  detail: () =>
    workerSlots()
      ? plural(Math.max(0, workerSlots() - workers.length), 'vaga livre', 'vagas livres')
      : 'Falta a casa deles',
});
