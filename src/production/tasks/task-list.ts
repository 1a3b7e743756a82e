import { game } from '../../engine/core/game';
import { capitalize } from '../../engine/core/texts';
import { LAND_TIERS, owned, playerLevel } from '../../engine/world/land';
import { animals } from '../../farm/animals/animals';
import { buildings, paths } from '../../farm/buildings';
import { buildLvl } from '../../farm/catalogue';
import { house } from '../../farm/house';
import type { CounterKey } from '../../farm/money';
import { workers } from '../../farm/workers/worker';

/**
 * A task: a goal for the player, with its reward. Its progress comes from `counter`, `incomeReason` or `currentAmount`.
 */
export interface TaskDef {
  /** icon key */
  icon: string;
  title: string;
  hint: () => string;
  /** the progress is the growth of this counter since the task was offered */
  counter?: CounterKey;
  /** the progress is the number of coins earned for this reason since the task was offered */
  incomeReason?: string;
  /** the progress is how much of something the farm has now */
  currentAmount?: () => number;
  goal: number;
  /** the reward: experience points and coins */
  xp: number;
  coins: number;
  /** true if the task is no longer offered */
  isRetired?: true;
}

const countBuildings = (type: string) => () =>
  buildings.filter((building) => building.type === type).length;
const countCows = () => animals.filter((animal) => animal.type === 'vaca').length;
const constantHint = (text: string) => () => text;
/** Hint that names the required level until the player has reached it. */
const hintFromLevel = (level: number, text: string) =>
  playerLevel() < level ? `Libera no nível ${level} · ${text}` : capitalize(text);

/**
 * The tasks in the order in which they are offered. Saved games store their indices: never move or remove a row. The
 * tasks 17 to 24 are defined in the modules that they are about, such as the mine.
 */
export const TAREFAS: TaskDef[] = [
  {
    icon: 'cenoura',
    title: 'Colha 5 plantas',
    counter: 'colheitas',
    goal: 5,
    xp: 15,
    coins: 20,
    hint: constantHint('Plante, regue e colha quando a planta começar a pular'),
  },
  {
    icon: 'ovo',
    title: 'Pegue 3 ovos',
    counter: 'produtos',
    goal: 3,
    xp: 15,
    coins: 20,
    hint: constantHint('Ponha ração no cocho e toque na galinha quando aparecer o ovo'),
  },
  {
    icon: 'moeda',
    title: 'Ganhe 100 moedas vendendo',
    incomeReason: 'vendas',
    goal: 100,
    xp: 20,
    coins: 0,
    hint: constantHint('Venda colheita, ovos e pratos no mercado'),
  },
  {
    icon: 'machado',
    title: 'Corte 8 árvores',
    counter: 'arvores',
    goal: 8,
    xp: 20,
    coins: 25,
    hint: constantHint('Use o machado nas árvores'),
  },
  {
    icon: 'picareta',
    title: 'Quebre 5 pedras',
    counter: 'pedras',
    goal: 5,
    xp: 20,
    coins: 25,
    hint: constantHint('Use a picareta nas pedras cinzas'),
  },
  {
    icon: 'b_espantalho',
    title: 'Construa um espantalho',
    currentAmount: countBuildings('espantalho'),
    goal: 1,
    xp: 25,
    coins: 30,
    hint: constantHint('No Construir. As assombrações não estragam as plantas perto dele'),
  },
  {
    icon: 'assombracao',
    title: 'Espante 6 assombrações',
    counter: 'gosmas',
    goal: 6,
    xp: 25,
    coins: 30,
    hint: constantHint(
      'Aparecem à noite: pegue a espada e ataque (a marcada em vermelho é a que leva o golpe)',
    ),
  },
  {
    icon: 'bolo',
    title: 'Cozinhe 2 pratos',
    counter: 'pratos',
    goal: 2,
    xp: 25,
    coins: 40,
    hint: constantHint('Use o fogão dentro de casa. Prato vale mais no mercado'),
  },
  {
    icon: 'poco',
    title: 'Melhore o poço',
    currentAmount: () => game.wellLevel - 1,
    goal: 1,
    xp: 30,
    coins: 40,
    isRetired: true,
    hint: constantHint('No Construir. Precisa de pedras e moedas'),
  },
  {
    icon: 'b_caminho',
    title: 'Faça 5 caminhos de pedra',
    currentAmount: () => paths.size,
    goal: 5,
    xp: 25,
    coins: 30,
    hint: constantHint('No Construir. Em cima do caminho você anda mais rápido'),
  },
  {
    icon: 'b_luminaria',
    title: 'Construa uma luminária',
    currentAmount: countBuildings('luminaria'),
    goal: 1,
    xp: 30,
    coins: 40,
    hint: () => hintFromLevel(buildLvl('luminaria'), 'no Construir. Ilumina o lugar à noite'),
  },
  {
    icon: 'vaca',
    title: 'Tenha uma vaca',
    currentAmount: countCows,
    goal: 1,
    xp: 40,
    coins: 60,
    hint: () =>
      playerLevel() < buildLvl('estabulo')
        ? `O estábulo libera no nível ${buildLvl('estabulo')} · depois compre a vaca no mercado`
        : 'Construa o estábulo e compre a vaca no mercado',
  },
  {
    icon: 'carne',
    title: 'Cace um cervo',
    counter: 'cervos',
    goal: 1,
    xp: 30,
    coins: 40,
    hint: constantHint('Fora da cerca. Depois tire a carne com o machado'),
  },
  {
    icon: 'b_casa_trab',
    title: 'Construa a casa dos trabalhadores',
    currentAmount: countBuildings('casa_trab'),
    goal: 1,
    xp: 40,
    coins: 60,
    hint: () => hintFromLevel(buildLvl('casa_trab'), 'depois dá para contratar ajudantes'),
  },
  {
    icon: 'w0',
    title: 'Contrate um trabalhador',
    currentAmount: () => workers.length,
    goal: 1,
    xp: 40,
    coins: 60,
    hint: constantHint('Toque na casa dos trabalhadores'),
  },
  {
    icon: 'terreno',
    title: 'Compre um terreno novo',
    currentAmount: () => owned.size - 1,
    goal: 1,
    xp: 60,
    coins: 100,
    hint: () => hintFromLevel(LAND_TIERS[0]?.level ?? 1, 'nas placas da cerca'),
  },
  {
    icon: 'martelo',
    title: 'Reforme a casa',
    currentAmount: () => house.lvl - 1,
    goal: 1,
    xp: 60,
    coins: 100,
    hint: constantHint('No Construir. A casa maior deixa a fazenda melhor'),
  },
];

/** Tasks that are offered after those in `TAREFAS`. They repeat, with a higher goal in each round. */
export const TAREFAS_EXTRA: {
  icon: string;
  title: (goalText: string) => string;
  hint: string;
  /** the counter whose growth is the progress */
  counter?: CounterKey;
  incomeReason?: string;
  /** goal in the first round */
  firstGoal: number;
}[] = [
  {
    icon: 'cenoura',
    title: (goalText) => `Colha ${goalText} plantas`,
    counter: 'colheitas',
    firstGoal: 10,
    hint: 'Mais canteiros = mais colheita',
  },
  {
    icon: 'ovo',
    title: (goalText) => `Pegue ${goalText} ovos ou leites`,
    counter: 'produtos',
    firstGoal: 5,
    hint: 'Ração no cocho todo dia',
  },
  {
    icon: 'assombracao',
    title: (goalText) => `Espante ${goalText} assombrações`,
    counter: 'gosmas',
    firstGoal: 8,
    hint: 'À noite, com a espada (segure para girar)',
  },
  {
    icon: 'machado',
    title: (goalText) => `Corte ${goalText} árvores`,
    counter: 'arvores',
    firstGoal: 10,
    hint: 'Use o machado',
  },
  {
    icon: 'bolo',
    title: (goalText) => `Cozinhe ${goalText} pratos`,
    counter: 'pratos',
    firstGoal: 3,
    hint: 'No fogão de casa',
  },
  {
    icon: 'moeda',
    title: (goalText) => `Ganhe ${goalText} moedas vendendo`,
    incomeReason: 'vendas',
    firstGoal: 300,
    hint: 'No mercado',
  },
];
