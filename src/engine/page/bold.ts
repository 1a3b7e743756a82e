import { html } from 'lit-html';

/** A text whose words between <b> and </b> are bold; nothing else in it is markup. */
export const bold = (text: string) =>
  text.split(/<\/?b>/).map((part, i) => (i % 2 ? html`<b>${part}</b>` : part));
