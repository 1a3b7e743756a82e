import { clamp } from '../../engine/core/maths';
import type { Point3D, Pos } from '../../engine/core/points';
import { countWithName } from '../../engine/core/texts';
import { burst } from '../../engine/effects/particles';
import { sfx } from '../../engine/sound/sfx';
import { isOwned } from '../../engine/world/land';
import { rockRadius, rocks } from '../../engine/world/rocks';
import { treeRadius, trees } from '../../engine/world/trees';
import { floatTextOnFarm } from '../news';
import { playSoundsAt } from '../spatial-sound';
import { damageRock, damageTree } from '../trees-and-rocks';
import { addToWorkerBag } from './goods';
import { JOB_INFO } from './jobs';
import { distanceTo, findCheapestTarget, TASKS } from './tasks';
import { doorSpot, workHouse } from './worker';
import type { NoTaskReason, Worker, WorkerTask } from './worker-types';

/** Maximum distance from the workers' house to trees, rocks and deer, in metres. */
const WORK_R = 50;

/** Returns the distance to the door of the workers' house, in metres; Infinity outside the work area (`WORK_R`). */
export function distanceToWorkHouse({ x, z }: Pos): number {
  const house = workHouse();
  if (!house) return Infinity;
  const door = doorSpot(house);
  const distance = Math.hypot(x - door.x, z - door.z);
  return distance <= WORK_R ? distance : Infinity;
}

/**
 * Rates a tree or rock for a worker, who chooses the one with the lowest result. Adds its distance to the worker and a
 * part of its distance to the workers' house. Returns Infinity if it is on the farm's land or too far from the house.
 */
const targetCost = (worker: Worker, target: Pos) => {
  const houseDistance = distanceToWorkHouse(target);
  return houseDistance < Infinity && !isOwned(target.x, target.z)
    ? distanceTo(worker, target) + 0.4 * houseDistance
    : Infinity;
};

/** Returns the point where chips fly: on the side of the worker. */
const chipOrigin = (worker: Worker, { x, z }: Pos, y: number): Point3D => ({
  x: x + clamp(worker.pos.x - x, -0.6, 0.6),
  y,
  z: z + clamp(worker.pos.z - z, -0.6, 0.6),
});

TASKS.cortar = {
  onTheWayTexts: ['Indo cortar uma árvore', 'Indo cortar'],
  workingTexts: ['Cortando árvore', 'Cortando lenha'],
  tool: 'machado',
  duration: () => 1.5,
  isPossible: (tree) => tree.stage === 'tree',
  finishAction: (tree, worker) => {
    const amount = damageTree(tree, 1, worker.pos);
    playSoundsAt(tree, 22, () => sfx.chop());
    burst(chipOrigin(worker, tree, 1), 0xc9a46a, 5, 2.5, 3, 0.4);
    if (!amount) return false;
    addToWorkerBag(worker, 'madeira', amount);
    playSoundsAt(tree, 30, () => sfx.timber());
    floatTextOnFarm(tree, 2, `+${countWithName(amount, 'madeira')}`, 'info');
    return true;
  },
};

JOB_INFO.madeira.findTask = (worker): WorkerTask | NoTaskReason => {
  const tree = findCheapestTarget(worker, trees, (candidate) =>
    candidate.stage === 'tree' && candidate.reach ? targetCost(worker, candidate) : Infinity,
  );
  if (tree) {
    return {
      kind: 'cortar',
      target: tree,
      x: tree.x,
      z: tree.z,
      arrivalDistance: treeRadius(tree) + 0.85,
    };
  }
  return {
    status: 'Sem árvore grande por perto: esperando crescer',
    shortStatus: 'Sem árvores',
    idleLine: 'p_sem_arvores',
    needsAttention: true,
  };
};

TASKS.quebrar = {
  onTheWayTexts: ['Indo quebrar uma pedra', 'Indo quebrar'],
  workingTexts: ['Quebrando pedra', 'Quebrando pedra'],
  tool: 'picareta',
  duration: () => 1.4,
  isPossible: (rock) => rock.stage === 'rock',
  finishAction: (rock, worker) => {
    const amount = damageRock(rock, 1);
    playSoundsAt(rock, 22, () => sfx.pick());
    burst(chipOrigin(worker, rock, 0.5), 0xb8b2a5, 6, 2.5, 3, 0.4);
    if (!amount) return false;
    addToWorkerBag(worker, 'pedra', amount);
    playSoundsAt(rock, 30, () => sfx.fall());
    floatTextOnFarm(rock, 1.2, `+${countWithName(amount, 'pedra')}`, 'info');
    return true;
  },
};

JOB_INFO.pedra.findTask = (worker): WorkerTask | NoTaskReason => {
  const rock = findCheapestTarget(worker, rocks, (candidate) =>
    candidate.stage === 'rock' ? targetCost(worker, candidate) : Infinity,
  );
  if (rock) {
    return {
      kind: 'quebrar',
      target: rock,
      x: rock.x,
      z: rock.z,
      arrivalDistance: rockRadius(rock) + 0.85,
    };
  }
  return {
    status: 'Sem pedra por perto: esperando voltar',
    shortStatus: 'Sem pedras',
    idleLine: 'p_sem_pedras',
    needsAttention: true,
  };
};
