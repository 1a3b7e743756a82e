const integerFormat = new Intl.NumberFormat('pt-BR', {
  maximumFractionDigits: 0,
  useGrouping: true,
});

/** Formats a number as an integer, with points between the thousands: 1.234 */
export const fmtN = (number: number) => integerFormat.format(Math.round(number));

const decimalFormat = new Intl.NumberFormat('pt-BR');

/** Formats a number with its decimals: 10,5 */
export const fmtExact = (number: number) => decimalFormat.format(number);

/** Formats a number with at least two digits: "05" */
export const twoDigits = (number: number) => String(number).padStart(2, '0');

/** Formats a countdown: "3:58", "7:05:00" */
export function fmtCountdown(seconds: number): string {
  const hours = Math.floor(seconds / 3600);
  const minutes = Math.floor(seconds / 60) % 60;
  const secondsLeft = seconds % 60;
  return hours
    ? `${hours}:${twoDigits(minutes)}:${twoDigits(secondsLeft)}`
    : `${minutes}:${twoDigits(secondsLeft)}`;
}

export const capitalize = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);
export const lowerFirst = (text: string) => text.charAt(0).toLowerCase() + text.slice(1);

/** Returns a number with the matching form of a word: "1 planta", "2.000 plantas" */
export const plural = (number: number, singular: string, pluralForm: string) =>
  `${fmtN(number)} ${number === 1 ? singular : pluralForm}`;

/** Matches feminine words: by their endings, and the few whose ending doesn't show it. */
const FEMININE_WORD = /(as?|ã|[çs]ão)$|^(árvore|carne|chave|rede|sementes?|torre)$/;
const firstWord = (name: string) => /^[^\s:-]*/.exec(name.toLowerCase())?.[0] ?? '';

/** Returns a name's article ("o", "a", "os", "as"), which is also the ending of "pront_", "d_", "n_" and "outr_". */
export function articleOf(name: string, number = 1): string {
  const word = firstWord(name);
  return (FEMININE_WORD.test(word) ? 'a' : 'o') + (number === 1 && !word.endsWith('s') ? '' : 's');
}

/** Returns a name with its article: "o galinheiro", "as estacas afiadas" */
export const withArticle = (name: string) => `${articleOf(name)} ${name.toLowerCase()}`;
/**
 * Returns the verb form that agrees with a name: `pluralForm` ("ficaram") if the name is plural, otherwise `singular`.
 */
export const verbFor = (name: string, singular: string, pluralForm: string) =>
  articleOf(name).endsWith('s') ? pluralForm : singular;
/** Returns a name's indefinite article: "um" or "uma" */
export const indefiniteArticleOf = (name: string) => (articleOf(name) === 'a' ? 'uma' : 'um');
/** Returns "seu" or "sua" (your), to match a name. */
export const possessiveOf = (name: string) => (articleOf(name) === 'a' ? 'sua' : 'seu');

/** Endings and what they become in the plural; the first match counts. */
const PLURAL_ENDINGS: readonly (readonly [RegExp, string])[] = [
  [/[sz]$/, '$&'],
  [/^pão$/, 'pães'],
  [/ão$/, 'ões'],
  [/il$/, 'is'],
  // not for words that have an accent already: "túnel" becomes "túneis"
  [/^([a-z]*)el$/, '$1éis'],
  [/ol$/, 'óis'],
  [/l$/, 'is'],
  [/m$/, 'ns'],
  [/r$/, 'res'],
  [/$/, 's'],
];
const pluralize = (word: string) => {
  const [ending, pluralEnding] = PLURAL_ENDINGS.find(([e]) => e.test(word)) ?? [/$/, ''];
  return word.replace(ending, pluralEnding);
};

/** Returns a name in lower case, in the plural unless the number is 1: "pedras", "pães de queijo", "cogumelos azuis" */
export function nameForCount(number: number, name: string): string {
  const singular = name.toLowerCase().replace(/^mel$/, 'pote de mel');
  const [, mainWords = singular, rest = ''] =
    /^(.*?)( (?:d[eoa]s?|com|sem) .*)?$/.exec(singular) ?? [];
  return number === 1 ? singular : mainWords.replace(/[^\s-]+/g, pluralize) + rest;
}

/** Returns a number with its name: "1 pedra", "12 pedras" */
export const countWithName = (number: number, name: string) =>
  `${fmtN(number)} ${nameForCount(number, name)}`;

/** Adds "falta" or "faltam" (is or are missing) before a text, to match its first number: "faltam 12 madeiras" */
export const falta = (whatIsMissing: string) =>
  `${/^(?!1(?![.\d]))\d/.test(whatIsMissing) ? 'faltam' : 'falta'} ${whatIsMissing}`;

/** Joins a list: "a, b e c" */
export const listPt = (list: readonly string[]) =>
  list.length < 2 ? (list[0] ?? '') : `${list.slice(0, -1).join(', ')} e ${list.at(-1)}`;

/** Formats a duration: "45 s", "2 min 5 s", "1 h 20 min" */
export function fmtTime(seconds: number): string {
  const wholeSeconds = Math.max(0, Math.round(seconds));
  const joinUnits = (large: number, largeUnit: string, small: number, smallUnit: string) =>
    small ? `${large} ${largeUnit} ${small} ${smallUnit}` : `${large} ${largeUnit}`;
  if (wholeSeconds < 60) return `${wholeSeconds} s`;
  if (wholeSeconds < 3600)
    return joinUnits(Math.floor(wholeSeconds / 60), 'min', wholeSeconds % 60, 's');
  const minutes = Math.round(wholeSeconds / 60);
  return joinUnits(Math.floor(minutes / 60), 'h', minutes % 60, 'min');
}
