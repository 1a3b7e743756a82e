import { clamp } from '../../engine/core/maths';
import type { Point, Pos } from '../../engine/core/points';
import { count } from '../../engine/core/texts';
import { burst } from '../../engine/effects/particles';
import { sfx } from '../../engine/sound/sfx';
import { isOwned } from '../../engine/world/land';
import { rockRadius, rocks } from '../../engine/world/rocks';
import { treeRadius, trees } from '../../engine/world/trees';
import { playFrom } from '../hearing';
import { showFarmText } from '../news';
import { damageRock, damageTree } from '../woodwork';
import { giveGoods } from './goods';
import type { Reason, Worker, WorkerTask } from './helper';
import { JOB_INFO } from './jobs';
import { distanceTo, findCheapest, TASKS } from './tasks';
import { doorSpot, workHouse } from './worker';

/** Maximum distance from the workers' house to trees, rocks and deer, in metres. */
const WORK_R = 50;

/** Returns the distance to the door of the workers' house, in metres; Infinity beyond `WORK_R`. */
export function distanceToHouse({ x, z }: Pos): number {
  const house = workHouse();
  if (!house) return Infinity;
  const door = doorSpot(house);
  const distance = Math.hypot(x - door.x, z - door.z);
  return distance <= WORK_R ? distance : Infinity;
}

/**
 * Returns the cost of a tree or rock: its distance to the worker, and partly that to the house. Infinity on the farm.
 */
const cost = (worker: Worker, thing: Pos) => {
  const houseDistance = distanceToHouse(thing);
  return houseDistance < Infinity && !isOwned(thing.x, thing.z)
    ? distanceTo(worker, thing) + 0.4 * houseDistance
    : Infinity;
};

/** Returns the point where chips fly: on the side of the worker. */
const chipOrigin = (worker: Worker, { x, z }: Pos, y: number): Point => ({
  x: x + clamp(worker.pos.x - x, -0.6, 0.6),
  y,
  z: z + clamp(worker.pos.z - z, -0.6, 0.6),
});

TASKS.cortar = {
  going: ['Indo cortar uma árvore', 'Indo cortar'],
  doing: ['Cortando árvore', 'Cortando lenha'],
  tool: 'machado',
  time: () => 1.5,
  valid: (tree) => tree.stage === 'tree',
  work: (tree, worker) => {
    const amount = damageTree(tree, 1, worker.pos);
    playFrom(tree, 22, () => sfx.chop());
    burst(chipOrigin(worker, tree, 1), 0xc9a46a, 5, 2.5, 3, 0.4);
    if (!amount) return false;
    giveGoods(worker, 'madeira', amount);
    playFrom(tree, 30, () => sfx.timber());
    showFarmText(tree, 2, `+${count(amount, 'madeira')}`, 'info');
    return true;
  },
};

JOB_INFO.madeira.pick = (worker): WorkerTask | Reason => {
  const tree = findCheapest(worker, trees, (t) =>
    t.stage === 'tree' && t.reach ? cost(worker, t) : Infinity,
  );
  if (tree) {
    return { kind: 'cortar', ref: tree, x: tree.x, z: tree.z, arrive: treeRadius(tree) + 0.85 };
  }
  return {
    status: 'Sem árvore grande por perto: esperando crescer',
    short: 'Sem árvores',
    warn: true,
  };
};

TASKS.quebrar = {
  going: ['Indo quebrar uma pedra', 'Indo quebrar'],
  doing: ['Quebrando pedra', 'Quebrando pedra'],
  tool: 'picareta',
  time: () => 1.4,
  valid: (rock) => rock.stage === 'rock',
  work: (rock, worker) => {
    const amount = damageRock(rock, 1);
    playFrom(rock, 22, () => sfx.pick());
    burst(chipOrigin(worker, rock, 0.5), 0xb8b2a5, 6, 2.5, 3, 0.4);
    if (!amount) return false;
    giveGoods(worker, 'pedra', amount);
    playFrom(rock, 30, () => sfx.fall());
    showFarmText(rock, 1.2, `+${count(amount, 'pedra')}`, 'info');
    return true;
  },
};

JOB_INFO.pedra.pick = (worker): WorkerTask | Reason => {
  const rock = findCheapest(worker, rocks, (k) =>
    k.stage === 'rock' ? cost(worker, k) : Infinity,
  );
  if (rock) {
    return { kind: 'quebrar', ref: rock, x: rock.x, z: rock.z, arrive: rockRadius(rock) + 0.85 };
  }
  return { status: 'Sem pedra por perto: esperando voltar', short: 'Sem pedras', warn: true };
};
