import * as v from 'valibot';
import { or } from '../../engine/core/outside';
import { remembered } from '../../shell/device';

export type LetterKind = 'sugestao' | 'suporte';

/** Maximum lengths in characters, as players count them: an emoji is one. */
export const TITLE_MOST = 60;
export const TEXT_MOST = 2000;

const letter = v.object({
  t: or(v.string(), ''),
  x: or(v.string(), ''),
  k: or(v.picklist(['sugestao', 'suporte']), 'sugestao'),
});
const kept = remembered('trv-sugestao', letter, v.parse(letter, {}));

const cut = (text: string, most: number) => [...text].slice(0, most).join('');

/** Returns the letter that was written but not sent, even before a reload. */
export function readDraft(): { kind: LetterKind; title: string; text: string } {
  const { t, x, k } = kept.read();
  return { kind: k, title: cut(t, TITLE_MOST), text: cut(x, TEXT_MOST) };
}

/** Saves the unsent letter. Without an argument, deletes it. */
export function keepDraft(draft?: { kind: LetterKind; title: string; text: string }): void {
  if (draft) kept.keep({ t: draft.title, x: draft.text, k: draft.kind });
  else kept.forget();
}
