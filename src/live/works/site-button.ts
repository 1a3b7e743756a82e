import { html } from 'lit-html';
import { obraFalta, obraRelogio } from '../../farm/building/speed-up';
import { multiplayerRole } from '../../farm/deed';
import { isTutorialOn } from '../../farm/page';
import { renderWorkButton, workLabelText } from '../../shell/building/site-labels';
import { obraJanAbre } from './speed-up';

workLabelText.answer((work) => obraRelogio(obraFalta(work)));

renderWorkButton.answer((work) =>
  // new players can't pay for a speed-up yet, so the button is missing in the tutorial
  multiplayerRole() === 'guest' || isTutorialOn() || work.duration - work.elapsed <= 1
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
