import { itemOf } from '../../farm/items';

export type Asker = readonly [who: string, why: string];

declare module '../../farm/items' {
  interface ItemDef {
    /** the least and most that a neighbour asks for on a new farm; nobody asks for what has none */
    asked?: readonly [least: number, most: number];
    /** customers of its own */
    askers?: readonly Asker[];
  }
}

/** Who asks for food in general. */
const FOOD: readonly Asker[] = [
  ['Dona Lurdes', 'Pra receber as visitas'],
  ['Seu Bento', 'Pra levar na viagem'],
  ['Padaria da Vila', 'Pro estoque da semana'],
  ['Dona Rosa', 'Pro almoço de domingo'],
  ['Restaurante do Vale', 'Pro cardápio de hoje'],
  ['Escola da Vila', 'Pra merenda das crianças'],
  ['Seu Chico', 'Encomenda da família'],
  ['Dona Fátima', 'Pra festa de aniversário'],
];

/** Who may ask for an item, and whether these are its own customers. */
export function whoAsks(k: string): { list: readonly Asker[]; own: boolean } {
  const own = itemOf(k)?.askers;
  return { list: own ?? FOOD, own: !!own };
}
