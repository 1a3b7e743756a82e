import './tutorial.css';
import { html, render } from 'lit-html';

/** Lies over the page while there is something to learn. */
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

// the lowest first

/** Over all that can't be pressed. */
export const shade = layer('tut-shade');
/** Around the control that is highlighted, the arrow that points at it, and what that says. */
export const ring = layer('tut-ring');
export const hand = layer('tut-hand');
export const bubble = layer('tut-bubble');
/** The arrow that shows the way. */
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
