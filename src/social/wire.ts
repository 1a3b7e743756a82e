import * as v from 'valibot';
import { or, text, whole } from '../engine/core/outside';

// Messages from the server about other players. Players write the texts in them: show them as text, never as markup.

export const person = v.object({
  id: whole(1),
  nick: text(40),
  lvl: or(whole(), 0),
  /** level of the farm's house, 1 to 4; 0 without a farm */
  casa: or(whole(0, 4), 0),
  look: v.optional(v.unknown()),
  /** when this person last played, in ms since the epoch; 0 if unknown */
  jogou: or(whole(), 0),
  /** sim: a friend of the player; pedi: the player has sent a request; pediu: this person has sent one */
  amigo: or(v.nullable(v.picklist(['sim', 'pedi', 'pediu'])), null),
  curtidas: or(whole(), 0),
  /** a developer of the game */
  dev: or(v.boolean(), false),
  /** the player's own entry */
  eu: or(v.boolean(), false),
  // in lists of visits: when the visit was, whether the visitor liked the farm, and whether the visit is new
  em: or(whole(), 0),
  curtiu: or(v.boolean(), false),
  novo: or(v.boolean(), false),
  /** in rankings: the number that people are ranked by */
  valor: or(whole(), 0),
  /** the player has liked this person's farm today; only sent with a visited farm */
  curti: or(v.boolean(), false),
});
export type Person = v.InferOutput<typeof person>;

const bed = /^-?\d{1,4},-?\d{1,4}$/;
/**
 * The kinds of help that a visitor can give, each with the pattern of its key: the key says which tree, bed or animal
 * was helped with. The owner is told of them in this order. What a kind of help does is declared beside the thing
 * itself: `help('regar', …)`.
 */
export const AJUDAS = {
  /** index of the tree; `:toco` if only its stump was left */
  arvore: /^\d{1,4}(:toco)?$/,
  pedra: /^\d{1,4}$/,
  minerio: /^\d{1,4}$/,
  /** unique id of the fish */
  peixe: /^p[\da-z]{1,20}$/,
  colher: bed,
  /** id of the animal's house, its kind, and its index among the animals of that kind there */
  coletar: /^\d{1,9}:\w{1,20}:\d{1,4}$/,
  regar: bed,
  plantar: bed,
  /** id of the house whose animals were fed */
  racao: /^\d{1,9}$/,
  obra: /^\w{1,20}:\d{1,9}$/,
  /** any other kind of help: its name and its key */
  outra: /^[a-z]\w{0,19}:[\w,:-]{0,38}$/,
} as const;
const kinds = Object.keys(AJUDAS) as (keyof typeof AJUDAS)[];
export const helpItem = v.object({
  t: v.picklist(kinds),
  k: text(60),
  /** details of the result, such as how much was harvested */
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

/** Encodes a kind of help and its key for a message. */
export const packed = (kind: string, key: string): Pick<HelpItem, 't' | 'k'> =>
  Object.hasOwn(AJUDAS, kind)
    ? { t: kind as HelpItem['t'], k: key }
    : { t: 'outra', k: `${kind}:${key}` };

/** Decodes the kind and key of a message; null if they are invalid. */
export function unpacked({ t, k }: HelpItem): [kind: string, key: string] | null {
  if (!AJUDAS[t].test(k)) return null;
  if (t !== 'outra') return [t, k];
  const colon = k.indexOf(':');
  const kind = k.slice(0, colon);
  // a kind with a pattern of its own isn't accepted as `outra`, which would bypass that pattern
  return Object.hasOwn(AJUDAS, kind) ? null : [kind, k.slice(colon + 1)];
}

export const CANAIS = ['mundo', 'amigos', 'priv'] as const;
/** Maximum length of a chat message, in characters. */
export const FALA_MOST = 120;
/** Maximum length of the text in a report, in characters. */
export const DENUNCIA_MOST = 300;
export const MOTIVOS = ['ofensa', 'propaganda', 'senha', 'outro'] as const;
