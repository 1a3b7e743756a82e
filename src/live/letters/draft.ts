import * as v from 'valibot';
import { or } from '../../engine/core/outside';
import { lsGet, lsSet } from '../../online/account/state';

export type LetterKind = 'sugestao' | 'suporte';

/** Letters as the player counts them. */
export const TITLE_MOST = 60;
export const TEXT_MOST = 2000;

const KEY = 'trv-sugestao';
const kept = v.object({
  t: or(v.string(), ''),
  x: or(v.string(), ''),
  k: or(v.picklist(['sugestao', 'suporte']), 'sugestao'),
});

const cut = (text: string, most: number) => [...text].slice(0, most).join('');

/** What was written and not sent yet, here or before the page was closed. */
export function readDraft(): { kind: LetterKind; title: string; text: string } {
  const read = v.safeParse(kept, lsGet(KEY));
  const { t, x, k } = read.success ? read.output : v.parse(kept, {});
  return { kind: k, title: cut(t, TITLE_MOST), text: cut(x, TEXT_MOST) };
}

/** Keeps it; without anything, forgets it. */
export const keepDraft = (draft?: { kind: LetterKind; title: string; text: string }) =>
  void lsSet(KEY, draft ? { t: draft.title, x: draft.text, k: draft.kind } : null);
