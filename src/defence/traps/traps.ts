import { FRAME_STEPS } from '../../engine/core/steps';
import { beingMoved } from '../../farm/building/placement-rules';
import { type Building, buildings } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { multiplayerRole } from '../../farm/deed';
import { beastPose } from '../../farm/haunts/animation';
import { isAlive, slimes } from '../../farm/haunts/haunt';
import { TAREFAS } from '../../production/tasks/task-list';
import { type TrapKind, trapOf } from './trap';

/** Updates all traps for one frame. A guest's device doesn't: it receives the result from the host. */
export function trapsFrame(dt: number): void {
  if (multiplayerRole() === 'guest') return;
  for (const haunt of slimes) {
    if (!isAlive(haunt)) continue;
    if (haunt.stunTime <= 0) haunt.holdingTrap = null;
    haunt.trapSpeedFactor = 1;
    haunt.catchDelay = Math.max(0, (haunt.catchDelay ?? 0) - dt);
    haunt.trapTextDelay = Math.max(0, (haunt.trapTextDelay ?? 0) - dt);
  }
  for (const building of [...buildings]) {
    // a trap that the player is moving has no effect
    const trap = building === beingMoved.building ? undefined : trapOf(building);
    if (trap) runTrap(building, trap, dt);
  }
}

function runTrap(building: Building, { affectHaunt }: TrapKind, dt: number) {
  for (const haunt of slimes) {
    if (
      isAlive(haunt) &&
      affectHaunt(
        building,
        haunt,
        Math.hypot(haunt.pos.x - building.x, haunt.pos.z - building.z),
        dt,
      )
    )
      return;
  }
}
FRAME_STEPS.armadilhas = trapsFrame;

/** Depth in metres to which a haunt (night creature) sinks into the ground while a trap holds it. */
const SINK_DEPTH = 0.5;
beastPose.after((_result, { holdingTrap, stunTime }, { root }) => {
  if (holdingTrap && stunTime > 0) root.position.y -= SINK_DEPTH;
});

TAREFAS[24] = {
  icon: 'b_arm_buraco',
  title: 'Monte uma armadilha',
  goal: 1,
  xp: 35,
  coins: 50,
  currentAmount: () => (buildings.some(trapOf) ? 1 : 0),
  hint: () =>
    `No Construir > Armadilhas · libera no nível ${BUILDS.arm_estacas?.requiredLevel}. Pode ficar fora da cerca`,
};
