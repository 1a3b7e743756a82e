import './stepper.css';
import { html } from 'lit-html';
import { fmtN } from '../engine/core/texts';

/** A held button goes on pressing itself. */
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

/** Choosing a quantity from 1 to `max`; the panel that shows it keeps the number. */
export function stepperHtml(id: string, n: number, max: number, step: (by: number) => void) {
  const button = (by: 1 | -1, label: string, sign: string, end: boolean) => html`
    <button
      data-step=${id}
      data-d=${by}
      aria-label=${label}
      ?disabled=${end}
      @pointerdown=${press}
      @click=${(e: MouseEvent) => {
        // letting go of a held button adds no step of its own
        if (!e.detail || !hold.repeated) step(by);
      }}
    >
      ${sign}
    </button>
  `;
  return html`
    <span class="stepper">
      ${button(-1, 'Menos', '−', n <= 1)}<b>${n}</b>${button(1, 'Mais', '+', n >= max)}
    </span>
  `;
}

/** One step of a quantity, or a jump. */
export interface Step {
  sign: string;
  label: string;
  off: boolean;
  step(): void;
}

/** Choosing a quantity with jumps: less and more around the number, the others behind them. */
export const stepsHtml = (n: number, [less, more, ...jumps]: readonly [Step, Step, ...Step[]]) => {
  const button = ({ sign, label, off, step }: Step) => html`
    <button
      aria-label=${label}
      title=${label}
      ?disabled=${off}
      @pointerdown=${press}
      @click=${(e: MouseEvent) => {
        if (!e.detail || !hold.repeated) step();
      }}
    >
      ${sign}
    </button>
  `;
  return html`
    <div class="steps" role="group" aria-label="Quantidade">
      <span class="stepper">${button(less)}<b>${fmtN(n)}</b>${button(more)}</span>${jumps.map(button)}
    </div>
  `;
};
