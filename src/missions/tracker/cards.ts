import type { Pos } from '../../engine/core/points';
import { listPt } from '../../engine/core/texts';
import { have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { inside } from '../../farm/player';
import { PORTO_LOOKS, porto, portoArticle } from '../../places/port/port';
import { MISSOES, missaoPasso, type Reward, story } from '../../places/story/mission';
import { MIS_N, WANTED_ITEMS } from '../../places/story/old-door';
import { campDef, campStep, countForMission } from '../chain/chain';
import { campFaltaMinerio, campNaMina } from '../marks/targets';

// Contents of the tracker: a card for each mission and order that the player has accepted.

/** An item to bring, or a task in words. */
export type TrackerRow = { k: string; nome: string; have: number; need: number } | { txt: string };

interface Recipient {
  art: 'o' | 'a';
  nome: string;
  /** Where the person is, if not on the farm. */
  onde: string;
}

export interface TrackerCard {
  /** "m:" and the mission's id, or "p:" and the index of the person who gave the order. */
  id: string;
  tipo: 'missao' | 'pedido';
  titulo: string;
  /** Index of the current step, and the number of steps. */
  etapa: readonly [now: number, all: number];
  rows: TrackerRow[];
  /** Who receives the goods, or whom the player should talk to. */
  alvo: Recipient | null;
  premio: Reward;
  /** Destination and its name; the destination is null if it is secret. */
  to?: Pos | null;
  rotulo?: string;
  secreto?: boolean;
  /** Names of the ores that are still missing, if the player has to go to the mine for them. */
  busca?: string;
}

const PEOPLE: Record<string, Recipient> = {
  tonico: { art: 'o', nome: 'Tonico', onde: '' },
  tonico_ilha: { art: 'o', nome: 'Tonico', onde: 'na ilha' },
  marta: { art: 'a', nome: 'Dona Marta', onde: '' },
  saturnino: { art: 'o', nome: 'Saturnino', onde: 'ao lado da mina' },
};

const inPort = (i: number): Recipient => ({
  art: portoArticle(i),
  nome: PORTO_LOOKS[i]?.name ?? 'morador',
  onde: 'no porto',
});

/** Returns a person by the key that missions use for them. */
export function rtQuem(who = ''): Recipient | null {
  if (who.startsWith('porto:')) return inPort(Number(who.slice(6)));
  return PEOPLE[who] ?? null;
}

const itemRow = (k: string, need: number, got = have(k)): TrackerRow => ({
  k,
  need,
  nome: itemName(k),
  have: Math.min(need, got),
});

export const isThere = (row: TrackerRow) => 'need' in row && row.have === row.need;
/** True if the player has everything that the card asks for. */
export const isReady = ({ rows }: TrackerCard) => rows.every(isThere);

/** Number of steps of the first mission. */
const FOREST_STEPS = 5;

/** Returns the card of the running mission. */
export function rtMissao(): TrackerCard | null {
  const { missao } = story;
  const def = MISSOES[missao?.id ?? ''];
  const placard = missaoPasso();
  if (!missao || !def || !placard) return null;
  const chain = campDef();
  const step = chain ? campStep() : WANTED_ITEMS[missao.step];
  const items = Object.entries(step?.items ?? {});
  const picks = !chain && missao.step === 3;
  const rows = items.length
    ? items.map(([k, n]) => itemRow(k, n, countForMission(k, n)))
    : picks
      ? [{ ...itemRow('cogumelo', MIS_N, missao.n), nome: 'Cogumelos azuis' }]
      : [{ txt: placard.text }];
  const { to = null, label = '', secret = false } = placard;
  return {
    id: `m:${missao.id}`,
    tipo: 'missao',
    titulo: def.title,
    premio: def.reward,
    rows,
    etapa: chain ? [missao.step, chain.steps.length] : [missao.step - 1, FOREST_STEPS],
    alvo: items.length ? rtQuem(step?.who) : null,
    to: secret ? null : to,
    rotulo: label,
    secreto: secret && !!to,
    busca: inside.inMine && !campNaMina() ? '' : listPt(Object.keys(campFaltaMinerio())),
  };
}

/** Returns the cards of the accepted orders. */
export const rtPedidos = (): TrackerCard[] =>
  porto.ped.list.flatMap((order): TrackerCard[] => {
    if (order.st !== 1) return [];
    const giver = inPort(order.i);
    const card = { id: `p:${order.i}`, tipo: 'pedido', etapa: [0, 1], premio: order.R } as const;
    if (order.t === 'trazer') {
      const rows = [itemRow(order.k, order.n)];
      return [{ ...card, titulo: `Pedido de ${giver.nome}`, rows, alvo: giver }];
    }
    const alvo = inPort(order.to);
    const rows = [{ txt: `Leve o recado para ${alvo.art} ${alvo.nome}` }];
    return [{ ...card, titulo: `Recado de ${giver.nome}`, rows, alvo }];
  });
