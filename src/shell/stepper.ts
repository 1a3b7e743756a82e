import './stepper.css';
import { html } from 'lit-html';

/** Choosing a quantity from 1 to `max`; the panel that shows it keeps the number. */
export const stepperHtml = (id: string, n: number, max: number, step: (by: number) => void) => html`
  <span class="stepper">
    <button
      data-step=${id}
      data-d="-1"
      aria-label="Menos"
      ?disabled=${n <= 1}
      @click=${() => step(-1)}
    >
      −
    </button>
    <b>${n}</b>
    <button data-step=${id} data-d="1" aria-label="Mais" ?disabled=${n >= max} @click=${() => step(1)}>
      +
    </button>
  </span>
`;
