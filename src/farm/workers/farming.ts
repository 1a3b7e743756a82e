import { over } from '../../engine/core/points';
import { burst } from '../../engine/effects/particles';
import { type CropKey, cropKeys } from '../../engine/world/crop-kinds';
import { WELL } from '../../engine/world/landmarks';
import { bag } from '../bag';
import { isRipe, plant, setWet, type Tile, tiles } from '../beds';
import { harvest } from '../field-work';
import { soundsFrom } from '../hearing';
import { inSeason } from '../seasons';
import type { Reason, TaskKind, Worker, WorkerTask } from './helper';
import { JOB_INFO } from './jobs';
import { cheapest, far, isFree, TASKS } from './tasks';
import { WORKER_CAN } from './worker';

/** Returns the crop of this season that the farm has most seeds of, if any. */
function bestSeed(): CropKey | undefined {
  let best: CropKey | undefined;
  for (const k of cropKeys()) {
    if (bag.seeds[k] > (best ? bag.seeds[best] : 0) && inSeason(k)) best = k;
  }
  return best;
}

/** True if the bed has a growing plant that needs water. */
const thirsty = ({ soil, wet, crop }: Tile) => soil && !wet && crop !== null && crop.stage < 3;

TASKS.colher = {
  going: ['Indo colher', 'Colhendo'],
  doing: ['Colhendo', 'Colhendo'],
  valid: (tile) => tile.soil && isRipe(tile) === true,
  work: (tile) => {
    soundsFrom(tile, 14, () => harvest(tile, true));
    return true;
  },
};
TASKS.regar = {
  going: ['Indo regar', 'Regando'],
  doing: ['Regando', 'Regando'],
  tool: 'regador',
  valid: (tile, w) => thirsty(tile) && w.water > 0,
  work: (tile, w) => {
    setWet(tile, true);
    w.water--;
    burst(over(tile, 0.6), 0x6fb8e8, 8, 1.2, 2, 0.5);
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
  valid: (_ref, w) => w.job === 'agricultura',
  work: (_ref, w) => {
    w.water = WORKER_CAN;
    return true;
  },
};

/** Returns the kind of task that a bed needs next, if any. */
function wish(tile: Tile, w: Worker, seeds: boolean): TaskKind | null {
  if (!tile.soil) return null;
  if (isRipe(tile)) return 'colher';
  if (tile.crop) return !tile.wet && w.water > 0 ? 'regar' : null;
  return seeds ? 'plantar' : null;
}

/** Metres added to the distance of less urgent tasks, so that urgent ones come first. */
const LATER: Partial<Record<TaskKind, number>> = { colher: 0, regar: 4, plantar: 8 };

JOB_INFO.agricultura.pick = (w): WorkerTask | Reason => {
  const seeds = bestSeed() !== undefined;
  const bed = cheapest(w, tiles.values(), (tile) => {
    const kind = wish(tile, w, seeds);
    return kind ? far(w, tile) + (LATER[kind] ?? 0) : Infinity;
  });
  if (bed) {
    const kind = wish(bed, w, seeds) as 'colher' | 'regar' | 'plantar';
    return { kind, ref: bed, x: bed.x, z: bed.z, arrive: 1.05 };
  }
  const beds = [...tiles.values()].filter((t) => t.soil);
  const well = `poco:${w.name}`;
  if (w.water <= 0 && beds.some(thirsty) && isFree(w, well)) {
    return { kind: 'poco', ref: well, x: WELL.x, z: WELL.z, arrive: 2.1 };
  }
  if (!beds.length) {
    return {
      status: 'Sem canteiros: are a terra com a enxada',
      short: 'Sem canteiros',
      warn: true,
    };
  }
  if (!seeds && beds.some((t) => !t.crop)) {
    const others = cropKeys().some((k) => bag.seeds[k] > 0);
    return {
      status: `Sem sementes${others ? ' da estação' : ''}: compre no mercado`,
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
