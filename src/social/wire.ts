import * as v from 'valibot';
import { or, text, whole } from '../engine/core/outside';

// What the server tells of other players. Texts are players' own: they are shown, never read as markup.

export const person = v.object({
  id: whole(1),
  nick: text(40),
  lvl: or(whole(), 0),
  /** of his farm's house, 1 to 4; 0 without a farm */
  casa: or(whole(0, 4), 0),
  look: v.optional(v.unknown()),
  /** when he last played, in ms since the epoch; 0 unknown */
  jogou: or(whole(), 0),
  /** sim: friends; pedi: the player asked him; pediu: he asked the player */
  amigo: or(v.nullable(v.picklist(['sim', 'pedi', 'pediu'])), null),
  curtidas: or(whole(), 0),
  /** he makes the game */
  dev: or(v.boolean(), false),
  /** the player himself */
  eu: or(v.boolean(), false),
  // in lists of visits: when, whether he liked the farm, and whether that is news
  em: or(whole(), 0),
  curtiu: or(v.boolean(), false),
  novo: or(v.boolean(), false),
  /** in rankings */
  valor: or(whole(), 0),
  /** of a visited farm's owner: liked by the player today */
  curti: or(v.boolean(), false),
});
export type Person = v.InferOutput<typeof person>;

/** Help that a visitor did: its kind, what it was done to, and what came of it. */
export const AJUDAS = [
  'arvore',
  'pedra',
  'minerio',
  'peixe',
  'colher',
  'regar',
  'coletar',
  'plantar',
  'racao',
  'obra',
] as const;
export const helpItem = v.object({
  t: v.picklist(AJUDAS),
  k: v.pipe(text(60), v.minLength(1)),
  d: or(
    v.nullable(
      v.object({
        m: v.optional(whole(0, 99)),
        p: v.optional(text(30)),
        c: v.optional(text(30)),
        n: v.optional(v.union([whole(0, 99), text(40)])),
        b: v.optional(text(30)),
      }),
    ),
    null,
  ),
});
export type HelpItem = v.InferOutput<typeof helpItem>;

export const CANAIS = ['mundo', 'amigos', 'priv'] as const;
/** Letters of a message, and of a report's own words. */
export const FALA_MOST = 120;
export const DENUNCIA_MOST = 300;
export const MOTIVOS = ['ofensa', 'propaganda', 'senha', 'outro'] as const;
