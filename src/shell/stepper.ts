import './stepper.css';
import { html, nothing } from 'lit-html';
import { fmtN } from '../engine/core/texts';

/** Timer that repeats the press while a button is held, and whether it has done so. */
const hold = { timer: 0, repeated: false };

function press(e: PointerEvent) {
  const button = e.currentTarget as HTMLButtonElement;
  const again = () => {
    hold.repeated = true;
    button.click();
    hold.timer = window.setTimeout(again, 70);
  };
  release();
  hold.repeated = false;
  hold.timer = window.setTimeout(again, 400);
  window.addEventListener('pointerup', release, { once: true });
  window.addEventListener('pointercancel', release, { once: true });
}

const release = () => clearTimeout(hold.timer);

/** A button that changes a quantity. */
export interface Step {
  sign: string;
  label: string;
  off: boolean;
  step(): void;
}

/** `id` and `by` become attributes, by which the button is found in the page. */
const stepButton = ({ sign, label, off, step }: Step, id?: string, by?: number) => html`
  <button
    data-step=${id ?? nothing}
    data-d=${by ?? nothing}
    aria-label=${label}
    title=${label}
    ?disabled=${off}
    @pointerdown=${press}
    @click=${(e: MouseEvent) => {
      // releasing a held button doesn't add another step
      if (!e.detail || !hold.repeated) step();
    }}
  >
    ${sign}
  </button>
`;

/** Returns the buttons that choose a quantity from 1 to `max`. The panel keeps the number. */
export const stepperHtml = (id: string, n: number, max: number, step: (by: number) => void) => {
  const less = { sign: '−', label: 'Menos', off: n <= 1, step: () => step(-1) };
  const more = { sign: '+', label: 'Mais', off: n >= max, step: () => step(1) };
  return html`
    <span class="stepper">${stepButton(less, id, -1)}<b>${n}</b>${stepButton(more, id, 1)}</span>
  `;
};

/** Returns the buttons of a quantity with jumps: less and more around the number, then the jumps. */
export const stepsHtml = (
  n: number,
  [less, more, ...jumps]: readonly [Step, Step, ...Step[]],
) => html`
  <div class="steps" role="group" aria-label="Quantidade">
    <span class="stepper">${stepButton(less)}<b>${fmtN(n)}</b>${stepButton(more)}</span>${jumps.map((jump) => stepButton(jump))}
  </div>
`;
