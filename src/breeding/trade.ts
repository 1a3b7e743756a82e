import { count, the, upFirst } from '../engine/core/texts';
import { sfx } from '../engine/sound/sfx';
import { type Animal, removeAnimal } from '../farm/animals/animals';
import { housing, settle } from '../farm/animals/homes';
import { animalOf } from '../farm/animals/kinds';
import { type Building, buildingOf } from '../farm/buildings';
import { BUILDS } from '../farm/catalogue';
import { earn } from '../farm/money';
import { toast } from '../farm/page';
import { seasonDay } from '../farm/seasons';
import { addPuff } from '../farm/smoke';
import { criaAdulto, criaNome, criaOf, isMale } from './kinds';
import { criaCabe, criaConta, criaLarNome, criaTeto, weighs } from './places';
import { CRIA_OPS, criaAsk, meaning, meant } from './requests';

/** Day of the season on which turkeys sell for twice their price. */
const FEAST = 4;

/** Price of an animal at the market. */
export const priceOf = (a: Animal) =>
  (isMale(a) && criaOf(a.type)?.mPrice) || animalOf(a.type).price || 60;

/** Coins that the player gets for an animal. */
export function criaValor(a: Animal): number {
  const value = Math.round(priceOf(a) * (criaAdulto(a) ? 0.5 : 0.3));
  return a.type === 'peru' && criaAdulto(a) && seasonDay() === FEAST ? 2 * value : value;
}

/** Shows `n` puffs of smoke. */
export function puffs({ x, z }: Animal['pos'], n: number): void {
  for (let i = 0; i < n; i++) {
    const aside = () => (Math.random() - 0.5) * 0.6;
    addPuff(x + aside(), 0.4 + 0.12 * i, z + aside(), 1);
  }
}

/** Sells an animal. */
export const criaVende = (a: Animal) => criaAsk('vende', { id: a.home, ...meaning(a) });

CRIA_OPS.vende = ({ id, ...which }) => {
  const a = meant(which);
  if (!a || a.home !== id) return;
  const value = criaValor(a);
  const name = criaNome(a);
  removeAnimal(a);
  earn(value, 'criacao', name);
  sfx.coin();
  puffs(a.pos, 4);
  toast(`Você vendeu ${the(name)} por ${count(value, 'moeda')}.`);
  housing();
};

/** Tells why an animal can't move to a house; empty if it can. */
export function criaMovePorque(a?: Animal, d?: Building): string {
  if (!a || !d) return 'Abrigo não encontrado';
  if (BUILDS[d.type]?.animal !== a.type) return 'Esse abrigo é de outro bicho';
  if (a.home === d.id) return 'Já mora aqui';
  if (criaConta(d) + weighs(a) > criaTeto(d)) {
    return `Cheio: máximo ${criaTeto(d)} bichos, contando filhotes`;
  }
  return !criaAdulto(a) || criaCabe(d, a.sx) ? '' : 'Sem vaga';
}

/** Moves an animal to another house. */
export const criaMove = (a: Animal, to: number) => criaAsk('move', { id: to, ...meaning(a) });

CRIA_OPS.move = ({ id, ...which }) => {
  const a = meant(which);
  const d = buildingOf(id);
  const why = criaMovePorque(a, d);
  if (!a || !d || why) {
    toast(`${why}.`);
    return;
  }
  a.home = id;
  a.wait = 1;
  settle(a, d);
  sfx.plant();
  puffs(a.pos, 3);
  toast(`${upFirst(the(criaNome(a)))} foi para ${the(criaLarNome(d))}.`);
  housing();
};
