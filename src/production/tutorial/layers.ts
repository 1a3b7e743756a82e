import './tutorial.css';
import { html, render } from 'lit-html';

/** Contains the tutorial's layers, above the page. */
export const tutorialRoot = document.createElement('div');
tutorialRoot.id = 'tut';
tutorialRoot.hidden = true;
document.body.append(tutorialRoot);

const createLayer = (className: string) => {
  const element = document.createElement('div');
  element.className = className;
  element.hidden = true;
  tutorialRoot.append(element);
  return element;
};

// the lowest layer first

/** Darkens everything that can't be pressed. */
export const darkLayer = createLayer('tut-shade');
/** Frame around the highlighted control. */
export const controlFrame = createLayer('tut-ring');
/** Arrow that points at the highlighted control. */
export const controlArrow = createLayer('tut-hand');
/** Text beside the arrow that points at the control. */
export const controlBubble = createLayer('tut-bubble');
/** Arrow, usually at the screen's edge, towards a place in the world that isn't visible. */
export const edgeArrow = createLayer('tut-edge');
export const tutorialCard = createLayer('tut-card');
tutorialCard.setAttribute('aria-live', 'polite');

for (const arrow of [controlArrow, edgeArrow]) {
  render(
    html`
      <svg viewBox="0 0 32 32" aria-hidden="true">
        <path d="M11 3h10v12h7L16 29 4 15h7Z" fill="#ffd84a" stroke="#4a2a12" stroke-width="2.6" stroke-linejoin="round" />
      </svg>
    `,
    arrow,
  );
}
