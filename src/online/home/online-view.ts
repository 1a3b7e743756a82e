import './entrance.css';
import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { pageReady } from '../../engine/core/page';
import { drawStartScreen, HOME_VIEWS, home, homeView, renderHome } from '../../shell/home/home';
import { acctRefresh } from '../account/account';
import { uploadOnLeaving } from '../account/cloud';
import { cloudSync } from '../account/sync';
import '../account/conflict';
import { acct } from '../account/state';
import { switchFarm } from '../account/switch-farm';
import '../account/tabs';
import '../account/wait-for-sync';
import './account-card';
import '../app/install';
import { scheduleUpdateCheck } from '../app/update';
import '../voice/turn-servers';
import { ensureCharacter, isCharacterCreatorOpen } from './character';
import './login';
import { openFarmChoice } from './home-buttons';
import { knownOwnServer, loadMyServer, openCreate } from './own-server';
import { openServers } from './servers';

openFarmChoice.answer(() => void switchFarm());

/** Returns the second line of the button that opens the player's own server. */
function ownServerText(): string {
  const server = knownOwnServer();
  if (server === undefined) return 'Sua fazenda com os amigos';
  if (!server) return 'Crie o seu, grátis';
  if (server.players) return 'Tem gente jogando · entrar';
  return server.hasData ? `Continuar · Dia ${server.day}` : 'Continuar';
}

async function updateOwnServerText() {
  await loadMyServer();
  if (home.view === 'online') drawStartScreen();
}

const goBack = () => homeView('modes');

HOME_VIEWS.online = {
  focusSelector: '#onJoin',
  isCentred: true,
  goBack,
  onOpen: () => void updateOwnServerText(),
  draw: () => html`
    <div id="homeOnline" class="home-view home-card">
      <h2>Com Amigos</h2>
      <p>${acct.user ? `Olá, ${acct.user.nick}! Jogue com até 3 amigos na mesma fazenda.` : ''}</p>
      <button id="onJoin" class="btn big" @click=${openServers}>
        <b>Entrar num servidor</b><small>Veja quem está online</small>
      </button>
      <button id="onMake" class="btn big sun" @click=${openCreate}>
        <b>Meu servidor</b><small>${ownServerText()}</small>
      </button>
      <button id="onBack" class="btn plain" @click=${goBack}>Voltar</button>
    </div>
  `,
};

/** Syncs the account's farm and character when the page opens. */
async function syncAccountOnOpen(): Promise<void> {
  uploadOnLeaving();
  scheduleUpdateCheck();
  if (!acct.user) return;
  void cloudSync();
  await acctRefresh();
  if (!acct.user || game.state !== 'menu' || home.view !== 'modes' || isCharacterCreatorOpen())
    return;
  ensureCharacter(() => {
    homeView('modes');
    renderHome();
  });
}
pageReady.after(syncAccountOnOpen);
