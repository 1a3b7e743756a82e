import { PORTO_LOOKS, portoArticle } from '../../places/port/port';

/** An item, with the minimum and maximum amount that an order asks for. */
interface OrderWish {
  item: string;
  countRange: readonly [least: number, most: number];
}
const wishFor = (item: string, minCount: number, maxCount: number): OrderWish => ({
  item,
  countRange: [minCount, maxCount],
});

/** What a person in the port asks for. */
interface ResidentOrderDef {
  /**
   * The person's voice. It has two lines for each of the wishes: the person asks for the first one with `of1` and says
   * thanks with `fim1`, and so on up to `of4` and `fim4`.
   */
  voice: string;
  wishes: readonly [OrderWish, OrderWish, OrderWish, OrderWish];
  /** Index of the person who exchanges messages with this one. */
  messagePartnerIndex: number;
}

/** What each person in the port asks for, by the person's index in PORTO_LOOKS. */
export const PED_DADOS: readonly ResidentOrderDef[] = [
  {
    voice: 'pp_bento',
    messagePartnerIndex: 2,
    wishes: [
      wishFor('madeira', 8, 16),
      wishFor('cobre', 3, 6),
      wishFor('ferro', 3, 5),
      wishFor('cafezinho', 1, 3),
    ],
  },
  {
    voice: 'pp_nina',
    messagePartnerIndex: 5,
    wishes: [
      wishFor('ovo', 6, 12),
      wishFor('leite', 3, 6),
      wishFor('girassol', 2, 4),
      wishFor('queijo', 1, 2),
    ],
  },
  {
    voice: 'pp_zeca',
    messagePartnerIndex: 0,
    wishes: [
      wishFor('cenoura', 5, 10),
      wishFor('pedra', 8, 14),
      wishFor('bolo', 1, 2),
      wishFor('milho', 4, 8),
    ],
  },
  {
    voice: 'pp_lourdes',
    messagePartnerIndex: 4,
    wishes: [
      wishFor('tilapia', 2, 4),
      wishFor('ovo', 6, 10),
      wishFor('mandioca', 2, 4),
      wishFor('abobora', 1, 3),
    ],
  },
  {
    voice: 'pp_beto',
    messagePartnerIndex: 3,
    wishes: [
      wishFor('lambari', 4, 8),
      wishFor('madeira', 8, 14),
      wishFor('gosma', 5, 10),
      wishFor('tomate', 3, 6),
    ],
  },
  {
    voice: 'pp_isa',
    messagePartnerIndex: 1,
    wishes: [
      wishFor('mel', 2, 4),
      wishFor('la', 2, 4),
      wishFor('morango', 3, 6),
      wishFor('geleia', 1, 2),
    ],
  },
  {
    voice: 'pp_tiao',
    messagePartnerIndex: 7,
    wishes: [
      wishFor('ferro', 3, 5),
      wishFor('pedra', 8, 14),
      wishFor('couro', 1, 3),
      wishFor('cobre', 2, 4),
    ],
  },
  {
    voice: 'pp_lia',
    messagePartnerIndex: 6,
    wishes: [
      wishFor('cogumelo', 2, 4),
      wishFor('lambari', 4, 8),
      wishFor('abobora', 1, 2),
      wishFor('leite', 2, 4),
    ],
  },
];

/**
 * Returns what a person asks for. The index is always valid: it is checked in saved games and in all data from other
 * players.
 */
export const pedD = (personIndex: number) => PED_DADOS[personIndex] as ResidentOrderDef;

/** Name of a person in the port. */
export const pedNome = (personIndex: number) => PORTO_LOOKS[personIndex]?.name ?? '';
/** Returns the person's name with its article, for example "o Capitão Bento" or "a Nina". */
export const nameWithArticle = (personIndex: number) =>
  `${portoArticle(personIndex)} ${pedNome(personIndex)}`;
