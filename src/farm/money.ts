import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { integer } from '../engine/core/schemas';
import { fieldSection } from '../engine/core/section';
import { defineSyncedState, STATES_BY_MESSAGE_KEY } from './shared';

/** Texts for a reason for which players earn or spend coins. */
interface MoneyReasonTexts {
  /** text in a shared farm's ledger; the key itself if absent */
  ledger?: string;
  /** label of the reason's row in the profile, which adds up reasons without a label as "Outros" */
  profile?: string;
}
/** All reasons. Saved games contain the keys. */
const REASONS = {
  vendas: { ledger: 'Vendeu', profile: 'Vendas no mercado' },
  gosmas: { ledger: 'Espantou assombração', profile: 'Assombrações espantadas' },
  tarefas: { ledger: 'Tarefa', profile: 'Tarefas concluídas' },
  pedidos: { ledger: 'Pedido do mural', profile: 'Pedidos entregues' },
  criacao: { ledger: 'Vendeu animal', profile: 'Venda de animais' },
  presente: { ledger: 'Presente', profile: 'Presentes' },
  'Presente do dia': { profile: 'Presente do dia' },
  'Evento da semana': { profile: 'Evento da semana' },
  missões: { ledger: 'Missão' },
  porto: { ledger: 'Vendeu no porto' },
  vale: { ledger: 'Vendeu no vale' },
  vizinhos: { ledger: 'Vizinhos' },
  caderno: { ledger: 'Caderno' },
  Loja: {},
  mercado: { ledger: 'Comprou no mercado', profile: 'Compras no mercado' },
  obras: { ledger: 'Obra', profile: 'Construções' },
  melhorias: { ledger: 'Melhoria', profile: 'Melhorias' },
  terrenos: { ledger: 'Comprou terreno', profile: 'Terrenos' },
  trabalhadores: { ledger: 'Trabalhadores', profile: 'Contratar trabalhadores' },
  perdas: { ledger: 'Perdeu', profile: 'Perdido ao desmaiar' },
  flechas: { ledger: 'Comprou', profile: 'Flechas' },
  ferramentas: { ledger: 'Ferramentas' },
  construir: { ledger: 'Obra' },
  'Acelerar obra': {},
  'Abrir o túnel': {},
} satisfies Record<string, MoneyReasonTexts>;
export type MoneyReason = keyof typeof REASONS;
/** The same table for keys from saved games, which it may lack. */
export const MONEY_REASONS: Record<string, MoneyReasonTexts> = REASONS;

/** Gives the player coins. `_reason` and `_item`, which was sold, are for the ledger. */
export const earn = hook((coins: number, _reason: MoneyReason, _item?: string): void => {
  if (coins > 0) game.coins += coins;
});

/**
 * Takes coins from the player. Callers first check that there are enough. `_reason` and `_item`, which was bought, are
 * for the ledger.
 */
export const spend = hook((coins: number, _reason: MoneyReason, _item?: string): void => {
  if (coins > 0) game.coins -= coins;
});

/** Gives back coins that the player spent for the given reason. */
export const refund = hook((coins: number, _reason: MoneyReason): void => {
  if (coins > 0) game.coins += coins;
});

/** Counters of what the player has done, such as felled trees. Modules of upper layers declare their own. */
export interface Counters {
  /** felled trees */
  arvores: number;
  /** killed deer */
  cervos: number;
  /** harvests of crops and fruit trees */
  colheitas: number;
  /** defeated haunts (night creatures), except werewolves */
  gosmas: number;
  /** animals that haunts (night creatures) have carried away */
  levados: number;
  /** finished buildings and renovations */
  obras: number;
  /** broken rocks */
  pedras: number;
  /** cooked portions */
  pratos: number;
  /** products collected from animals and beehives */
  produtos: number;
  /** defeated werewolves */
  rainhas: number;
}
export type CounterKey = keyof Counters;

/** Increases a counter and gives the player experience. */
export const reward = hook((_counter: CounterKey, _xp: number, _count?: number): void => {});

/** Gives the player experience points. */
export const addXp = hook((_xp: number): void => {});

export const coinsSection = fieldSection(game, 'coins', integer(), 50, 'purse');

/** Synchronises the farm's coins. */
STATES_BY_MESSAGE_KEY.$ = defineSyncedState({
  getState: () => Math.round(game.coins),
  schema: integer(),
  applyState: (coins) => {
    game.coins = coins;
  },
});
