import { oA, plural } from '../engine/core/texts';
import { type Animal, animalName, gives } from '../farm/animals/animals';
import { animalOf, prodName } from '../farm/animals/kinds';
import { animalState } from '../shell/household/animals';
import { criaNome, criaOf, isMale } from './kinds';
import { criaSobra } from './places';
import './production';

const days = (n = 0) => plural(Math.max(1, Math.ceil(n)), 'dia', 'dias');

/** Describes an animal in one line: what it gives, or why it gives nothing. */
export function criaStatus(a: Animal): string {
  const row = criaOf(a.type);
  const product = prodName(animalOf(a.type).prod);
  if (!row) return `Dá ${product}`;
  const { bb, preg } = a;
  if (bb) return `Filhote: vira adulto em ${days(bb)}`;
  if (criaSobra(a)) {
    return `Sem lugar (lotado): não dá ${product}${preg ? ` · prenha: cria em ${days(preg)}` : ''}`;
  }
  if (preg) {
    const milk = gives(a) ? `ainda dá ${product}` : `sem ${product} até parir`;
    return `Prenha: cria em ${days(preg)} · ${milk}`;
  }
  if (a.perdeu) {
    const again = row.sal ? 'dê sal mineral para tentar de novo' : 'logo tenta de novo';
    return `💔 Perdeu a cria · ${again} · dá ${product}`;
  }
  if (isMale(a)) {
    if (row.prodM) return `Macho: dá ${product} e faz a fêmea dar cria`;
    if (row.ovo) return 'Macho: com ele os ovos chocam na chocadeira';
    return 'Macho: não dá produto, faz a fêmea dar cria';
  }
  return `Dá ${product}${a.ready ? ` · pront${oA(product)} para pegar` : ''}`;
}

animalName.answer(criaNome);
animalState.wrap((inner) => (a) => (a.ready || gives(a) ? inner(a) : criaStatus(a)));
