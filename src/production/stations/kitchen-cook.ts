import { workHours } from '../../farm/workers/day';
import { meals } from '../../farm/workers/kitchen';
import { NPC_ONLY } from './attendants';

// The cook of the workers' kitchen stands beside the fire, where the player can see them.
NPC_ONLY.cozinha = {
  workPlace: { x: 0.3, z: 0.1, yaw: 1.6, tool: 'ladle', workKind: 'stir', scale: 0.85 },
  isWorking: () => workHours() && meals() > 0,
  steamOffset: { dx: 0.15, dz: -0.1 },
};
