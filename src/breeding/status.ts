import { articleOf, plural } from '../engine/core/texts';
import { type Animal, animalName, canProduce } from '../farm/animals/animals';
import { animalOf, prodName } from '../farm/animals/kinds';
import { animalState } from '../shell/household/animals';
import { criaNome, criaOf, isMale } from './kinds';
import { criaSobra } from './places';
import './production';

const daysText = (n = 0) => plural(Math.max(1, Math.ceil(n)), 'dia', 'dias');

/** Describes an animal in one line: what it gives, or why it gives nothing. */
export function criaStatus(animal: Animal): string {
  const def = criaOf(animal.type);
  const product = prodName(animalOf(animal.type).prod);
  if (!def) return `Dá ${product}`;
  const { bb, preg } = animal;
  if (bb) return `Filhote: vira adulto em ${daysText(bb)}`;
  if (criaSobra(animal)) {
    return `Sem lugar (lotado): não dá ${product}${preg ? ` · prenha: cria em ${daysText(preg)}` : ''}`;
  }
  if (preg) {
    const milk = canProduce(animal) ? `ainda dá ${product}` : `sem ${product} até parir`;
    return `Prenha: cria em ${daysText(preg)} · ${milk}`;
  }
  if (animal.perdeu) {
    const again = def.sal ? 'dê sal mineral para tentar de novo' : 'logo tenta de novo';
    return `💔 Perdeu a cria · ${again} · dá ${product}`;
  }
  if (isMale(animal)) {
    if (def.prodM) return `Macho: dá ${product} e faz a fêmea dar cria`;
    if (def.ovo) return 'Macho: com ele os ovos chocam na chocadeira';
    return 'Macho: não dá produto, faz a fêmea dar cria';
  }
  return `Dá ${product}${animal.ready ? ` · pront${articleOf(product)} para pegar` : ''}`;
}

animalName.answer(criaNome);
animalState.wrap((inner) => (a) => (a.ready || canProduce(a) ? inner(a) : criaStatus(a)));
