import { playerLevel } from '../../engine/world/land';
import type { Building } from '../buildings';
import type { JobKey, NoTaskReason, Worker, WorkerTask } from './worker-types';

/** A job that workers can have. */
export interface JobDef {
  name: string;
  /** key of its icon */
  icon: string;
  /** level that the player needs to give this job */
  lvl: number;
  /** the job in a few words */
  description: string;
  /** the full description, shown after the job's name */
  fullDescription: string;
  /** true if the worker takes care of animals */
  caresForAnimals?: boolean;
  /** kind of goods that the worker brings home */
  goodsKind?: string;
  /** true if the worker works at night and sleeps during the day */
  worksAtNight?: boolean;
  /** true for a day off, without work */
  isDayOff?: boolean;
  /** Returns the worker's next task, or the reason why there is none. */
  findTask?(worker: Worker): WorkerTask | NoTaskReason;
  /** Used instead of `findTask` for a job without tasks, such as the night watch: simulates `dt` seconds of work. */
  simulate?(worker: Worker, dt: number, house: Building): void;
  /** True if a worker in the house should stay there, even during working hours. */
  staysInHouse?(worker: Worker): boolean;
  /** True if the place where this work is done exists; always if absent. */
  hasWorkplace?(): boolean;
  /** Returns in two words what the farm lacks for this job, such as "Sem canteiros"; '' if nothing. */
  whyNoWork?(): string;
}

const jobDefs = {
  agricultura: {
    name: 'Agricultura',
    icon: 'enxada',
    lvl: 1,
    description: 'Colhe, rega e planta',
    fullDescription:
      'colhe o que está pronto, rega e planta nos canteiros arados com as suas sementes da estação.',
  },
  animais: {
    name: 'Animais',
    icon: 'vaca',
    lvl: 9,
    description: 'Ração e recolhe tudo',
    fullDescription:
      'cuida de todos os bichos: põe ração nos cochos (galinheiro, estábulo, aprisco e chiqueiro) e recolhe ovos, leite, lã e trufas.',
    caresForAnimals: true,
  },
  madeira: {
    name: 'Lenha',
    icon: 'machado',
    lvl: 10,
    description: 'Corta árvore fora da cerca',
    fullDescription:
      'corta árvores grandes fora da cerca e traz a madeira para a casa deles. O toco volta a crescer.',
    goodsKind: 'madeira',
  },
  pedra: {
    name: 'Pedra',
    icon: 'picareta',
    lvl: 10,
    description: 'Quebra pedra fora da cerca',
    fullDescription:
      'quebra pedras fora da cerca e traz a pedra para a casa deles. As pedras voltam com o tempo.',
    goodsKind: 'pedra',
  },
  mina: {
    name: 'Mina',
    icon: 'ferro',
    lvl: 12,
    description: 'Cobre, ferro e ouro',
    fullDescription:
      'entra na mina, passa um tempo lá dentro e volta com 3 minérios por viagem (cobre, ferro e às vezes ouro).',
    goodsKind: 'minerio',
  },
  pesca: {
    name: 'Pesca',
    icon: 'vara',
    lvl: 11,
    description: 'Pesca no lago',
    fullDescription: 'pesca no píer do lago e traz os peixes, 3 por viagem.',
    goodsKind: 'peixe',
  },
  caca: {
    name: 'Caça',
    icon: 'carne',
    lvl: 13,
    description: 'Cervo: carne e couro',
    fullDescription:
      'caça cervos fora da cerca e traz carne e couro. Descansa um pouco depois de cada caçada.',
    goodsKind: 'carne',
  },
  vigia: {
    name: 'Vigia',
    icon: 'lampiao',
    lvl: 12,
    description: 'Ronda à noite e luta',
    fullDescription:
      'trabalha de noite (20h às 6h) e dorme de dia: faz a ronda com lampião e facão e luta com as assombrações. Se apanhar demais, desmaia e volta na noite seguinte.',
    worksAtNight: true,
  },
  folga: {
    name: 'Folga',
    icon: 'b_casa_trab',
    lvl: 1,
    description: 'Descansa perto de casa',
    fullDescription:
      'passa o dia descansando perto de casa (a refeição do dia é gasta mesmo assim).',
    isDayOff: true,
  },
} satisfies Record<string, JobDef>;

/** All jobs by key, in the order of the workers' panel. */
export const JOB_INFO: Record<JobKey, JobDef> = jobDefs;

export const isJob = (key: string): key is JobKey => Object.hasOwn(JOB_INFO, key);

/** Converts a job from a saved game to a valid one. Old games had a job for each kind of animal. */
export function jobFix(key: string): JobKey {
  if (['galinhas', 'vacas', 'ovelhas', 'porcos'].includes(key)) return 'animais';
  return isJob(key) ? key : 'agricultura';
}

/** Returns the jobs that can be given, in the order of the workers' panel. */
export const availableJobs = () =>
  (Object.keys(JOB_INFO) as JobKey[]).filter((job) => {
    const { isDayOff, simulate, findTask, hasWorkplace } = JOB_INFO[job];
    return isDayOff || simulate || (findTask && (hasWorkplace?.() ?? true));
  });

export const jobLocked = (job: JobKey) => playerLevel() < JOB_INFO[job].lvl;
