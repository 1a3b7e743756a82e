// What nobody has to read: such words come as ***. Letters that are disguised or set apart are seen through.

/** `*`: more letters may stand there. A farm has chicks, cows, donkeys and deer; they mean no harm. */
const WORDS = `
  *caralh* *karalh* *merda* *bucet* *bocet* porra bosta bostinha cacete piroca punhet* boquete siririca
  xota xoxota xereca cu cuzao cuzoes cuzinh* cuzona cuzud* *nocu
  puta puto putinh* putona putaria puteir* putaque* *daputa prostitut* vadia vagaba vagabund* piriguete
  foda* fode* fodi* fude* fudi* arrombad* corno corna
  viado viadinh* viadao viadagem bicha bichona baitol* boiol* travec*
  otari* babaca imbeci* idiot* estupid* cretin* canalha escrot* trouxa retardad* mongoloid* debiloid*
  desgracad* lazarent* macaco nazist* estupr* pedofil*
  pqp vsf vsfd vtnc vtmnc tmnc tnc fdp krl
  *fuck* shit bullshit bitch* asshole *nigger* *nigga*
`;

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

/** Signs inside a word, and all that may stand between letters which are set apart. */
const INSIDE = '[^a-z\\d\\s,;:!?]{0,2}';
const APART = '[^a-z\\d]{1,3}';

/** A word however long its letters are drawn: "merda", "meeerda", "mer.da", "m erda", "m e r d a". */
function forms(word: string): string {
  const letters = word.replaceAll('*', '');
  const [first = '', ...others] = letters;
  // a vowel alone is a word of its own: "e stupida"
  const blank = others.length > 2 && !/[aeiou]/.test(first) ? '|\\s' : '';
  const before = word.startsWith('*') ? '[a-z]*' : '';
  const after = word.endsWith('*') ? '[a-z]*' : 's*';
  const rest = others.map((letter) => `${letter}+`).join(INSIDE);
  const whole = `${before}${first}+(?:${INSIDE}${blank})${rest}${after}`;
  if (letters.length < 3) return whole;
  const more = word.endsWith('*') ? `(?:${APART}[a-z](?![a-z]))*` : '';
  return `${whole}|${[...letters].join(APART)}${more}`;
}
const FOUL = new RegExp(
  `(?<![a-z])(?:${WORDS.trim().split(/\s+/).map(forms).join('|')})(?![a-z])`,
  'g',
);

/** Stars what is foul in a text once its letters are plain ones, and read in that way. */
function star(text: string, read: (plain: string) => string): string {
  let plain = '';
  /** where each plain letter stands in the text */
  const at: number[] = [];
  let i = 0;
  for (const sign of text) {
    const letters = sign.toLowerCase().normalize('NFKD').replace(/\p{M}/gu, '');
    for (let n = 0; n < letters.length; n++) at.push(i);
    plain += letters;
    i += sign.length;
  }
  let cleaned = '';
  let done = 0;
  for (const { 0: found, index } of read(plain).matchAll(FOUL)) {
    cleaned += `${text.slice(done, at[index])}***`;
    done = at[index + found.length] ?? text.length;
  }
  return cleaned + text.slice(done);
}

const asLetters = (plain: string) =>
  plain.replace(/[013457@$]|!(?=[a-z])/g, (sign) => LOOKS[sign] ?? sign);

export const clean = (text: string): string => star(star(text, String), asLetters);

/** A name that nobody should have to read; it may be written LikeThis. */
export const isFoul = (name: string): boolean => {
  const apart = name.replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2');
  return clean(name) !== name || clean(apart) !== apart;
};

/** One line, without signs that can't be seen: they would hide a word, or turn the text around. */
export const oneLine = (text: string): string =>
  text
    .replace(/[\p{Cc}\p{Zl}\p{Zp}]+/gu, ' ')
    // some emoji are joined by such a sign
    .replace(
      /(?<!\p{Extended_Pictographic}|\p{Emoji_Modifier}|\uFE0F)[\p{Cf}\p{Default_Ignorable_Code_Point}\u2800]/gu,
      '',
    );
