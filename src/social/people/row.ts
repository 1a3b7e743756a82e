import { html, nothing } from 'lit-html';
import { ico } from '../../engine/icons/icons';
import { canVisit, visitaAbrir } from '../visit/ask';
import type { Person } from '../wire';
import { mwImg } from './faces';
import { mwAtualiza } from './friendship';

/** Crown beside the name of a developer of the game. */
export const developerCrown = () =>
  html`<span title="Desenvolvedor do jogo">${ico('coroa', 's')}</span>`;

/** A person's row in a list. `novo` highlights it; `place` is the position in a ranking. */
export const mwLinha = (
  p: Person,
  extra: unknown,
  botoes: unknown,
  novo = false,
  place = 0,
) => html`
  <div class="folk card ${novo ? 'waits' : ''}">
    ${place ? html`<i class="place p${place}">${place}º</i>` : nothing}
    ${mwImg(p.nick, p.look)}
    <p><b>${p.nick}${p.dev ? developerCrown() : nothing}</b><small>${extra}</small></p>
    ${botoes}
  </div>
`;

/** Id of the player whose farm is being opened; 0 for none. */
let visitingId = 0;

async function mwVisitar({ id, nick }: Person) {
  visitingId = id;
  mwAtualiza(id, {});
  await visitaAbrir(id, nick).catch(console.error);
  visitingId = 0;
  mwAtualiza(id, {});
}

/** Button to visit a person's farm, if they have one. `leave` closes the panel above the farm. */
export function mwBtVisitar(p: Person, leave?: () => void) {
  if (!p.casa || p.eu || !(visitingId || canVisit())) return nothing;
  const go = () => {
    leave?.();
    void mwVisitar(p);
  };
  return html`
    <button class="btn" title="Visitar" ?disabled=${!!visitingId} @click=${go}>
      ${ico('olho', 's')}<span>${visitingId === p.id ? 'Abrindo…' : 'Visitar'}</span>
    </button>
  `;
}
