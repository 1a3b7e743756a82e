import type { Pos } from '../../engine/core/points';
import { listPt } from '../../engine/core/texts';
import { have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { inside } from '../../farm/player';
import { PORTO_LOOKS, porto, portoArticle } from '../../places/port/port';
import { MISSOES, missaoPasso, playerMissions, type Reward } from '../../places/story/mission';
import { FIRST_MISSION_DELIVERIES, MIS_N } from '../../places/story/old-door';
import { campDef, campStep, ownedCountForMission } from '../chain/chain';
import { campFaltaMinerio, campNaMina } from '../marks/targets';

// Contents of the mission tracker: a card for each mission and order that the player has accepted.

/** An item to bring, with the numbers that the player has and needs, or a task in words. */
export type TrackerRow =
  { item: string; name: string; have: number; need: number } | { txt: string };

interface Recipient {
  article: 'o' | 'a';
  name: string;
  /** Where the person is, such as "no porto" (in the port); empty if the player needn't be told. */
  location: string;
}

export interface TrackerCard {
  /** "m:" and the mission's id, or "p:" and the index of the person who gave the order. */
  id: string;
  kind: 'missao' | 'pedido';
  title: string;
  /** Index of the current step, and the number of steps. */
  progress: readonly [stepIndex: number, stepCount: number];
  rows: TrackerRow[];
  /** Who receives the goods, or whom the player should talk to. */
  recipient: Recipient | null;
  reward: Reward;
  /** Where the player has to go; null if that is secret. */
  destination?: Pos | null;
  destinationName?: string;
  /** True if there is a destination that the player has to find without help. */
  isDestinationSecret?: boolean;
  /** Names of the ores that are still missing, if the player has to go to the mine for them. */
  missingOreNames?: string;
}

const RECIPIENTS: Record<string, Recipient> = {
  tonico: { article: 'o', name: 'Tonico', location: '' },
  tonico_ilha: { article: 'o', name: 'Tonico', location: 'na ilha' },
  marta: { article: 'a', name: 'Dona Marta', location: '' },
  saturnino: { article: 'o', name: 'Saturnino', location: 'ao lado da mina' },
};

const portRecipient = (personIndex: number): Recipient => ({
  article: portoArticle(personIndex),
  name: PORTO_LOOKS[personIndex]?.name ?? 'morador',
  location: 'no porto',
});

/** Returns a person by the key that missions use for them. */
export function rtQuem(personKey = ''): Recipient | null {
  if (personKey.startsWith('porto:')) return portRecipient(Number(personKey.slice(6)));
  return RECIPIENTS[personKey] ?? null;
}

const itemRow = (item: string, need: number, ownedCount = have(item)): TrackerRow => ({
  item,
  need,
  name: itemName(item),
  have: Math.min(need, ownedCount),
});

export const isRowComplete = (row: TrackerRow) => 'need' in row && row.have === row.need;
/** True if the player has everything that the card asks for. */
export const hasAllGoods = ({ rows }: TrackerCard) => rows.every(isRowComplete);

/** Number of steps of the first mission, which is about the forest. */
const FIRST_MISSION_STEP_COUNT = 5;

/** Returns the card of the running mission. */
export function rtMissao(): TrackerCard | null {
  const { missao } = playerMissions;
  const def = MISSOES[missao?.id ?? ''];
  const placard = missaoPasso();
  if (!missao || !def || !placard) return null;
  const chainMission = campDef();
  const step = chainMission ? campStep() : FIRST_MISSION_DELIVERIES[missao.step];
  const items = Object.entries(step?.items ?? {});
  const isPickingMushrooms = !chainMission && missao.step === 3;
  const rows = items.length
    ? items.map(([item, count]) => itemRow(item, count, ownedCountForMission(item, count)))
    : isPickingMushrooms
      ? [{ ...itemRow('cogumelo', MIS_N, missao.n), name: 'Cogumelos azuis' }]
      : [{ txt: placard.text }];
  const { destination = null, label = '', isDestinationSecret = false } = placard;
  return {
    id: `m:${missao.id}`,
    kind: 'missao',
    title: def.title,
    reward: def.reward,
    rows,
    progress: chainMission
      ? [missao.step, chainMission.steps.length]
      : [missao.step - 1, FIRST_MISSION_STEP_COUNT],
    recipient: items.length ? rtQuem(step?.recipient) : null,
    destination: isDestinationSecret ? null : destination,
    destinationName: label,
    isDestinationSecret: isDestinationSecret && !!destination,
    missingOreNames: inside.inMine && !campNaMina() ? '' : listPt(Object.keys(campFaltaMinerio())),
  };
}

/** Returns the cards of the accepted orders. */
export const rtPedidos = (): TrackerCard[] =>
  porto.ped.list.flatMap((order): TrackerCard[] => {
    if (order.state !== 1) return [];
    const giver = portRecipient(order.giverIndex);
    const card = {
      id: `p:${order.giverIndex}`,
      kind: 'pedido',
      progress: [0, 1],
      reward: order.reward,
    } as const;
    if (order.kind === 'trazer') {
      const rows = [itemRow(order.item, order.count)];
      return [{ ...card, title: `Pedido de ${giver.name}`, rows, recipient: giver }];
    }
    const recipient = portRecipient(order.recipientIndex);
    const rows = [{ txt: `Leve o recado para ${recipient.article} ${recipient.name}` }];
    return [{ ...card, title: `Recado de ${giver.name}`, rows, recipient }];
  });
