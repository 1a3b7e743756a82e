// Replaces swear words by ***, even if their letters are disguised (m3rda) or spaced out (m e r d a).

/**
 * Swear words. `*`: more letters may stand there. `_`: with a blank there, the letters are part of two ordinary words,
 * as in "a cor no céu". Words for chicks, cows, donkeys and deer are missing, because a farm has them.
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

/** Maps letters of other alphabets to Portuguese ones. */
type Reading = Readonly<Record<string, string>>;
const reading = (...rows: [signs: string, letters: string][]): Reading =>
  Object.fromEntries(
    rows.flatMap(([signs, letters]) => [...signs].map((sign, i) => [sign, letters.charAt(i)])),
  );

/** Letters of other alphabets, by what they look like. */
const SEEN = reading(
  ['I1øðđłı', 'lloddli'],
  ['аеорсухкмтвнгяіѕј', 'aeopcyxkmtbhrrisj'],
  ['αβεηικνορτυχ', 'abenikvoptux'],
  ['ᴀʙᴄᴅᴇꜰɢʜɪᴊᴋʟᴍɴᴏᴘʀꜱᴛᴜᴠᴢ', 'abcdefghijklmnoprstuvz'],
);
/** Letters of other alphabets, by what they sound like. */
const HEARD = reading(
  ['абвгдежзиклмнопрстуфхцшыэ', 'abvgdejziklmnoprstufxcxie'],
  ['αβγδεζηικλμνοπρσςτυφχω', 'abgdeziiklmnoprsstufxo'],
);

/** Pattern for signs between two letters of a word, as in "mer.da". */
const INSIDE = '[^a-z\\d\\s,;:!?]{0,2}';
/** Pattern for what separates spaced-out letters, as in "m e r d a". */
const APART = '[^a-z\\d]{1,3}';

/** Returns the pattern for all spellings of a word: "merda", "meeerda", "mer.da", "m erda", "mer da", "m e r d a". */
function forms(word: string): string {
  const parts = word.replaceAll('*', '').split('_');
  const letters = parts.join('');
  const [first = '', ...others] = letters;
  // no blank after a first vowel, which is a word of its own: "e stupida"
  const blank = others.length > 2 && !/[aeiou]/.test(first) ? '|\\s' : '';
  const before = word.startsWith('*') ? '[a-z]*' : '';
  const after = word.endsWith('*') ? '[a-z]*' : 's*';
  const rest = others.map((letter) => `${letter}+`).join(INSIDE);
  const whole = `${before}${first}+(?:${INSIDE}${blank})${rest}${after}`;
  if (letters.length < 3) return whole;
  const more = word.endsWith('*') ? `(?:${APART}[a-z](?![a-z]))*` : '';
  const set = `${whole}|${[...letters].join(APART)}${more}`;
  if (letters.length < 4) return set;
  // blanks may stand between the letters, but then no other letter may touch the word: "comer da horta" is harmless
  const meet = parts.length > 1 ? parts[0]?.length : 0;
  const gaps = others.map((letter, i) => `${i && i + 1 !== meet ? '\\s?' : ''}${letter}+`);
  return `${set}|${first}+${gaps.join('')}${word.endsWith('*') ? '[a-z]?' : ''}s*`;
}
const FOUL = new RegExp(
  `(?<![a-z])(?:${WORDS.trim().split(/\s+/).map(forms).join('|')})(?![a-z])`,
  'g',
);

/** Replaces digits and signs by the letters for which they stand. */
const asLetters = (plain: string) =>
  plain.replace(/[013457@$]|!(?=[a-z])/g, (sign) => LOOKS[sign] ?? sign);

/**
 * Replaces swear words by ***, whatever accents and capitals they have. With an alphabet, its letters are read as
 * Portuguese ones, and digits and signs as letters.
 */
function star(text: string, read?: Reading): string {
  let plain = '';
  /** index in `text` of each letter of `plain` */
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

/** True if a name contains a swear word, even if it is written LikeThis. */
export const isFoul = (name: string): boolean => {
  const apart = name.replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2');
  return clean(name) !== name || clean(apart) !== apart;
};

// Invisible characters that belong to emoji: one joins two of them, and one after an emoji makes it coloured.
const JOINS =
  /(?<=\p{Extended_Pictographic}|\p{Emoji_Modifier}|\uFE0F)\u200D(?=\p{Extended_Pictographic})/u;
const COLOURS = /(?<=\p{Extended_Pictographic})\uFE0F/u;
const UNSEEN = new RegExp(
  `(${JOINS.source}|${COLOURS.source})|[\\p{Cf}\\p{Default_Ignorable_Code_Point}\\u2800]`,
  'gu',
);

/** Accents after the second one on a letter. No language of the players needs them, and a pile covers other lines. */
const TOWER = /(\p{M}{2})\p{M}+/gu;

/** Returns a text in one line, without invisible characters, which could hide a swear word or reverse the text. */
export const oneLine = (text: string): string =>
  text
    .replace(/[\p{Cc}\p{Zl}\p{Zp}]+/gu, ' ')
    .replace(UNSEEN, '$1')
    .replace(TOWER, '$1');
