import * as v from 'valibot';
import { integer, orDefault, text } from '../engine/core/schemas';

// Messages from the server about other players. Players write the texts in them: show them as text, never as markup.

export const personSchema = v.object({
  id: integer(1),
  nick: text(40),
  lvl: orDefault(integer(), 0),
  /** level of the farm's house, 1 to 4; 0 without a farm */
  casa: orDefault(integer(0, 4), 0),
  look: v.optional(v.unknown()),
  /** when this person last played, in ms since the epoch; 0 if unknown */
  jogou: orDefault(integer(), 0),
  /** sim: a friend of the player; pedi: the player has sent a request; pediu: this person has sent one */
  amigo: orDefault(v.nullable(v.picklist(['sim', 'pedi', 'pediu'])), null),
  /** number of likes for this person's farm */
  curtidas: orDefault(integer(), 0),
  /** true for a developer of the game */
  dev: orDefault(v.boolean(), false),
  /** true for the player's own entry */
  eu: orDefault(v.boolean(), false),
  /** in lists of visits: when this person came, in ms since the epoch */
  em: orDefault(integer(), 0),
  /** in lists of visits: true if this person liked the farm */
  curtiu: orDefault(v.boolean(), false),
  /** in lists of visits: true if the player hasn't seen the visit in the list yet */
  novo: orDefault(v.boolean(), false),
  /** in rankings: the number that people are ranked by */
  valor: orDefault(integer(), 0),
  /** true if the player has liked this person's farm today; only sent with a visited farm */
  curti: orDefault(v.boolean(), false),
});
export type Person = v.InferOutput<typeof personSchema>;

/** Position of a bed in the grid, as "i,j". */
const BED_KEY_PATTERN = /^-?\d{1,4},-?\d{1,4}$/;
/**
 * The kinds of help: what a visitor can do for a farm's owner. Each has the pattern of its key, which identifies the
 * tree, the bed or whatever else the visitor worked on. The banner that tells the owner about the help lists the kinds
 * in this order. Other modules define what each kind does, with `defineVisitorHelp('regar', …)`.
 */
export const HELP_KEY_PATTERNS = {
  /** felled a tree: its index, and `:toco` if only the stump was left */
  arvore: /^\d{1,4}(:toco)?$/,
  /** broke a rock: its index */
  pedra: /^\d{1,4}$/,
  /** mined a vein of ore: its index */
  minerio: /^\d{1,4}$/,
  /** caught a fish: a unique id */
  peixe: /^p[\da-z]{1,20}$/,
  /** harvested a bed: its position */
  colher: BED_KEY_PATTERN,
  /** collected an animal's product: id of its house, its kind, and its index among the animals of that kind there */
  coletar: /^\d{1,9}:\w{1,20}:\d{1,4}$/,
  /** watered a bed: its position */
  regar: BED_KEY_PATTERN,
  /** planted a bed: its position */
  plantar: BED_KEY_PATTERN,
  /** fed the animals of a house: its id */
  racao: /^\d{1,9}$/,
  /** sped up a building job: its kind and id */
  obra: /^\w{1,20}:\d{1,9}$/,
  /** any other kind of help: its name and its key */
  outra: /^[a-z]\w{0,19}:[\w,:-]{0,38}$/,
} as const;
const HELP_KINDS = Object.keys(HELP_KEY_PATTERNS) as (keyof typeof HELP_KEY_PATTERNS)[];
/** Something that a visitor did for the owner: `t` is the kind of help, `k` its key, as in `HELP_KEY_PATTERNS`. */
export const helpItemSchema = v.object({
  t: v.picklist(HELP_KINDS),
  k: text(60),
  /** details of the result */
  d: orDefault(
    v.nullable(
      v.object({
        /** amount of wood, stone or ore */
        m: v.optional(integer(0, 99)),
        /** animal's product, or kind of fish */
        p: v.optional(text(30)),
        /** crop */
        c: v.optional(text(30)),
        /** number of harvested pieces, or name of the building job */
        n: v.optional(v.union([integer(0, 99), text(40)])),
        /** type of the building */
        b: v.optional(text(30)),
      }),
    ),
    null,
  ),
});
export type HelpItem = v.InferOutput<typeof helpItemSchema>;

/**
 * Encodes a kind of help and its key for a message. A kind without its own pattern is sent as `outra`, with its name in
 * the key.
 */
export const encodeHelp = (kind: string, key: string): Pick<HelpItem, 't' | 'k'> =>
  Object.hasOwn(HELP_KEY_PATTERNS, kind)
    ? { t: kind as HelpItem['t'], k: key }
    : { t: 'outra', k: `${kind}:${key}` };

/** Decodes the kind and key of a message; null if they are invalid. */
export function decodeHelp({
  t: sentKind,
  k: sentKey,
}: HelpItem): [kind: string, key: string] | null {
  if (!HELP_KEY_PATTERNS[sentKind].test(sentKey)) return null;
  if (sentKind !== 'outra') return [sentKind, sentKey];
  const colonIndex = sentKey.indexOf(':');
  const kind = sentKey.slice(0, colonIndex);
  // a kind with a pattern of its own isn't accepted as `outra`, which would bypass that pattern
  return Object.hasOwn(HELP_KEY_PATTERNS, kind) ? null : [kind, sentKey.slice(colonIndex + 1)];
}

export const CHAT_CHANNELS = ['mundo', 'amigos', 'priv'] as const;
/** Maximum length of a chat message, in characters. */
export const MAX_MESSAGE_LENGTH = 120;
/** Maximum length of the text in a report, in characters. */
export const MAX_REPORT_LENGTH = 300;
export const REPORT_REASONS = ['ofensa', 'propaganda', 'senha', 'outro'] as const;
