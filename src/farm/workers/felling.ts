import { clamp } from '../../engine/core/maths';
import type { Point, Pos } from '../../engine/core/points';
import { count } from '../../engine/core/texts';
import { burst } from '../../engine/effects/particles';
import { sfx } from '../../engine/sound/sfx';
import { isOwned } from '../../engine/world/land';
import { rockRadius, rocks } from '../../engine/world/rocks';
import { treeRadius, trees } from '../../engine/world/trees';
import { soundsFrom } from '../hearing';
import { farmText } from '../news';
import { crack, cut } from '../woodwork';
import { load } from './goods';
import type { Reason, Worker, WorkerTask } from './helper';
import { JOB_INFO } from './jobs';
import { cheapest, far, TASKS } from './tasks';
import { doorOf, workHouse } from './worker';

/** Maximum distance from the workers' house to trees, rocks and deer, in metres. */
const WORK_R = 50;

/** Returns the distance to the door of the workers' house, in metres; Infinity beyond `WORK_R`. */
export function fromHome({ x, z }: Pos): number {
  const house = workHouse();
  if (!house) return Infinity;
  const door = doorOf(house);
  const d = Math.hypot(x - door.x, z - door.z);
  return d <= WORK_R ? d : Infinity;
}

/**
 * Returns the cost of a tree or rock: its distance to the worker, and partly that to the house. Infinity on the farm.
 */
const cost = (w: Worker, thing: Pos) => {
  const home = fromHome(thing);
  return home < Infinity && !isOwned(thing.x, thing.z) ? far(w, thing) + 0.4 * home : Infinity;
};

/** Returns the point where chips fly: on the side of the worker. */
const bite = (w: Worker, { x, z }: Pos, y: number): Point => ({
  x: x + clamp(w.pos.x - x, -0.6, 0.6),
  y,
  z: z + clamp(w.pos.z - z, -0.6, 0.6),
});

TASKS.cortar = {
  going: ['Indo cortar uma árvore', 'Indo cortar'],
  doing: ['Cortando árvore', 'Cortando lenha'],
  tool: 'machado',
  time: () => 1.5,
  valid: (tree) => tree.stage === 'tree',
  work: (tree, w) => {
    const got = cut(tree, 1, w.pos);
    soundsFrom(tree, 22, () => sfx.chop());
    burst(bite(w, tree, 1), 0xc9a46a, 5, 2.5, 3, 0.4);
    if (!got) return false;
    load(w, 'madeira', got);
    soundsFrom(tree, 30, () => sfx.timber());
    farmText(tree, 2, `+${count(got, 'madeira')}`, 'info');
    return true;
  },
};

JOB_INFO.madeira.pick = (w): WorkerTask | Reason => {
  const tree = cheapest(w, trees, (t) => (t.stage === 'tree' && t.reach ? cost(w, t) : Infinity));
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
  work: (rock, w) => {
    const got = crack(rock, 1);
    soundsFrom(rock, 22, () => sfx.pick());
    burst(bite(w, rock, 0.5), 0xb8b2a5, 6, 2.5, 3, 0.4);
    if (!got) return false;
    load(w, 'pedra', got);
    soundsFrom(rock, 30, () => sfx.fall());
    farmText(rock, 1.2, `+${count(got, 'pedra')}`, 'info');
    return true;
  },
};

JOB_INFO.pedra.pick = (w): WorkerTask | Reason => {
  const rock = cheapest(w, rocks, (k) => (k.stage === 'rock' ? cost(w, k) : Infinity));
  if (rock) {
    return { kind: 'quebrar', ref: rock, x: rock.x, z: rock.z, arrive: rockRadius(rock) + 0.85 };
  }
  return { status: 'Sem pedra por perto: esperando voltar', short: 'Sem pedras', warn: true };
};
