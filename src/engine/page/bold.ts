import { html } from 'lit-html';

/** Returns a template that shows the words between <b> and </b> in bold. Other markup in the text has no effect. */
export const withBoldWords = (text: string) =>
  text.split(/<\/?b>/).map((part, partIndex) => (partIndex % 2 ? html`<b>${part}</b>` : part));
