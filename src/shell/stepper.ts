import './stepper.css';
import { html, nothing } from 'lit-html';
import { fmtN } from '../engine/core/texts';

/** State of the button that is held down: it clicks again and again until it's released. */
const heldButton = {
  /** timer of the next click */
  timer: 0,
  /** true if the click was repeated at least once */
  hasRepeated: false,
};

function startRepeating(e: PointerEvent) {
  const button = e.currentTarget as HTMLButtonElement;
  const repeatClick = () => {
    heldButton.hasRepeated = true;
    button.click();
    heldButton.timer = window.setTimeout(repeatClick, 70);
  };
  stopRepeating();
  heldButton.hasRepeated = false;
  heldButton.timer = window.setTimeout(repeatClick, 400);
  window.addEventListener('pointerup', stopRepeating, { once: true });
  window.addEventListener('pointercancel', stopRepeating, { once: true });
}

const stopRepeating = () => clearTimeout(heldButton.timer);

/** One of the buttons that change a quantity, such as "+" or "+10". */
export interface StepButton {
  symbol: string;
  label: string;
  isDisabled: boolean;
  onPress(): void;
}

/** Returns a button that changes a quantity. `id` and `change` become attributes that identify it in the page. */
const stepButtonHtml = (
  { symbol, label, isDisabled, onPress }: StepButton,
  id?: string,
  change?: number,
) => html`
  <button
    data-step=${id ?? nothing}
    data-d=${change ?? nothing}
    aria-label=${label}
    title=${label}
    ?disabled=${isDisabled}
    @pointerdown=${startRepeating}
    @click=${(e: MouseEvent) => {
      // releasing a held button adds no further step; clicks by keyboard, whose `detail` is 0, always count
      if (!e.detail || !heldButton.hasRepeated) onPress();
    }}
  >
    ${symbol}
  </button>
`;

/** Returns a minus and a plus button that change `count` between 1 and `max`. The caller stores the number. */
export const stepperHtml = (
  id: string,
  count: number,
  max: number,
  changeCount: (change: number) => void,
) => {
  const lessButton = {
    symbol: '−',
    label: 'Menos',
    isDisabled: count <= 1,
    onPress: () => changeCount(-1),
  };
  const moreButton = {
    symbol: '+',
    label: 'Mais',
    isDisabled: count >= max,
    onPress: () => changeCount(1),
  };
  return html`
    <span class="stepper">${stepButtonHtml(lessButton, id, -1)}<b>${count}</b>${stepButtonHtml(moreButton, id, 1)}</span>
  `;
};

/** Returns the minus and plus buttons around a number, and after them buttons for larger changes. */
export const stepperWithLargeStepsHtml = (
  count: number,
  [lessButton, moreButton, ...largeStepButtons]: readonly [StepButton, StepButton, ...StepButton[]],
) => html`
  <div class="steps" role="group" aria-label="Quantidade">
    <span class="stepper">${stepButtonHtml(lessButton)}<b>${fmtN(count)}</b>${stepButtonHtml(moreButton)}</span>${largeStepButtons.map((button) => stepButtonHtml(button))}
  </div>
`;
