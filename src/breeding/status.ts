import { articleOf, plural } from '../engine/core/texts';
import { type Animal, animalName, canProduce } from '../farm/animals/animals';
import { animalOf, prodName } from '../farm/animals/kinds';
import { animalStateText } from '../shell/household/animals';
import { breedingOf, criaNome, isMale } from './kinds';
import { criaSobra } from './places';
import './production';

const daysText = (dayCount = 0) => plural(Math.max(1, Math.ceil(dayCount)), 'dia', 'dias');

/** Describes an animal in one line: what it gives, or why it gives nothing. */
export function criaStatus(animal: Animal): string {
  const breeding = breedingOf(animal.type);
  const product = prodName(animalOf(animal.type).product);
  if (!breeding) return `Dá ${product}`;
  const { daysUntilGrown, daysUntilBirth } = animal;
  if (daysUntilGrown) return `Filhote: vira adulto em ${daysText(daysUntilGrown)}`;
  if (criaSobra(animal)) {
    return `Sem lugar (lotado): não dá ${product}${daysUntilBirth ? ` · prenha: cria em ${daysText(daysUntilBirth)}` : ''}`;
  }
  if (daysUntilBirth) {
    const productText = canProduce(animal) ? `ainda dá ${product}` : `sem ${product} até parir`;
    return `Prenha: cria em ${daysText(daysUntilBirth)} · ${productText}`;
  }
  if (animal.hasLostYoung) {
    const retryText = breeding.needsSalt
      ? 'dê sal mineral para tentar de novo'
      : 'logo tenta de novo';
    return `💔 Perdeu a cria · ${retryText} · dá ${product}`;
  }
  if (isMale(animal)) {
    if (breeding.malesProduce) return `Macho: dá ${product} e faz a fêmea dar cria`;
    if (breeding.eggItem) return 'Macho: com ele os ovos chocam na chocadeira';
    return 'Macho: não dá produto, faz a fêmea dar cria';
  }
  return `Dá ${product}${animal.ready ? ` · pront${articleOf(product)} para pegar` : ''}`;
}

animalName.answer(criaNome);
animalStateText.wrap((inner) => (a) => (a.ready || canProduce(a) ? inner(a) : criaStatus(a)));
