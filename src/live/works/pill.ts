import { html } from 'lit-html';
import { obraFalta, obraRelogio } from '../../farm/building/hurry';
import { netMode } from '../../farm/deed';
import { tutorialOn } from '../../farm/page';
import { workButton, workText } from '../../shell/building/site-labels';
import { obraJanAbre } from './speed-up';

workText.answer((work) => obraRelogio(obraFalta(work)));

workButton.answer((work) =>
  netMode() === 'guest' || tutorialOn() || work.total - work.t <= 1 // in the tutorial nobody can pay for it
    ? null
    : html`
        <button
          class="obra-go"
          title="Acelerar a obra"
          aria-label="Acelerar a obra"
          @click=${() => obraJanAbre(work)}
        >
          <svg viewBox="0 0 24 24" fill="currentColor" aria-hidden="true">
            <path d="M3 5.5v13l9.5-6.5zM12 5.5v13l9.5-6.5z" />
          </svg>
        </button>
      `,
);
