import { itemOf } from '../../farm/items';

/** A neighbour who places orders, and the reason they give. */
export type Customer = readonly [who: string, why: string];

declare module '../../farm/items' {
  interface ItemDef {
    /** smallest and largest amount that an order asks for on a new farm; no order asks for an item without it */
    asked?: readonly [least: number, most: number];
    /** the only neighbours who order this item; those of `FOOD_CUSTOMERS` if absent */
    askers?: readonly Customer[];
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

/** Neighbours who may order an item; `own` is true if the item has neighbours of its own. */
export function customersFor(k: string): { list: readonly Customer[]; own: boolean } {
  const own = itemOf(k)?.askers;
  return { list: own ?? FOOD_CUSTOMERS, own: !!own };
}
