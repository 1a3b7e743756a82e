import { html, nothing } from 'lit-html';
import { set } from '../../engine/core/set';
import { ico } from '../../engine/icons/icons';
import { mwImg } from '../people/faces';
import { mwBtAmigo } from '../people/friendship';
import { MW_CASA_NOME } from '../people/news';
import { developerCrown, mwBtVisitar } from '../people/row';
import { mwQuando } from '../people/words';
import type { Person } from '../wire';
import { MUNDO, mwCartao, redrawWorld } from './state';

mwCartao.answer((g) => {
  set(MUNDO, { cartao: g, lista: null });
  redrawWorld();
});

/** The card of a farm, with buttons to visit it and to befriend its owner. */
export function farmCard(g: Person) {
  const { nick, look, lvl, jogou, dev, casa, curtidas, amigo, eu } = g;
  const open = MUNDO.dados?.eu.aberta !== false;
  return html`
    <div class="mw-card-top ${dev ? 'dev' : ''}">
      ${mwImg(nick, look)}
      <div>
        <h2>${eu ? 'Sua fazenda' : `Fazenda de ${nick}`}</h2>
        <p>${[`Nível ${lvl}`, mwQuando(jogou, 'jogou')].filter(Boolean).join(' · ')}</p>
      </div>
    </div>
    <div class="mw-chips">
      ${dev ? html`<span class="gold">${developerCrown()}Desenvolvedor do jogo</span>` : nothing}
      ${casa ? html`<span>${ico(`b_casa${casa}`, 's')}${MW_CASA_NOME[casa]}</span>` : nothing}
      ${curtidas ? html`<span>♥ ${curtidas}</span>` : nothing}
      ${amigo === 'sim' ? html`<span class="friend">Amigos</span>` : nothing}
    </div>
    ${
      eu
        ? html`<p>${
            open
              ? 'É assim que os outros jogadores veem a sua casa no mapa.'
              : 'Suas visitas estão fechadas: só você vê esta casa no mapa.'
          }</p>`
        : html`<div class="mw-do">${mwBtVisitar(g)}${mwBtAmigo(g)}</div>`
    }
  `;
}
