import { html, nothing } from 'lit-html';
import { setFields } from '../../engine/core/set';
import { ico } from '../../engine/icons/icons';
import { mwImg } from '../people/faces';
import { mwBtAmigo } from '../people/friendship';
import { MW_CASA_NOME } from '../people/news';
import { developerCrown, mwBtVisitar } from '../people/row';
import { mwQuando } from '../people/times';
import type { Person } from '../wire';
import { MUNDO, mwCartao, redrawWorldScreen } from './state';

mwCartao.answer((owner) => {
  setFields(MUNDO, { shownCard: owner, shownList: null });
  redrawWorldScreen();
});

/** The card of a farm, with buttons to visit it and to befriend its owner. */
export function farmCard(owner: Person) {
  const {
    nick,
    look,
    lvl: level,
    jogou: lastPlayedAt,
    dev: isDeveloper,
    casa: houseLevel,
    curtidas: likeCount,
    amigo: friendState,
    eu: isOwn,
  } = owner;
  const isOpenToVisits = MUNDO.worldData?.eu.aberta !== false;
  return html`
    <div class="mw-card-top ${isDeveloper ? 'dev' : ''}">
      ${mwImg(nick, look)}
      <div>
        <h2 id="mwTitle">${isOwn ? 'Sua fazenda' : `Fazenda de ${nick}`}</h2>
        <p>${[`Nível ${level}`, mwQuando(lastPlayedAt, 'jogou')].filter(Boolean).join(' · ')}</p>
      </div>
    </div>
    <div class="mw-chips">
      ${isDeveloper ? html`<span class="gold">${developerCrown()}Desenvolvedor do jogo</span>` : nothing}
      ${houseLevel ? html`<span>${ico(`b_casa${houseLevel}`, 's')}${MW_CASA_NOME[houseLevel]}</span>` : nothing}
      ${likeCount ? html`<span>♥ ${likeCount}</span>` : nothing}
      ${friendState === 'sim' ? html`<span class="friend">Amigos</span>` : nothing}
    </div>
    ${
      isOwn
        ? html`<p>${
            isOpenToVisits
              ? 'É assim que os outros jogadores veem a sua casa no mapa.'
              : 'Suas visitas estão fechadas: só você vê esta casa no mapa.'
          }</p>`
        : html`<div class="mw-do">${mwBtVisitar(owner)}${mwBtAmigo(owner)}</div>`
    }
  `;
}
