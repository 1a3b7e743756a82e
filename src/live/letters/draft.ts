import * as v from 'valibot';
import { orDefault } from '../../engine/core/schemas';
import { storedValue } from '../../shell/device';

export type LetterKind = 'sugestao' | 'suporte';

/** Maximum lengths in characters, as players count them: an emoji is one. */
export const MAX_TITLE_LENGTH = 60;
export const MAX_TEXT_LENGTH = 2000;

/** The unsent letter. It is saved on the device, so the keys must not change. */
const draftSchema = v.object({
  /** title */
  t: orDefault(v.string(), ''),
  /** text */
  x: orDefault(v.string(), ''),
  /** kind of letter */
  k: orDefault(v.picklist(['sugestao', 'suporte']), 'sugestao'),
});
const savedDraft = storedValue('trv-sugestao', draftSchema, v.parse(draftSchema, {}));

const limitLength = (text: string, maxLength: number) => [...text].slice(0, maxLength).join('');

/** Returns the letter that was written but not sent. It is kept when the page reloads. */
export function readDraft(): { kind: LetterKind; title: string; text: string } {
  const { t, x, k } = savedDraft.read();
  return {
    kind: k,
    title: limitLength(t, MAX_TITLE_LENGTH),
    text: limitLength(x, MAX_TEXT_LENGTH),
  };
}

/** Saves the unsent letter. Without an argument, deletes it. */
export function saveDraft(draft?: { kind: LetterKind; title: string; text: string }): void {
  if (draft) savedDraft.write({ t: draft.title, x: draft.text, k: draft.kind });
  else savedDraft.remove();
}
