import { html, nothing } from 'lit-html';
import { ico } from '../../engine/icons/icons';
import { visitaAbrir, visitaPode } from '../visit/ask';
import type { Person } from '../wire';
import { mwImg } from './faces';
import { mwAtualiza } from './friendship';

/** Beside the name of who makes the game. */
export const crown = () => html`<span title="Desenvolvedor do jogo">${ico('coroa', 's')}</span>`;

/** Somebody's row in a list; `novo`: it is news. In a ranking his place stands before his face. */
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
    <p><b>${p.nick}${p.dev ? crown() : nothing}</b><small>${extra}</small></p>
    ${botoes}
  </div>
`;

/** To whom the player is setting out. */
let towards = 0;

async function mwVisitar({ id, nick }: Person) {
  towards = id;
  mwAtualiza(id, {});
  await visitaAbrir(id, nick).catch(console.error);
  towards = 0;
  mwAtualiza(id, {});
}

/** The way to somebody's farm, where he has one. `leave` closes what lies over it. */
export function mwBtVisitar(p: Person, leave?: () => void) {
  if (!p.casa || p.eu || !(towards || visitaPode())) return nothing;
  const go = () => {
    leave?.();
    void mwVisitar(p);
  };
  return html`
    <button class="btn" title="Visitar" ?disabled=${!!towards} @click=${go}>
      ${ico('olho', 's')}<span>${towards === p.id ? 'Abrindo…' : 'Visitar'}</span>
    </button>
  `;
}
