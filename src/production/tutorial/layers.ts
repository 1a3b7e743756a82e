import './tutorial.css';
import { html, render } from 'lit-html';

/** Contains the tutorial's layers, above the page. */
export const root = document.createElement('div');
root.id = 'tut';
root.hidden = true;
document.body.append(root);

const layer = (cls: string) => {
  const part = document.createElement('div');
  part.className = cls;
  part.hidden = true;
  root.append(part);
  return part;
};

// the lowest layer first

/** Darkens everything that can't be pressed. */
export const shade = layer('tut-shade');
/** Frame around the highlighted control. */
export const ring = layer('tut-ring');
/** Arrow that points at the highlighted control. */
export const hand = layer('tut-hand');
/** Text beside that arrow. */
export const bubble = layer('tut-bubble');
/** Arrow towards a place in the world that isn't visible. */
export const edge = layer('tut-edge');
export const card = layer('tut-card');
card.setAttribute('aria-live', 'polite');

for (const arrow of [hand, edge]) {
  render(
    html`
      <svg viewBox="0 0 32 32" aria-hidden="true">
        <path d="M11 3h10v12h7L16 29 4 15h7Z" fill="#ffd84a" stroke="#4a2a12" stroke-width="2.6" stroke-linejoin="round" />
      </svg>
    `,
    arrow,
  );
}
