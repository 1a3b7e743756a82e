import { playerLevel } from '../../engine/world/land';
import type { Building } from '../buildings';
import type { JobKey, Reason, Worker, WorkerTask } from './helper';

/** A job that workers can have. */
export interface JobDef {
  name: string;
  /** key of its icon */
  icon: string;
  /** level that the player needs to give this job */
  lvl: number;
  /** the job in a few words */
  desc: string;
  /** the full description, shown after the job's name */
  more: string;
  /** takes care of animals */
  animal?: boolean;
  /** kind of goods that the worker brings home */
  goods?: string;
  /** works at night and sleeps during the day */
  night?: boolean;
  /** has no work: a day off */
  off?: boolean;
  /** Returns the worker's next task, or the reason why there is none. */
  pick?(worker: Worker): WorkerTask | Reason;
  /** Replaces the tasks: simulates the worker for `dt` seconds of working time. */
  run?(worker: Worker, dt: number, house: Building): void;
  /** True if a worker in the house should stay there, even during working hours. */
  stays?(worker: Worker): boolean;
  /** True if the place where this work is done exists; always if absent. */
  there?(): boolean;
  /** Returns what the farm lacks for this job, in two words; '' if nothing. */
  need?(): string;
}

const rows = {
  agricultura: {
    name: 'Agricultura',
    icon: 'enxada',
    lvl: 1,
    desc: 'Colhe, rega e planta',
    more: 'colhe o que está pronto, rega e planta nos canteiros arados com as suas sementes da estação.',
  },
  animais: {
    name: 'Animais',
    icon: 'vaca',
    lvl: 9,
    desc: 'Ração e recolhe tudo',
    more: 'cuida de todos os bichos: põe ração nos cochos (galinheiro, estábulo, aprisco e chiqueiro) e recolhe ovos, leite, lã e trufas.',
    animal: true,
  },
  madeira: {
    name: 'Lenha',
    icon: 'machado',
    lvl: 10,
    desc: 'Corta árvore fora da cerca',
    more: 'corta árvores grandes fora da cerca e traz a madeira para a casa deles. O toco volta a crescer.',
    goods: 'madeira',
  },
  pedra: {
    name: 'Pedra',
    icon: 'picareta',
    lvl: 10,
    desc: 'Quebra pedra fora da cerca',
    more: 'quebra pedras fora da cerca e traz a pedra para a casa deles. As pedras voltam com o tempo.',
    goods: 'pedra',
  },
  mina: {
    name: 'Mina',
    icon: 'ferro',
    lvl: 12,
    desc: 'Cobre, ferro e ouro',
    more: 'entra na mina, passa um tempo lá dentro e volta com 3 minérios por viagem (cobre, ferro e às vezes ouro).',
    goods: 'minerio',
  },
  pesca: {
    name: 'Pesca',
    icon: 'vara',
    lvl: 11,
    desc: 'Pesca no lago',
    more: 'pesca no píer do lago e traz os peixes, 3 por viagem.',
    goods: 'peixe',
  },
  caca: {
    name: 'Caça',
    icon: 'carne',
    lvl: 13,
    desc: 'Cervo: carne e couro',
    more: 'caça cervos fora da cerca e traz carne e couro. Descansa um pouco depois de cada caçada.',
    goods: 'carne',
  },
  vigia: {
    name: 'Vigia',
    icon: 'lampiao',
    lvl: 12,
    desc: 'Ronda à noite e luta',
    more: 'trabalha de noite (20h às 6h) e dorme de dia: faz a ronda com lampião e facão e luta com as assombrações. Se apanhar demais, desmaia e volta na noite seguinte.',
    night: true,
  },
  folga: {
    name: 'Folga',
    icon: 'b_casa_trab',
    lvl: 1,
    desc: 'Descansa perto de casa',
    more: 'passa o dia descansando perto de casa (a refeição do dia é gasta mesmo assim).',
    off: true,
  },
} satisfies Record<string, JobDef>;

/** All jobs by key, in the order of the workers' panel. */
export const JOB_INFO: Record<JobKey, JobDef> = rows;

export const isJob = (key: string): key is JobKey => Object.hasOwn(JOB_INFO, key);

/** Returns a valid job for that of a saved game. Old games had a job for each kind of animal. */
export function jobFix(key: string): JobKey {
  if (['galinhas', 'vacas', 'ovelhas', 'porcos'].includes(key)) return 'animais';
  return isJob(key) ? key : 'agricultura';
}

/** Returns the jobs that can be given, in the order of the workers' panel. */
export const availableJobs = () =>
  (Object.keys(JOB_INFO) as JobKey[]).filter((job) => {
    const { off, run, pick, there } = JOB_INFO[job];
    return off || run || (pick && (there?.() ?? true));
  });

export const jobLocked = (job: JobKey) => playerLevel() < JOB_INFO[job].lvl;
