import { playerLevel } from '../../engine/world/land';
import type { Building } from '../buildings';
import type { JobKey, Reason, Worker, WorkerTask } from './helper';

/** What a helper can be told to do. */
export interface JobDef {
  name: string;
  /** an icon's key */
  icon: string;
  /** the player's level from which it can be given */
  lvl: number;
  /** in a few words, and as a sentence after the name */
  desc: string;
  more: string;
  /** cares for animals */
  animal?: boolean;
  /** the kind of goods that it brings home */
  goods?: string;
  /** works by night and sleeps by day */
  night?: boolean;
  /** the day is off */
  off?: boolean;
  /** Finds the next task, or says why there is none. */
  pick?(w: Worker): WorkerTask | Reason;
  /** Leads the helper through his hours of work in its own way, without tasks. */
  run?(w: Worker, dt: number, house: Building): void;
  /** He has had enough, and stays in the house once he is there. */
  stays?(w: Worker): boolean;
  /** The place that it needs is part of the world; true if absent. */
  there?(): boolean;
  /** What the farm lacks for it, in two words; nothing when all is there. */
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

/** Every job by its key, in the order of the panel. */
export const JOB_INFO: Record<JobKey, JobDef> = rows;

export const isJob = (key: string): key is JobKey => Object.hasOwn(JOB_INFO, key);

/** The job of a saved game; animals once had one for each kind. */
export function jobFix(key: string): JobKey {
  if (['galinhas', 'vacas', 'ovelhas', 'porcos'].includes(key)) return 'animais';
  return isJob(key) ? key : 'agricultura';
}

/** The jobs that somebody can do, in the order of the panel. */
export const jobsThere = () =>
  (Object.keys(JOB_INFO) as JobKey[]).filter((job) => {
    const { off, run, pick, there } = JOB_INFO[job];
    return off || run || (pick && (there?.() ?? true));
  });

export const jobLocked = (job: JobKey) => playerLevel() < JOB_INFO[job].lvl;
