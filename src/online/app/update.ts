import './update.css';
import { html, nothing } from 'lit-html';
import { GAME_BUILD } from '../../engine/core/build-number';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { drawStartScreen, EXTRA_HOME_CONTENT, homeMsg, homeView } from '../../shell/home/home';
import { forgetPendingGame } from '../../shell/home/pending-start';
import { updateGameIfOnline } from '../../shell/outdated-page';
import { api, readReply } from '../account/api';
import { APK_LINK, IN_APP } from '../addresses';
import { needUpdate } from '../room/connection';
import { rememberRoom } from '../room/entering';
import { type NewestBuild, newestBuildSchema } from '../wire';
import { otaStart } from './ota';
import { APP } from './shell';

/** Delay in ms between the start of the page and the check for a newer version. */
const UPDATE_CHECK_DELAY = APP ? 600 : 1200;
/** Timeout of the check for a newer version, in ms. */
const UPDATE_CHECK_TIMEOUT = 8000;

/** State of the card that offers an update. */
const updateOffer = {
  /** the newest version, according to the server */
  newestBuild: null as NewestBuild | null,
  /** the player has dismissed the card */
  isDismissed: false,
  /** the player wanted to play online, which old versions can't */
  isRequiredToPlayOnline: false,
  /** the phone's browser is downloading the app */
  isDownloading: false,
};

function startOrOfferUpdate() {
  if (APP) otaStart(updateOffer.newestBuild?.build);
  else if (game.state === 'menu') drawStartScreen();
}

/** Asks the server once whether there is a newer version. */
export async function checkUpdate(): Promise<void> {
  const reply = await api('GET', '/versao', undefined, {
    noAuth: true,
    timeout: UPDATE_CHECK_TIMEOUT,
  });
  const newest = readReply(reply, newestBuildSchema);
  if (!newest || newest.build <= GAME_BUILD) return;
  updateOffer.newestBuild = newest;
  startOrOfferUpdate();
}

export const scheduleUpdateCheck = () => void setTimeout(checkUpdate, UPDATE_CHECK_DELAY);

// the multiplayer server has rejected this version
needUpdate.answer(() => {
  updateOffer.newestBuild ??= { build: 0, apk: undefined };
  setFields(updateOffer, { isDismissed: false, isRequiredToPlayOnline: true });
  if (game.state === 'menu') homeView('modes'); // this view has room for the card that offers the update
  startOrOfferUpdate();
});

function startUpdate() {
  if (!IN_APP) {
    if (updateOffer.isRequiredToPlayOnline) rememberRoom();
    else forgetPendingGame();
    return void updateGameIfOnline(homeMsg);
  }
  updateOffer.isDownloading = true;
  drawStartScreen();
  location.assign(updateOffer.newestBuild?.apk ?? APK_LINK);
}

function cardText() {
  if (updateOffer.isDownloading)
    return 'Quando terminar de baixar, toque no arquivo para instalar.';
  if (updateOffer.isRequiredToPlayOnline) return 'Para jogar online, atualize primeiro.';
  return IN_APP
    ? 'Baixe e instale por cima: sua fazenda continua salva.'
    : 'Recarregue para jogar com as novidades.';
}

EXTRA_HOME_CONTENT.over.push(() => {
  if (!updateOffer.newestBuild || updateOffer.isDismissed || APP) return nothing;
  return html`
    <section id="updCard" class="home-note" aria-labelledby="updTitle">
      <div><h2 id="updTitle">Versão nova do jogo!</h2><p>${cardText()}</p></div>
      <button id="updGo" class="btn" @click=${startUpdate}>${IN_APP ? 'Baixar' : 'Atualizar'}</button>
      <button id="updNo" class="btn plain" @click=${() => {
        updateOffer.isDismissed = true;
        drawStartScreen();
      }}>Agora não</button>
    </section>
  `;
});
