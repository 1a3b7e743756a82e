import { PORTO_LOOKS, portoArticle } from '../../places/port/port';

/** An item, with the minimum and maximum amount that an order asks for. */
interface OrderWish {
  item: string;
  countRange: readonly [least: number, most: number];
}
const wish = (item: string, minCount: number, maxCount: number): OrderWish => ({
  item,
  countRange: [minCount, maxCount],
});

/** What a person in the port asks for. */
interface ResidentOrderDef {
  /**
   * The person's voice. For each wish it has an offer (of1 to of4) and a line of thanks (fim1 to fim4), in the same
   * order.
   */
  voice: string;
  wishes: readonly [OrderWish, OrderWish, OrderWish, OrderWish];
  /** Index of the person who exchanges messages with this one. */
  partner: number;
}

/** What each person in the port asks for, by the person's index in PORTO_LOOKS. */
export const PED_DADOS: readonly ResidentOrderDef[] = [
  {
    voice: 'pp_bento',
    partner: 2,
    wishes: [
      wish('madeira', 8, 16),
      wish('cobre', 3, 6),
      wish('ferro', 3, 5),
      wish('cafezinho', 1, 3),
    ],
  },
  {
    voice: 'pp_nina',
    partner: 5,
    wishes: [wish('ovo', 6, 12), wish('leite', 3, 6), wish('girassol', 2, 4), wish('queijo', 1, 2)],
  },
  {
    voice: 'pp_zeca',
    partner: 0,
    wishes: [wish('cenoura', 5, 10), wish('pedra', 8, 14), wish('bolo', 1, 2), wish('milho', 4, 8)],
  },
  {
    voice: 'pp_lourdes',
    partner: 4,
    wishes: [
      wish('tilapia', 2, 4),
      wish('ovo', 6, 10),
      wish('mandioca', 2, 4),
      wish('abobora', 1, 3),
    ],
  },
  {
    voice: 'pp_beto',
    partner: 3,
    wishes: [
      wish('lambari', 4, 8),
      wish('madeira', 8, 14),
      wish('gosma', 5, 10),
      wish('tomate', 3, 6),
    ],
  },
  {
    voice: 'pp_isa',
    partner: 1,
    wishes: [wish('mel', 2, 4), wish('la', 2, 4), wish('morango', 3, 6), wish('geleia', 1, 2)],
  },
  {
    voice: 'pp_tiao',
    partner: 7,
    wishes: [wish('ferro', 3, 5), wish('pedra', 8, 14), wish('couro', 1, 3), wish('cobre', 2, 4)],
  },
  {
    voice: 'pp_lia',
    partner: 6,
    wishes: [
      wish('cogumelo', 2, 4),
      wish('lambari', 4, 8),
      wish('abobora', 1, 2),
      wish('leite', 2, 4),
    ],
  },
];

/** Returns what a person asks for. The index is always valid, because saved games and messages are checked on reading. */
export const pedD = (personIndex: number) => PED_DADOS[personIndex] as ResidentOrderDef;

/** Name of a person in the port. */
export const pedNome = (personIndex: number) => PORTO_LOOKS[personIndex]?.name ?? '';
/** For example "o Capitão Bento" or "a Nina". */
export const nameWithArticle = (personIndex: number) =>
  `${portoArticle(personIndex)} ${pedNome(personIndex)}`;
