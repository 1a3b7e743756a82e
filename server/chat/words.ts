// What nobody has to read: such words come as ***. Letters that are disguised or set apart are seen through.

/**
 * `*`: more letters may stand there; `_`: two ordinary words meet there, as in "a cor no céu". A farm has
 * chicks, cows, donkeys and deer; they mean no harm.
 */
const WORDS = `
  *cara_lh* caralho *karalh* *merda* *bucet* *bocet* porra bosta bostinha cacete piroca punhet* boquete
  siri_rica xota xoxota xereca cu cuzao cuzoes cuzinh* cuzona cuzud* *no_cu
  puta puto putinh* putona putaria puteir* putaque* *da_puta prostitut* va_dia vagaba vagabund* piriguete
  foda* fode* fodi* fude* fudi* arromba_d* cor_no cor_na
  via_do viadinh* vi_adao viadagem bicha bicho_na baitol* boi_ol* travec*
  otari* babaca imbeci* idiot* estupid* cretin* canal_ha escrot* trouxa retarda_d* mongoloid* debiloid*
  desgraca_d* lazarent* macaco nazist* estupr* pedofil*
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

/** How letters may be read that aren't the ones of Portuguese. */
type Reading = Readonly<Record<string, string>>;
const reading = (...rows: [signs: string, letters: string][]): Reading =>
  Object.fromEntries(
    rows.flatMap(([signs, letters]) => [...signs].map((sign, i) => [sign, letters.charAt(i)])),
  );

/** By what they look like. */
const SEEN = reading(
  ['I1øðđłı', 'lloddli'],
  ['аеорсухкмтвнгяіѕј', 'aeopcyxkmtbhrrisj'],
  ['αβεηικνορτυχ', 'abenikvoptux'],
  ['ᴀʙᴄᴅᴇꜰɢʜɪᴊᴋʟᴍɴᴏᴘʀꜱᴛᴜᴠᴢ', 'abcdefghijklmnoprstuvz'],
);
/** By what they sound like. */
const HEARD = reading(
  ['абвгдежзиклмнопрстуфхцшыэ', 'abvgdejziklmnoprstufxcxie'],
  ['αβγδεζηικλμνοπρσςτυφχω', 'abgdeziiklmnoprsstufxo'],
);

/** Signs inside a word, and all that may stand between letters which are set apart. */
const INSIDE = '[^a-z\\d\\s,;:!?]{0,2}';
const APART = '[^a-z\\d]{1,3}';

/**
 * A word however long its letters are drawn: "merda", "meeerda", "mer.da", "m erda", "m e r d a", "mer da".
 */
function forms(word: string): string {
  const parts = word.replaceAll('*', '').split('_');
  const letters = parts.join('');
  const [first = '', ...others] = letters;
  // a vowel alone is a word of its own: "e stupida"
  const blank = others.length > 2 && !/[aeiou]/.test(first) ? '|\\s' : '';
  const before = word.startsWith('*') ? '[a-z]*' : '';
  const after = word.endsWith('*') ? '[a-z]*' : 's*';
  const rest = others.map((letter) => `${letter}+`).join(INSIDE);
  const whole = `${before}${first}+(?:${INSIDE}${blank})${rest}${after}`;
  if (letters.length < 3) return whole;
  const more = word.endsWith('*') ? `(?:${APART}[a-z](?![a-z]))*` : '';
  const set = `${whole}|${[...letters].join(APART)}${more}`;
  if (letters.length < 4) return set;
  // nothing may stand around it: "comer da horta", "o boi olha"
  const meet = parts.length > 1 ? parts[0]?.length : 0;
  const gaps = others.map((letter, i) => `${i && i + 1 !== meet ? '\\s?' : ''}${letter}+`);
  return `${set}|${first}+${gaps.join('')}${word.endsWith('*') ? '[a-z]?' : ''}s*`;
}
const FOUL = new RegExp(
  `(?<![a-z])(?:${WORDS.trim().split(/\s+/).map(forms).join('|')})(?![a-z])`,
  'g',
);

/** Signs and digits that stand for letters. */
const asLetters = (plain: string) =>
  plain.replace(/[013457@$]|!(?=[a-z])/g, (sign) => LOOKS[sign] ?? sign);

/** Stars what is foul in a text once its letters are plain ones; with a reading, signs are letters, too. */
function star(text: string, read?: Reading): string {
  let plain = '';
  /** where each plain letter stands in the text */
  const at: number[] = [];
  let i = 0;
  for (const sign of text) {
    for (const letter of sign.normalize('NFKD').replace(/\p{M}/gu, '')) {
      const small = letter.toLowerCase();
      const letters = read?.[letter] ?? read?.[small] ?? small;
      for (let n = 0; n < letters.length; n++) at.push(i);
      plain += letters;
    }
    i += sign.length;
  }
  let cleaned = '';
  let done = 0;
  for (const { 0: found, index } of (read ? asLetters(plain) : plain).matchAll(FOUL)) {
    cleaned += `${text.slice(done, at[index])}***`;
    done = at[index + found.length] ?? text.length;
  }
  return cleaned + text.slice(done);
}

export const clean = (text: string): string =>
  [undefined, {}, SEEN, HEARD].reduce<string>((cleaned, read) => star(cleaned, read), text);

/** A name that nobody should have to read; it may be written LikeThis. */
export const isFoul = (name: string): boolean => {
  const apart = name.replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2');
  return clean(name) !== name || clean(apart) !== apart;
};

// Some emoji are joined by such a sign, or coloured by one that follows them.
const JOINS =
  /(?<=\p{Extended_Pictographic}|\p{Emoji_Modifier}|\uFE0F)\u200D(?=\p{Extended_Pictographic})/u;
const COLOURS = /(?<=\p{Extended_Pictographic})\uFE0F/u;
const UNSEEN = new RegExp(
  `(${JOINS.source}|${COLOURS.source})|[\\p{Cf}\\p{Default_Ignorable_Code_Point}\\u2800]`,
  'gu',
);

/** No language of its players needs more marks on a letter; a tower of them stands on the lines above. */
const TOWER = /(\p{M}{2})\p{M}+/gu;

/** One line, without signs that can't be seen: they would hide a word, or turn the text around. */
export const oneLine = (text: string): string =>
  text
    .replace(/[\p{Cc}\p{Zl}\p{Zp}]+/gu, ' ')
    .replace(UNSEEN, '$1')
    .replace(TOWER, '$1');
