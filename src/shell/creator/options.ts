import { pick, randomSource } from '../../engine/core/random';
import {
  BEARD_TYPES,
  BODY_TYPES,
  BOTTOM_TYPES,
  HAIR_TYPES,
  HAT_TYPES,
  type Look,
} from '../../engine/models/look';

// Fields of the saved look. `hatC` is the hat's colour, `hair` the hair's colour, and `hairS` the hairstyle.
type ColourField = 'hatC' | 'hair' | 'shirt' | 'pants' | 'boots' | 'skin';
type StyleField = 'hat' | 'hairS' | 'beard' | 'bottom';

/** Colours to choose from, with the names that tooltips and screen readers use. */
export const LOOK_OPTS: Record<ColourField, readonly (readonly [name: string, colour: number])[]> =
  {
    hatC: [
      ['Palha', 0xe8c872],
      ['Caramelo', 0xc98a3c],
      ['Marrom', 0x6b4a2f],
      ['Branco', 0xf2efe6],
      ['Preto', 0x2b2724],
      ['Vermelho', 0xd2493f],
      ['Azul', 0x3f6fa8],
      ['Verde', 0x4f9a36],
      ['Rosa', 0xe58bb0],
    ],
    hair: [
      ['Preto', 0x2b1d14],
      ['Castanho', 0x6b3f1d],
      ['Castanho claro', 0xa0662e],
      ['Loiro', 0xd9a441],
      ['Ruivo', 0xc0563f],
      ['Grisalho', 0x9a9a9a],
      ['Branco', 0xf2efe6],
      ['Azul', 0x6a8fd8],
      ['Rosa', 0xe07ab0],
    ],
    shirt: [
      ['Vermelha', 0xc8463c],
      ['Azul', 0x3f6fa8],
      ['Verde', 0x4f9a36],
      ['Amarela', 0xe9c46a],
      ['Laranja', 0xe8762b],
      ['Roxa', 0x8a5ab8],
      ['Rosa', 0xd98aa8],
      ['Branca', 0xf2efe6],
      ['Preta', 0x2b2724],
    ],
    pants: [
      ['Jeans', 0x3f6fa8],
      ['Azul-escuro', 0x2f4a6e],
      ['Marrom', 0x6b4a2f],
      ['Verde-oliva', 0x5a6b3a],
      ['Vinho', 0x8a3a2a],
      ['Cinza', 0x9a8f80],
      ['Bege', 0xc9a46a],
      ['Preta', 0x2b2724],
    ],
    boots: [
      ['Marrom', 0x4b3323],
      ['Preta', 0x2b2724],
      ['Couro', 0x8a5a33],
      ['Vinho', 0x6b2a20],
      ['Verde', 0x4f6b3a],
      ['Areia', 0xd2b48c],
      ['Amarela', 0xe9c46a],
    ],
    skin: [
      ['Clara', 0xf6d2b0],
      ['Média clara', 0xf0c08c],
      ['Média', 0xd9a26e],
      ['Morena', 0xb97a4a],
      ['Morena escura', 0x8d5a34],
      ['Escura', 0x5e3b22],
    ],
  };

/** Styles to choose from, each with the prefix of its icons' keys. */
export const LOOK_TILES: Record<StyleField, { types: typeof HAT_TYPES; iconPrefix: string }> = {
  hat: { types: HAT_TYPES, iconPrefix: 'hat_' },
  hairS: { types: HAIR_TYPES, iconPrefix: 'hair_' },
  beard: { types: BEARD_TYPES, iconPrefix: 'beard_' },
  bottom: { types: BOTTOM_TYPES, iconPrefix: 'bottom_' },
};

/** A row of choices: its label, the field of the look that it changes, and a condition for showing it. */
export type LookRow =
  | { label: string; style: StyleField }
  | { label: string; colourField: ColourField; isShown?: (look: Look) => boolean }
  | { label: string; body: true };

export const LOOK_TABS: Record<'head' | 'body', { name: string; rows: LookRow[] }> = {
  head: {
    name: 'Cabeça',
    rows: [
      { label: 'Chapéu', style: 'hat' },
      { label: 'Cor do chapéu', colourField: 'hatC', isShown: ({ hat }) => hat !== 'nada' },
      { label: 'Cabelo', style: 'hairS' },
      { label: 'Cor do cabelo', colourField: 'hair' },
      { label: 'Barba', style: 'beard' },
    ],
  },
  body: {
    name: 'Corpo e roupa',
    rows: [
      { label: 'Corpo', body: true },
      { label: 'Pele', colourField: 'skin' },
      { label: 'Camisa', colourField: 'shirt' },
      { label: 'Calça ou saia', style: 'bottom' },
      { label: 'Cor da roupa', colourField: 'pants' },
      { label: 'Botas', colourField: 'boots' },
    ],
  },
};

/**
 * Styles that change when the player chooses a body, by the new body. A field of the look that has the old style (null:
 * any style) gets the new one.
 */
const BODY_SUGGEST: Record<
  string,
  [field: StyleField, oldStyle: string | null, newStyle: string][]
> = {
  f: [
    ['hairS', 'curto', 'rabo'],
    ['bottom', 'macacao', 'jardineira'],
    ['beard', null, 'nada'],
  ],
  m: [
    ['hairS', 'rabo', 'curto'],
    ['bottom', 'jardineira', 'macacao'],
  ],
};

/** Changes the body of a look, and the styles that usually go with it. */
export function setBody(look: Look, body: string): void {
  if (look.body === body) return;
  for (const [field, oldStyle, newStyle] of BODY_SUGGEST[body] ?? []) {
    if (oldStyle === null || look[field] === oldStyle) look[field] = newStyle;
  }
  look.body = body;
}

/** Chooses a random look; the body only if `withBody` is true. */
export function randomizeLook(look: Look, withBody: boolean): void {
  for (const field in LOOK_OPTS) {
    look[field as ColourField] = pick(LOOK_OPTS[field as ColourField])[1];
  }
  for (const field in LOOK_TILES) {
    look[field as StyleField] = pick(LOOK_TILES[field as StyleField].types)[0];
  }
  if (withBody) look.body = pick(BODY_TYPES)[0];
  if (look.body === 'f' || randomSource.next() < 0.55) look.beard = 'nada';
}
