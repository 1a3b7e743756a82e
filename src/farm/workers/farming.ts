import { pointAbove } from '../../engine/core/points';
import { burst } from '../../engine/effects/particles';
import { type CropKey, cropKeys } from '../../engine/world/crop-kinds';
import { WELL } from '../../engine/world/landmarks';
import { bag } from '../bag';
import { isRipe, plant, setWet, type Tile, tiles } from '../beds';
import { harvest } from '../field-work';
import { inSeason } from '../seasons';
import { playSoundsAt } from '../spatial-sound';
import { JOB_INFO } from './jobs';
import { distanceTo, findCheapestTarget, isTargetFree, TASKS } from './tasks';
import { BEDS_PER_WATERING_CAN } from './worker';
import type { NoTaskReason, TaskKind, Worker, WorkerTask } from './worker-types';

/** Returns the crop of this season that the farm has most seeds of, if any. */
function cropWithMostSeeds(): CropKey | undefined {
  let best: CropKey | undefined;
  for (const crop of cropKeys()) {
    if (bag.seeds[crop] > (best ? bag.seeds[best] : 0) && inSeason(crop)) best = crop;
  }
  return best;
}

/** True if the bed has a growing plant that needs water. */
const needsWater = ({ isTilled, wet: isWatered, crop }: Tile) =>
  isTilled && !isWatered && crop !== null && crop.stage < 3;

TASKS.colher = {
  onTheWayTexts: ['Indo colher', 'Colhendo'],
  workingTexts: ['Colhendo', 'Colhendo'],
  isPossible: (tile) => tile.isTilled && isRipe(tile) === true,
  finishAction: (tile) => {
    playSoundsAt(tile, 14, () => harvest(tile, true));
    return true;
  },
};
TASKS.regar = {
  onTheWayTexts: ['Indo regar', 'Regando'],
  workingTexts: ['Regando', 'Regando'],
  tool: 'regador',
  isPossible: (tile, worker) => needsWater(tile) && worker.water > 0,
  finishAction: (tile, worker) => {
    setWet(tile, true);
    worker.water--;
    burst(pointAbove(tile, 0.6), 0x6fb8e8, 8, 1.2, 2, 0.5);
    return true;
  },
};
TASKS.plantar = {
  onTheWayTexts: ['Indo plantar', 'Plantando'],
  workingTexts: ['Plantando', 'Plantando'],
  isPossible: (tile) => tile.isTilled && !tile.crop && cropWithMostSeeds() !== undefined,
  finishAction: (tile) => {
    const crop = cropWithMostSeeds();
    if (!crop) return true;
    bag.seeds[crop]--;
    plant(tile, crop);
    return true;
  },
};
TASKS.poco = {
  onTheWayTexts: ['Buscando água no poço', 'Buscando água'],
  tool: 'regador',
  isPossible: (_target, worker) => worker.job === 'agricultura',
  finishAction: (_target, worker) => {
    worker.water = BEDS_PER_WATERING_CAN;
    return true;
  },
};

/** Returns the kind of task that a bed needs next, if any. */
function nextTaskForBed(tile: Tile, worker: Worker, hasSeeds: boolean): TaskKind | null {
  if (!tile.isTilled) return null;
  if (isRipe(tile)) return 'colher';
  if (tile.crop) return !tile.wet && worker.water > 0 ? 'regar' : null;
  return hasSeeds ? 'plantar' : null;
}

/** Metres added to a bed's distance, so that workers harvest first (`colher`), then water, then plant. */
const EXTRA_DISTANCE_BY_TASK: Partial<Record<TaskKind, number>> = {
  colher: 0,
  regar: 4,
  plantar: 8,
};

JOB_INFO.agricultura.findTask = (worker): WorkerTask | NoTaskReason => {
  const hasSeeds = cropWithMostSeeds() !== undefined;
  const bed = findCheapestTarget(worker, tiles.values(), (tile) => {
    const kind = nextTaskForBed(tile, worker, hasSeeds);
    return kind ? distanceTo(worker, tile) + (EXTRA_DISTANCE_BY_TASK[kind] ?? 0) : Infinity;
  });
  if (bed) {
    const kind = nextTaskForBed(bed, worker, hasSeeds) as 'colher' | 'regar' | 'plantar';
    return { kind, target: bed, x: bed.x, z: bed.z, arrivalDistance: 1.05 };
  }
  const beds = [...tiles.values()].filter((tile) => tile.isTilled);
  const wellTarget = `poco:${worker.name}`;
  if (worker.water <= 0 && beds.some(needsWater) && isTargetFree(worker, wellTarget)) {
    return { kind: 'poco', target: wellTarget, x: WELL.x, z: WELL.z, arrivalDistance: 2.1 };
  }
  if (!beds.length) {
    return {
      status: 'Sem canteiros: are a terra com a enxada',
      shortStatus: 'Sem canteiros',
      idleLine: 'p_sem_canteiros',
      needsAttention: true,
    };
  }
  if (!hasSeeds && beds.some((tile) => !tile.crop)) {
    const hasOtherSeeds = cropKeys().some((crop) => bag.seeds[crop] > 0);
    return {
      status: `Sem sementes${hasOtherSeeds ? ' da estação' : ''}: compre no mercado`,
      shortStatus: 'Sem sementes',
      idleLine: 'p_sem_sementes',
      needsAttention: true,
    };
  }
  return {
    status: 'Tudo em dia na horta',
    shortStatus: 'Esperando crescer',
    idleLine: 'p_horta_ok',
  };
};
JOB_INFO.agricultura.whyNoWork = () => {
  for (const tile of tiles.values()) if (tile.isTilled) return '';
  return 'Sem canteiros';
};
