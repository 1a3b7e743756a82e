// Replaces swear words by ***, even if their letters are disguised (m3rda) or spaced out (m e r d a).

/**
 * Swear words. `*` stands for any letters. `_` marks a place where a blank makes the word harmless: "corno" is a swear
 * word, but "cor no" in "a cor no céu" isn't. Words for chicks, cows, donkeys and deer are missing, because a farm has
 * them.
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

/** Letters that players replace by similar digits and signs. */
const LETTERS_BY_SIGN: Record<string, string> = {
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
type LetterMap = Readonly<Record<string, string>>;
const createLetterMap = (...rows: [foreignLetters: string, letters: string][]): LetterMap =>
  Object.fromEntries(
    rows.flatMap(([foreignLetters, letters]) =>
      [...foreignLetters].map((foreignLetter, index) => [foreignLetter, letters.charAt(index)]),
    ),
  );

/** Letters of other alphabets, and the Portuguese letters that look like them. */
const LETTERS_BY_LOOK = createLetterMap(
  ['I1øðđłı', 'lloddli'],
  ['аеорсухкмтвнгяіѕј', 'aeopcyxkmtbhrrisj'],
  ['αβεηικνορτυχ', 'abenikvoptux'],
  ['ᴀʙᴄᴅᴇꜰɢʜɪᴊᴋʟᴍɴᴏᴘʀꜱᴛᴜᴠᴢ', 'abcdefghijklmnoprstuvz'],
);
/** Letters of other alphabets, and the Portuguese letters that sound like them. */
const LETTERS_BY_SOUND = createLetterMap(
  ['абвгдежзиклмнопрстуфхцшыэ', 'abvgdejziklmnoprstufxcxie'],
  ['αβγδεζηικλμνοπρσςτυφχω', 'abgdeziiklmnoprsstufxo'],
);

/** Pattern for signs inside a word, as in "mer.da". */
const SIGNS_INSIDE_PATTERN = '[^a-z\\d\\s,;:!?]{0,2}';
/** Pattern for blanks and signs between single letters, as in "m e r d a". */
const SEPARATORS_PATTERN = '[^a-z\\d]{1,3}';

/** Returns the pattern for all spellings of a word: "merda", "meeerda", "mer.da", "m erda", "mer da", "m e r d a". */
function wordPattern(word: string): string {
  const parts = word.replaceAll('*', '').split('_');
  const letters = parts.join('');
  const [firstLetter = '', ...otherLetters] = letters;
  // in longer words, allow a blank after the first letter ("m erda"), but not after a vowel: "a" and "e" are real words
  const blankPattern = otherLetters.length > 2 && !/[aeiou]/.test(firstLetter) ? '|\\s' : '';
  const prefixPattern = word.startsWith('*') ? '[a-z]*' : '';
  const suffixPattern = word.endsWith('*') ? '[a-z]*' : 's*';
  const restPattern = otherLetters.map((letter) => `${letter}+`).join(SIGNS_INSIDE_PATTERN);
  const joinedPattern = `${prefixPattern}${firstLetter}+(?:${SIGNS_INSIDE_PATTERN}${blankPattern})${restPattern}${suffixPattern}`;
  if (letters.length < 3) return joinedPattern;
  const spacedSuffixPattern = word.endsWith('*') ? `(?:${SEPARATORS_PATTERN}[a-z](?![a-z]))*` : '';
  const joinedOrSpacedPattern = `${joinedPattern}|${[...letters].join(SEPARATORS_PATTERN)}${spacedSuffixPattern}`;
  if (letters.length < 4) return joinedOrSpacedPattern;
  // Also find words with blanks in only some places, as in "mer da". No letters may come before such a word, because
  // "comer da horta" is harmless. No blank may be at the word's `_`, because "a cor no céu" is harmless, too.
  const harmlessBlankIndex = parts.length > 1 ? parts[0]?.length : 0;
  const lettersWithBlanks = otherLetters.map(
    (letter, letterIndex) =>
      `${letterIndex && letterIndex + 1 !== harmlessBlankIndex ? '\\s?' : ''}${letter}+`,
  );
  return `${joinedOrSpacedPattern}|${firstLetter}+${lettersWithBlanks.join('')}${word.endsWith('*') ? '[a-z]?' : ''}s*`;
}
const SWEAR_PATTERN = new RegExp(
  `(?<![a-z])(?:${SWEAR_WORDS.trim().split(/\s+/).map(wordPattern).join('|')})(?![a-z])`,
  'g',
);

/** Replaces digits and signs by the letters that they look like. */
const replaceDigitsAndSigns = (text: string) =>
  text.replace(/[013457@$]|!(?=[a-z])/g, (sign) => LETTERS_BY_SIGN[sign] ?? sign);

/**
 * Replaces swear words by ***, ignoring accents and capitals. With a letter map, even an empty one, also finds words in
 * which digits and signs replace letters. The map's foreign letters count as the Portuguese ones.
 */
function maskSwearWords(text: string, letterMap?: LetterMap): string {
  let plainText = '';
  /** for each letter of `plainText`, the index in `text` of the character that it comes from */
  const textIndexes: number[] = [];
  let textIndex = 0;
  for (const character of text) {
    for (const letter of character.normalize('NFKD').replace(/\p{M}/gu, '')) {
      const lowerCaseLetter = letter.toLowerCase();
      const plainLetters = letterMap?.[letter] ?? letterMap?.[lowerCaseLetter] ?? lowerCaseLetter;
      for (let letterIndex = 0; letterIndex < plainLetters.length; letterIndex++)
        textIndexes.push(textIndex);
      plainText += plainLetters;
    }
    textIndex += character.length;
  }
  let maskedText = '';
  let copiedLength = 0;
  for (const { 0: foundWord, index: plainIndex } of (letterMap
    ? replaceDigitsAndSigns(plainText)
    : plainText
  ).matchAll(SWEAR_PATTERN)) {
    maskedText += `${text.slice(copiedLength, textIndexes[plainIndex])}***`;
    copiedLength = textIndexes[plainIndex + foundWord.length] ?? text.length;
  }
  return maskedText + text.slice(copiedLength);
}

/**
 * Replaces swear words by ***. Searches the text as it is written (`undefined`), then with digits and signs as letters
 * (`{}`), and then with letters of other alphabets, too.
 */
export const censor = (text: string): string =>
  [undefined, {}, LETTERS_BY_LOOK, LETTERS_BY_SOUND].reduce<string>(
    (maskedText, letterMap) => maskSwearWords(maskedText, letterMap),
    text,
  );

/** True if a name contains a swear word, even between other words, as in "ReiDaPorra". */
export const hasSwearWord = (name: string): boolean => {
  const separatedWords = name.replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2');
  return censor(name) !== name || censor(separatedWords) !== separatedWords;
};

// Invisible characters that belong to emoji, so they stay: the joiner combines two emoji into one, and the colour
// selector after an emoji makes it coloured.
const EMOJI_JOINER =
  /(?<=\p{Extended_Pictographic}|\p{Emoji_Modifier}|\uFE0F)\u200D(?=\p{Extended_Pictographic})/u;
const EMOJI_COLOUR_SELECTOR = /(?<=\p{Extended_Pictographic})\uFE0F/u;
const INVISIBLE_CHARACTERS = new RegExp(
  `(${EMOJI_JOINER.source}|${EMOJI_COLOUR_SELECTOR.source})|[\\p{Cf}\\p{Default_Ignorable_Code_Point}\\u2800]`,
  'gu',
);

/** All accents after a letter's second one. No player's language needs them, and many of them cover other lines. */
const EXTRA_ACCENTS = /(\p{M}{2})\p{M}+/gu;

/** Returns a text as one line, without invisible characters, because these can hide swear words or reverse the text. */
export const toOneLine = (text: string): string =>
  text
    .replace(/[\p{Cc}\p{Zl}\p{Zp}]+/gu, ' ')
    .replace(INVISIBLE_CHARACTERS, '$1')
    .replace(EXTRA_ACCENTS, '$1');
