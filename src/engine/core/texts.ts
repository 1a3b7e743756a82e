const integerFormat = new Intl.NumberFormat('pt-BR', {
  maximumFractionDigits: 0,
  useGrouping: true,
});

/** Formats a number as an integer, with points between the thousands: 1.234 */
export const fmtN = (n: number) => integerFormat.format(Math.round(n));

const decimalFormat = new Intl.NumberFormat('pt-BR');

/** Formats a number with its decimals: 10,5 */
export const fmtExact = (n: number) => decimalFormat.format(n);

/** Formats a number with at least two digits: "05" */
export const twoDigits = (n: number) => String(n).padStart(2, '0');

/** Formats a countdown: "3:58", "7:05:00" */
export function fmtClock(seconds: number): string {
  const h = Math.floor(seconds / 3600);
  const m = Math.floor(seconds / 60) % 60;
  const s = seconds % 60;
  return h ? `${h}:${twoDigits(m)}:${twoDigits(s)}` : `${m}:${twoDigits(s)}`;
}

export const capitalize = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

/** Returns a number with the matching form of a word: "1 planta", "2.000 plantas" */
export const plural = (n: number, one: string, many: string) =>
  `${fmtN(n)} ${n === 1 ? one : many}`;

/** Matches feminine words: by their endings, and the few whose ending doesn't show it. */
const FEMININE_WORD = /(as?|ã|ção)$|^(árvore|carne|chave|rede|sementes?|torre)$/;
const firstWord = (name: string) => /^[^\s:-]*/.exec(name.toLowerCase())?.[0] ?? '';

/** Returns a name's article ("o", "a", "os", "as"), which is also the ending of "pront_", "d_", "n_" and "outr_". */
export function articleOf(name: string, n = 1): string {
  const word = firstWord(name);
  return (FEMININE_WORD.test(word) ? 'a' : 'o') + (n === 1 && !word.endsWith('s') ? '' : 's');
}

/** Returns a name with its article: "o galinheiro", "as estacas afiadas" */
export const withArticle = (name: string) => `${articleOf(name)} ${name.toLowerCase()}`;
/** Returns the verb's form for a name: "ficaram" if the name is plural, otherwise "ficou". */
export const verbFor = (name: string, one: string, many: string) =>
  articleOf(name).endsWith('s') ? many : one;
/** Returns a name's indefinite article: "um" or "uma" */
export const um = (name: string) => (articleOf(name) === 'a' ? 'uma' : 'um');
/** Returns "seu" or "sua" (your), to match a name. */
export const seu = (name: string) => (articleOf(name) === 'a' ? 'sua' : 'seu');

/** Endings and what they become in the plural; the first match counts. */
const PLURAL_ENDINGS: readonly (readonly [RegExp, string])[] = [
  [/[sz]$/, '$&'],
  [/^pão$/, 'pães'],
  [/ão$/, 'ões'],
  [/il$/, 'is'],
  // a word with an accent elsewhere keeps that one: "túneis"
  [/^([a-z]*)el$/, '$1éis'],
  [/ol$/, 'óis'],
  [/l$/, 'is'],
  [/m$/, 'ns'],
  [/r$/, 'res'],
  [/$/, 's'],
];
const pluralize = (word: string) => {
  const [end, many] = PLURAL_ENDINGS.find(([e]) => e.test(word)) ?? [/$/, ''];
  return word.replace(end, many);
};

/** Returns a name in lower case, in the plural unless n is 1: "pedras", "pães de queijo", "cogumelos azuis" */
export function nameForCount(n: number, name: string): string {
  const one = name.toLowerCase().replace(/^mel$/, 'pote de mel');
  const [, thing = one, rest = ''] = /^(.*?)( (?:d[eoa]s?|com|sem) .*)?$/.exec(one) ?? [];
  return n === 1 ? one : thing.replace(/[^\s-]+/g, pluralize) + rest;
}

/** Returns a number with its name: "1 pedra", "12 pedras" */
export const count = (n: number, name: string) => `${fmtN(n)} ${nameForCount(n, name)}`;

/** Puts "falta" or "faltam" (missing) before a text, to match its first number: "faltam 12 madeiras e 1 pedra" */
export const falta = (what: string) =>
  `${/^(?!1(?![.\d]))\d/.test(what) ? 'faltam' : 'falta'} ${what}`;

/** Joins a list: "a, b e c" */
export const listPt = (list: readonly string[]) =>
  list.length < 2 ? (list[0] ?? '') : `${list.slice(0, -1).join(', ')} e ${list.at(-1)}`;

/** Formats a duration: "45 s", "2 min 5 s", "1 h 20 min" */
export function fmtTime(seconds: number): string {
  const s = Math.max(0, Math.round(seconds));
  const pair = (a: number, one: string, b: number, two: string) =>
    b ? `${a} ${one} ${b} ${two}` : `${a} ${one}`;
  if (s < 60) return `${s} s`;
  if (s < 3600) return pair(Math.floor(s / 60), 'min', s % 60, 's');
  const minutes = Math.round(s / 60);
  return pair(Math.floor(minutes / 60), 'h', minutes % 60, 'min');
}
