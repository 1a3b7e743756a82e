import { kitchenCook } from '../../farm/workers/kitchen';
import { NPC_ONLY } from './frame';

/** Seconds that the cook of the workers' kitchen still stirs. */
export const cooking = { t: 0 };

kitchenCook.answer((portions) => {
  cooking.t = Math.min(30, cooking.t + 1.6 * portions);
});

NPC_ONLY.cozinha = {
  npc: { x: 0.45, z: -0.15, yaw: 1.2, tool: 'ladle', anim: 'stir', scale: 0.85 },
  working: () => cooking.t > 0,
  at: { dx: 0.15, dz: -0.1 },
};

export function updateCook(dt: number): void {
  cooking.t = Math.max(0, cooking.t - dt);
}
