// What nobody has to read: such words come as ***. Letters that stand in for others are seen through.

const ROOTS = [
  'caralh',
  'porra',
  'merda',
  'bosta',
  'buceta',
  'boceta',
  'cacete',
  'viad',
  'puta',
  'puto',
  'foder',
  'fodas',
  'fodid',
  'foda',
  'arrombad',
  'corno',
  'otari',
  'babaca',
  'imbecil',
  'idiota',
  'retardad',
  'desgracad',
  'vagabund',
  'piranha',
  'xota',
  'xoxota',
  'pqp',
  'vsf',
  'vtnc',
  'fdp',
  'krl',
  'macaco',
  'nazist',
  'fuck',
  'shit',
  'bitch',
  'nigg',
  'cuza',
  'puteir',
];
/** Whole words that begin like those and mean no harm; on a farm, chicks and what rolls mean none either. */
const FINE = new Set(['porao', 'viaduto', 'nigeria', 'shitake']);
/** Words that only count whole: with an ending they are something else. */
const WHOLE = new Set(['puta', 'puto', 'foda', 'macaco', 'corno']);

const LOOKS: Record<string, string> = {
  0: 'o',
  1: 'i',
  3: 'e',
  4: 'a',
  5: 's',
  7: 't',
  '@': 'a',
  $: 's',
  '!': 'i',
};

const plain = (word: string) =>
  word
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[013457@$!]/g, (sign) => LOOKS[sign] ?? sign)
    .replace(/(.)\1+/g, '$1');

const single = (root: string) => root.replace(/(.)\1+/g, '$1');

const isBad = (word: string) => {
  const read = plain(word);
  if (FINE.has(read)) return false;
  return ROOTS.some((root) =>
    WHOLE.has(root)
      ? read === single(root) || read === `${single(root)}s`
      : read.startsWith(single(root)),
  );
};

/** One line, without signs that can't be seen: they would hide a word, or turn the text around. */
export const oneLine = (text: string): string =>
  text
    .replace(/[\p{Cc}\p{Zl}\p{Zp}]+/gu, ' ')
    // some emoji are joined by such a sign
    .replace(/(?<!\p{Extended_Pictographic}|\p{Emoji_Modifier}|\uFE0F)\p{Cf}/gu, '');

export const clean = (text: string): string =>
  text.replace(/[\p{L}\p{M}\d@$!]+/gu, (word) => (isBad(word) ? '***' : word));
