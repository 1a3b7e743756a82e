import { pointAbove } from '../../engine/core/points';
import { burst } from '../../engine/effects/particles';
import { type CropKey, cropKeys } from '../../engine/world/crop-kinds';
import { WELL } from '../../engine/world/landmarks';
import { bag } from '../bag';
import { isRipe, plant, setWet, type Tile, tiles } from '../beds';
import { harvest } from '../field-work';
import { playFrom } from '../hearing';
import { inSeason } from '../seasons';
import type { Reason, TaskKind, Worker, WorkerTask } from './helper';
import { JOB_INFO } from './jobs';
import { distanceTo, findCheapest, isFree, TASKS } from './tasks';
import { WORKER_CAN } from './worker';

/** Returns the crop of this season that the farm has most seeds of, if any. */
function bestSeed(): CropKey | undefined {
  let best: CropKey | undefined;
  for (const crop of cropKeys()) {
    if (bag.seeds[crop] > (best ? bag.seeds[best] : 0) && inSeason(crop)) best = crop;
  }
  return best;
}

/** True if the bed has a growing plant that needs water. */
const needsWater = ({ soil, wet, crop }: Tile) => soil && !wet && crop !== null && crop.stage < 3;

TASKS.colher = {
  going: ['Indo colher', 'Colhendo'],
  doing: ['Colhendo', 'Colhendo'],
  valid: (tile) => tile.soil && isRipe(tile) === true,
  work: (tile) => {
    playFrom(tile, 14, () => harvest(tile, true));
    return true;
  },
};
TASKS.regar = {
  going: ['Indo regar', 'Regando'],
  doing: ['Regando', 'Regando'],
  tool: 'regador',
  valid: (tile, worker) => needsWater(tile) && worker.water > 0,
  work: (tile, worker) => {
    setWet(tile, true);
    worker.water--;
    burst(pointAbove(tile, 0.6), 0x6fb8e8, 8, 1.2, 2, 0.5);
    return true;
  },
};
TASKS.plantar = {
  going: ['Indo plantar', 'Plantando'],
  doing: ['Plantando', 'Plantando'],
  valid: (tile) => tile.soil && !tile.crop && bestSeed() !== undefined,
  work: (tile) => {
    const seed = bestSeed();
    if (!seed) return true;
    bag.seeds[seed]--;
    plant(tile, seed);
    return true;
  },
};
TASKS.poco = {
  going: ['Buscando água no poço', 'Buscando água'],
  tool: 'regador',
  valid: (_ref, worker) => worker.job === 'agricultura',
  work: (_ref, worker) => {
    worker.water = WORKER_CAN;
    return true;
  },
};

/** Returns the kind of task that a bed needs next, if any. */
function neededTask(tile: Tile, worker: Worker, hasSeeds: boolean): TaskKind | null {
  if (!tile.soil) return null;
  if (isRipe(tile)) return 'colher';
  if (tile.crop) return !tile.wet && worker.water > 0 ? 'regar' : null;
  return hasSeeds ? 'plantar' : null;
}

/** Metres added to the distance of less urgent tasks, so that urgent ones come first. */
const EXTRA_DISTANCE: Partial<Record<TaskKind, number>> = { colher: 0, regar: 4, plantar: 8 };

JOB_INFO.agricultura.pick = (worker): WorkerTask | Reason => {
  const hasSeeds = bestSeed() !== undefined;
  const bed = findCheapest(worker, tiles.values(), (tile) => {
    const kind = neededTask(tile, worker, hasSeeds);
    return kind ? distanceTo(worker, tile) + (EXTRA_DISTANCE[kind] ?? 0) : Infinity;
  });
  if (bed) {
    const kind = neededTask(bed, worker, hasSeeds) as 'colher' | 'regar' | 'plantar';
    return { kind, ref: bed, x: bed.x, z: bed.z, arrive: 1.05 };
  }
  const beds = [...tiles.values()].filter((t) => t.soil);
  const well = `poco:${worker.name}`;
  if (worker.water <= 0 && beds.some(needsWater) && isFree(worker, well)) {
    return { kind: 'poco', ref: well, x: WELL.x, z: WELL.z, arrive: 2.1 };
  }
  if (!beds.length) {
    return {
      status: 'Sem canteiros: are a terra com a enxada',
      short: 'Sem canteiros',
      warn: true,
    };
  }
  if (!hasSeeds && beds.some((t) => !t.crop)) {
    const hasOtherSeeds = cropKeys().some((k) => bag.seeds[k] > 0);
    return {
      status: `Sem sementes${hasOtherSeeds ? ' da estação' : ''}: compre no mercado`,
      short: 'Sem sementes',
      warn: true,
    };
  }
  return { status: 'Tudo em dia na horta', short: 'Esperando crescer' };
};
JOB_INFO.agricultura.need = () => {
  for (const tile of tiles.values()) if (tile.soil) return '';
  return 'Sem canteiros';
};
