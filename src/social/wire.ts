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

const bed = /^-?\d{1,4},-?\d{1,4}$/;
/**
 * What a visitor can help with, and how the thing that he helped with is called, in the order in which
 * its owner hears of it. The rest of each stands beside the thing: `help('regar', …)`.
 */
export const AJUDAS = {
  /** its number, and whether only the stump stood */
  arvore: /^\d{1,4}(:toco)?$/,
  pedra: /^\d{1,4}$/,
  minerio: /^\d{1,4}$/,
  /** a name that no other fish ever has */
  peixe: /^p[\da-z]{1,20}$/,
  colher: bed,
  /** its house, its kind, and its place among those */
  coletar: /^\d{1,9}:\w{1,20}:\d{1,4}$/,
  regar: bed,
  plantar: bed,
  /** the house of those that are fed */
  racao: /^\d{1,9}$/,
  obra: /^\w{1,20}:\d{1,9}$/,
  /** every other kind: its name, and its key */
  outra: /^[a-z]\w{0,19}:[\w,:-]{0,38}$/,
} as const;
const kinds = Object.keys(AJUDAS) as (keyof typeof AJUDAS)[];
export const helpItem = v.object({
  t: v.picklist(kinds),
  k: text(60),
  /** what came of it */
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

/** A kind of help and its key, as they travel. */
export const packed = (kind: string, key: string): Pick<HelpItem, 't' | 'k'> =>
  Object.hasOwn(AJUDAS, kind)
    ? { t: kind as HelpItem['t'], k: key }
    : { t: 'outra', k: `${kind}:${key}` };

/** The same, read from a message; nothing when it is none. */
export function unpacked({ t, k }: HelpItem): [kind: string, key: string] | null {
  if (!AJUDAS[t].test(k)) return null;
  if (t !== 'outra') return [t, k];
  const colon = k.indexOf(':');
  const kind = k.slice(0, colon);
  // what has a form of its own is held to it
  return Object.hasOwn(AJUDAS, kind) ? null : [kind, k.slice(colon + 1)];
}

export const CANAIS = ['mundo', 'amigos', 'priv'] as const;
/** Letters of a message, and of a report's own words. */
export const FALA_MOST = 120;
export const DENUNCIA_MOST = 300;
export const MOTIVOS = ['ofensa', 'propaganda', 'senha', 'outro'] as const;
