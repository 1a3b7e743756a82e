// Replaces swear words by ***, even if their letters are disguised (m3rda) or spaced out (m e r d a).

/**
 * Swear words. `*`: more letters may stand there. `_`: with a blank there, the letters are part of two ordinary words,
 * as in "a cor no céu". Words for chicks, cows, donkeys and deer are missing, because a farm has them.
 */
const SWEAR_WORDS = `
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

const LETTER_OF_SIGN: Record<string, string> = {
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
type Alphabet = Readonly<Record<string, string>>;
const makeAlphabet = (...rows: [signs: string, letters: string][]): Alphabet =>
  Object.fromEntries(
    rows.flatMap(([signs, letters]) => [...signs].map((sign, i) => [sign, letters.charAt(i)])),
  );

/** Letters of other alphabets, by what they look like. */
const LETTERS_BY_LOOK = makeAlphabet(
  ['I1øðđłı', 'lloddli'],
  ['аеорсухкмтвнгяіѕј', 'aeopcyxkmtbhrrisj'],
  ['αβεηικνορτυχ', 'abenikvoptux'],
  ['ᴀʙᴄᴅᴇꜰɢʜɪᴊᴋʟᴍɴᴏᴘʀꜱᴛᴜᴠᴢ', 'abcdefghijklmnoprstuvz'],
);
/** Letters of other alphabets, by what they sound like. */
const LETTERS_BY_SOUND = makeAlphabet(
  ['абвгдежзиклмнопрстуфхцшыэ', 'abvgdejziklmnoprstufxcxie'],
  ['αβγδεζηικλμνοπρσςτυφχω', 'abgdeziiklmnoprsstufxo'],
);

/** Pattern for signs between two letters of a word, as in "mer.da". */
const SIGNS_INSIDE = '[^a-z\\d\\s,;:!?]{0,2}';
/** Pattern for what separates spaced-out letters, as in "m e r d a". */
const SEPARATORS = '[^a-z\\d]{1,3}';

/** Returns the pattern for all spellings of a word: "merda", "meeerda", "mer.da", "m erda", "mer da", "m e r d a". */
function wordPattern(word: string): string {
  const parts = word.replaceAll('*', '').split('_');
  const letters = parts.join('');
  const [first = '', ...others] = letters;
  // no blank after a first vowel, which is a word of its own: "e stupida"
  const blank = others.length > 2 && !/[aeiou]/.test(first) ? '|\\s' : '';
  const before = word.startsWith('*') ? '[a-z]*' : '';
  const after = word.endsWith('*') ? '[a-z]*' : 's*';
  const rest = others.map((letter) => `${letter}+`).join(SIGNS_INSIDE);
  const joined = `${before}${first}+(?:${SIGNS_INSIDE}${blank})${rest}${after}`;
  if (letters.length < 3) return joined;
  const more = word.endsWith('*') ? `(?:${SEPARATORS}[a-z](?![a-z]))*` : '';
  const joinedOrSpaced = `${joined}|${[...letters].join(SEPARATORS)}${more}`;
  if (letters.length < 4) return joinedOrSpaced;
  // blanks may stand between the letters, but then no other letter may touch the word: "comer da horta" is harmless
  const wordBoundary = parts.length > 1 ? parts[0]?.length : 0;
  const withBlanks = others.map(
    (letter, i) => `${i && i + 1 !== wordBoundary ? '\\s?' : ''}${letter}+`,
  );
  return `${joinedOrSpaced}|${first}+${withBlanks.join('')}${word.endsWith('*') ? '[a-z]?' : ''}s*`;
}
const SWEAR_PATTERN = new RegExp(
  `(?<![a-z])(?:${SWEAR_WORDS.trim().split(/\s+/).map(wordPattern).join('|')})(?![a-z])`,
  'g',
);

/** Replaces digits and signs by the letters for which they stand. */
const replaceSigns = (plain: string) =>
  plain.replace(/[013457@$]|!(?=[a-z])/g, (sign) => LETTER_OF_SIGN[sign] ?? sign);

/**
 * Replaces swear words by ***, whatever accents and capitals they have. With an alphabet, its letters are read as
 * Portuguese ones, and digits and signs as letters.
 */
function maskSwearWords(text: string, alphabet?: Alphabet): string {
  let plain = '';
  /** index in `text` of each letter of `plain` */
  const at: number[] = [];
  let i = 0;
  for (const sign of text) {
    for (const letter of sign.normalize('NFKD').replace(/\p{M}/gu, '')) {
      const small = letter.toLowerCase();
      const letters = alphabet?.[letter] ?? alphabet?.[small] ?? small;
      for (let n = 0; n < letters.length; n++) at.push(i);
      plain += letters;
    }
    i += sign.length;
  }
  let cleaned = '';
  let done = 0;
  for (const { 0: found, index } of (alphabet ? replaceSigns(plain) : plain).matchAll(
    SWEAR_PATTERN,
  )) {
    cleaned += `${text.slice(done, at[index])}***`;
    done = at[index + found.length] ?? text.length;
  }
  return cleaned + text.slice(done);
}

export const censor = (text: string): string =>
  [undefined, {}, LETTERS_BY_LOOK, LETTERS_BY_SOUND].reduce<string>(
    (cleaned, alphabet) => maskSwearWords(cleaned, alphabet),
    text,
  );

/** True if a name contains a swear word, even if it is written LikeThis. */
export const hasSwearWord = (name: string): boolean => {
  const apart = name.replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2');
  return censor(name) !== name || censor(apart) !== apart;
};

// Invisible characters that belong to emoji: one joins two of them, and one after an emoji makes it coloured.
const EMOJI_JOINER =
  /(?<=\p{Extended_Pictographic}|\p{Emoji_Modifier}|\uFE0F)\u200D(?=\p{Extended_Pictographic})/u;
const EMOJI_COLOUR = /(?<=\p{Extended_Pictographic})\uFE0F/u;
const INVISIBLE = new RegExp(
  `(${EMOJI_JOINER.source}|${EMOJI_COLOUR.source})|[\\p{Cf}\\p{Default_Ignorable_Code_Point}\\u2800]`,
  'gu',
);

/** Accents after the second one on a letter. No language of the players needs them, and a pile covers other lines. */
const EXTRA_ACCENTS = /(\p{M}{2})\p{M}+/gu;

/** Returns a text in one line, without invisible characters, which could hide a swear word or reverse the text. */
export const toOneLine = (text: string): string =>
  text
    .replace(/[\p{Cc}\p{Zl}\p{Zp}]+/gu, ' ')
    .replace(INVISIBLE, '$1')
    .replace(EXTRA_ACCENTS, '$1');
