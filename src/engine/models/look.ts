/** How a person looks. Ids, such as that of the hat, are stored in saved games and are part of icons' names. */
export interface Look {
  body: string;
  hat: string;
  /** colour of the hat */
  hatC: number;
  /** hair style */
  hairS: string;
  /** colour of hair, beard and eyebrows */
  hair: number;
  beard: string;
  /** trousers, overall or skirt, in the colour `pants` */
  bottom: string;
  /** colour of the shirt; the fields below are colours, too */
  shirt: number;
  /** colour of `bottom`, whatever garment it is */
  pants: number;
  boots: number;
  skin: number;
}

/** Height of the neck, in metres. */
export const HEAD_NECK = 1.6;
/** Height of the head's centre, in metres. */
export const HEAD_Y = 1.86;
/** Radius of the head, in metres. */
export const HEAD_R = 0.38;

/** The default look, which completes a partial one. */
export const LOOK0: Readonly<Look> = {
  body: 'm',
  hat: 'palha',
  hatC: 0xe8c872,
  hairS: 'curto',
  hair: 0x6b3f1d,
  beard: 'nada',
  bottom: 'macacao',
  shirt: 0xc8463c,
  pants: 0x3f6fa8,
  boots: 0x4b3323,
  skin: 0xf0c08c,
};

/** Returns the article that a person's name has in Portuguese: "o Tonico", "a Dona Marta". */
export const personArticle = ({ look }: { look: Partial<Look> }) => (look.body === 'f' ? 'a' : 'o');

/** The options for one part of a look, in the order in which the character creator shows them. */
type Choices = readonly (readonly [id: string, name: string])[];

export const BODY_TYPES: Choices = [
  ['m', 'Masculino'],
  ['f', 'Feminino'],
];

export const HAT_TYPES: Choices = [
  ['nada', 'Sem chapéu'],
  ['palha', 'Palha'],
  ['cowboy', 'Cowboy'],
  ['pescador', 'Pescador'],
  ['bone', 'Boné'],
  ['bonetras', 'Boné para trás'],
  ['gorro', 'Gorro'],
];

/** Hair styles: short, spiky, with a fringe, long, ponytail, bun, curly, bald. */
export const HAIR_TYPES: Choices = [
  ['curto', 'Curto'],
  ['espetado', 'Espetado'],
  ['franja', 'Franja'],
  ['comprido', 'Comprido'],
  ['rabo', 'Rabo de cavalo'],
  ['coque', 'Coque'],
  ['cacheado', 'Cacheado'],
  ['careca', 'Careca'],
];

/** Beards: none, moustache, short, full. */
export const BEARD_TYPES: Choices = [
  ['nada', 'Sem barba'],
  ['bigode', 'Bigode'],
  ['curta', 'Barba curta'],
  ['cheia', 'Barbão'],
];

/** Garments for the legs: overall, overall with a skirt, trousers, skirt, shorts. */
export const BOTTOM_TYPES: Choices = [
  ['macacao', 'Macacão'],
  ['jardineira', 'Jardineira de saia'],
  ['calca', 'Calça'],
  ['saia', 'Saia'],
  ['short', 'Short'],
];
