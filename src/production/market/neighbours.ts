import { itemDefOf } from '../../farm/items';

/** A neighbour who places orders, and the reason they give. */
export type Customer = readonly [who: string, why: string];

declare module '../../farm/items' {
  interface ItemDef {
    /** smallest and largest amount that an order asks for on a new farm; if absent, nobody orders the item */
    orderAmountRange?: readonly [least: number, most: number];
    /** the only neighbours who order this item; those of `FOOD_CUSTOMERS` if absent */
    customers?: readonly Customer[];
  }
}

/** Neighbours who order any food. */
const FOOD_CUSTOMERS: readonly Customer[] = [
  ['Dona Lurdes', 'Pra receber as visitas'],
  ['Seu Bento', 'Pra levar na viagem'],
  ['Padaria da Vila', 'Pro estoque da semana'],
  ['Dona Rosa', 'Pro almoço de domingo'],
  ['Restaurante do Vale', 'Pro cardápio de hoje'],
  ['Escola da Vila', 'Pra merenda das crianças'],
  ['Seu Chico', 'Encomenda da família'],
  ['Dona Fátima', 'Pra festa de aniversário'],
];

/** Returns the neighbours who may order an item; `areExclusive` is true if only these neighbours order it. */
export function customersFor(item: string): {
  customers: readonly Customer[];
  areExclusive: boolean;
} {
  const ownCustomers = itemDefOf(item)?.customers;
  return { customers: ownCustomers ?? FOOD_CUSTOMERS, areExclusive: !!ownCustomers };
}
