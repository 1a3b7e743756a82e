import { html, nothing } from 'lit-html';
import { ico } from '../../engine/icons/icons';
import { canVisit, visitaAbrir } from '../visit/hooks';
import type { Person } from '../wire';
import { mwImg } from './faces';
import { mwAtualiza } from './friendship';

/** Crown icon after the name of a developer of the game. */
export const developerCrown = () =>
  html`<span title="Desenvolvedor do jogo">${ico('coroa', 's')}</span>`;

/** Renders a person's row in a list; `rank` is the position in a ranking, or 0. */
export const mwLinha = (
  person: Person,
  details: unknown,
  buttons: unknown,
  isHighlighted = false,
  rank = 0,
) => html`
  <div class="folk card ${isHighlighted ? 'waits' : ''}">
    ${rank ? html`<i class="place p${rank}">${rank}º</i>` : nothing}
    ${mwImg(person.nick, person.look)}
    <p><b>${person.nick}${person.dev ? developerCrown() : nothing}</b><small>${details}</small></p>
    ${buttons}
  </div>
`;

/** Id of the player whose farm is being opened; 0 for none. */
let openingFarmOwnerId = 0;

/** Visits a person's farm. Meanwhile, the buttons for visits are disabled. */
async function mwVisitar({ id, nick }: Person) {
  openingFarmOwnerId = id;
  mwAtualiza(id, {});
  await visitaAbrir(id, nick).catch(console.error);
  openingFarmOwnerId = 0;
  mwAtualiza(id, {});
}

/** Button to visit a person's farm, if they have one. `closePanel` closes the panel that contains the button. */
export function mwBtVisitar(person: Person, closePanel?: () => void) {
  if (!person.casa || person.eu || !(openingFarmOwnerId || canVisit())) return nothing;
  const startVisit = () => {
    closePanel?.();
    void mwVisitar(person);
  };
  return html`
    <button class="btn" title="Visitar" ?disabled=${!!openingFarmOwnerId} @click=${startVisit}>
      ${ico('olho', 's')}<span>${openingFarmOwnerId === person.id ? 'Abrindo…' : 'Visitar'}</span>
    </button>
  `;
}
