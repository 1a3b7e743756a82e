import * as v from 'valibot';
import { orDefault } from '../../engine/core/outside';
import { storedValue } from '../../shell/device';

export type LetterKind = 'sugestao' | 'suporte';

/** Maximum lengths in characters, as players count them: an emoji is one. */
export const MAX_TITLE_LENGTH = 60;
export const MAX_TEXT_LENGTH = 2000;

const letterSchema = v.object({
  t: orDefault(v.string(), ''),
  x: orDefault(v.string(), ''),
  k: orDefault(v.picklist(['sugestao', 'suporte']), 'sugestao'),
});
const savedLetter = storedValue('trv-sugestao', letterSchema, v.parse(letterSchema, {}));

const cut = (text: string, most: number) => [...text].slice(0, most).join('');

/** Returns the letter that was written but not sent, even before a reload. */
export function readDraft(): { kind: LetterKind; title: string; text: string } {
  const { t, x, k } = savedLetter.read();
  return { kind: k, title: cut(t, MAX_TITLE_LENGTH), text: cut(x, MAX_TEXT_LENGTH) };
}

/** Saves the unsent letter. Without an argument, deletes it. */
export function saveDraft(draft?: { kind: LetterKind; title: string; text: string }): void {
  if (draft) savedLetter.keep({ t: draft.title, x: draft.text, k: draft.kind });
  else savedLetter.forget();
}
