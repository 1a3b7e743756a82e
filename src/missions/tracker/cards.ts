import type { Pos } from '../../engine/core/points';
import { listPt } from '../../engine/core/texts';
import { have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { inside } from '../../farm/player';
import { PORTO_LOOKS, porto, portoArt } from '../../places/port/port';
import { MISSOES, missaoPasso, type Reward, story } from '../../places/story/mission';
import { BOSQUE_PEDE, MIS_N } from '../../places/story/old-door';
import { campDef, campStep, campTem } from '../chain/chain';
import { campFaltaMinerio, campNaMina } from '../marks/targets';

// What the tracker tells of each mission and order that the player has accepted.

/** Something to bring, or else something to do. */
export type TrackerRow = { k: string; nome: string; have: number; need: number } | { txt: string };

interface Recipient {
  art: 'o' | 'a';
  nome: string;
  /** where he is, if not on the farm */
  onde: string;
}

export interface TrackerCard {
  /** "m:" and the mission, or "p:" and who ordered */
  id: string;
  tipo: 'missao' | 'pedido';
  titulo: string;
  /** the step, from 0, and how many there are */
  etapa: readonly [now: number, all: number];
  rows: TrackerRow[];
  /** who gets the goods, or is to be spoken with */
  alvo: Recipient | null;
  premio: Reward;
  /** where it leads, but for a secret place, and how that is called */
  to?: Pos | null;
  rotulo?: string;
  secreto?: boolean;
  /** ores that are still to be fetched in the mine */
  busca?: string;
}

const PEOPLE: Record<string, Recipient> = {
  tonico: { art: 'o', nome: 'Tonico', onde: '' },
  tonico_ilha: { art: 'o', nome: 'Tonico', onde: 'na ilha' },
  marta: { art: 'a', nome: 'Dona Marta', onde: '' },
  saturnino: { art: 'o', nome: 'Saturnino', onde: 'ao lado da mina' },
};

const inPort = (i: number): Recipient => ({
  art: portoArt(i),
  nome: PORTO_LOOKS[i]?.name ?? 'morador',
  onde: 'no porto',
});

/** Who somebody is, by the key under which missions know him. */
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
/** All that it asks for is there. */
export const isReady = ({ rows }: TrackerCard) => rows.every(isThere);

/** Of the first mission. */
const FOREST_STEPS = 5;

/** The running mission. */
export function rtMissao(): TrackerCard | null {
  const { missao } = story;
  const def = MISSOES[missao?.id ?? ''];
  const placard = missaoPasso();
  if (!missao || !def || !placard) return null;
  const chain = campDef();
  const step = chain ? campStep() : BOSQUE_PEDE[missao.step];
  const items = Object.entries(step?.items ?? {});
  const picks = !chain && missao.step === 3;
  const rows = items.length
    ? items.map(([k, n]) => itemRow(k, n, campTem(k, n)))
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

/** The orders that the player has accepted in the port. */
export const rtPedidos = (): TrackerCard[] =>
  porto.ped.list.flatMap((q): TrackerCard[] => {
    if (q.st !== 1) return [];
    const giver = inPort(q.i);
    const card = { id: `p:${q.i}`, tipo: 'pedido', etapa: [0, 1], premio: q.R } as const;
    if (q.t === 'trazer') {
      const rows = [itemRow(q.k, q.n)];
      return [{ ...card, titulo: `Pedido de ${giver.nome}`, rows, alvo: giver }];
    }
    const alvo = inPort(q.to);
    const rows = [{ txt: `Leve o recado para ${alvo.art} ${alvo.nome}` }];
    return [{ ...card, titulo: `Recado de ${giver.nome}`, rows, alvo }];
  });
