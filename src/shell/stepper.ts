import './stepper.css';
import { html, nothing } from 'lit-html';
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

/** One step of a quantity, or a jump. */
export interface Step {
  sign: string;
  label: string;
  off: boolean;
  step(): void;
}

/** `id` and `by` are by what the page finds it. */
const stepButton = ({ sign, label, off, step }: Step, id?: string, by?: number) => html`
  <button
    data-step=${id ?? nothing}
    data-d=${by ?? nothing}
    aria-label=${label}
    title=${label}
    ?disabled=${off}
    @pointerdown=${press}
    @click=${(e: MouseEvent) => {
      // letting go of a held button adds no step of its own
      if (!e.detail || !hold.repeated) step();
    }}
  >
    ${sign}
  </button>
`;

/** Choosing a quantity from 1 to `max`; the panel that shows it keeps the number. */
export const stepperHtml = (id: string, n: number, max: number, step: (by: number) => void) => {
  const less = { sign: '−', label: 'Menos', off: n <= 1, step: () => step(-1) };
  const more = { sign: '+', label: 'Mais', off: n >= max, step: () => step(1) };
  return html`
    <span class="stepper">${stepButton(less, id, -1)}<b>${n}</b>${stepButton(more, id, 1)}</span>
  `;
};

/** Choosing a quantity with jumps: less and more around the number, the others behind them. */
export const stepsHtml = (
  n: number,
  [less, more, ...jumps]: readonly [Step, Step, ...Step[]],
) => html`
  <div class="steps" role="group" aria-label="Quantidade">
    <span class="stepper">${stepButton(less)}<b>${fmtN(n)}</b>${stepButton(more)}</span>${jumps.map((jump) => stepButton(jump))}
  </div>
`;
