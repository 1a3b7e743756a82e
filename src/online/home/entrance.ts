import './entrance.css';
import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { pageOpens } from '../../engine/core/page';
import { drawHome, HOME_VIEWS, home, homeView, renderHome } from '../../shell/home/home';
import { acctRefresh } from '../account/account';
import { cloudOnLeaving } from '../account/cloud';
import { cloudSync } from '../account/compare';
import '../account/refused';
import { acct } from '../account/state';
import { switchFarm } from '../account/switch';
import '../account/tabs';
import '../account/waiting';
import './account-card';
import '../app/install';
import { askForUpdate } from '../app/update';
import '../voice/turn-servers';
import { ensureCharacter, makingFarmer } from './character';
import './login';
import { loadMyServer, openCreate } from './own-server';
import { openServers } from './servers';
import { openFarms } from './ways';

openFarms.answer(() => void switchFarm());

const NONE = 'Crie o seu, grátis';
/** Second line of the button that opens the player's own server. */
let mine = NONE;

async function askMine() {
  const server = await loadMyServer();
  if (home.view !== 'online') return;
  const day = server?.hasData ? ` · Dia ${server.day}` : '';
  mine = server ? (server.players ? 'Tem gente jogando · entrar' : `Continuar${day}`) : NONE;
  drawHome();
}

const back = () => homeView('modes');

HOME_VIEWS.online = {
  first: '#onJoin',
  centred: true,
  back,
  opened: () => void askMine(),
  draw: () => html`
    <div id="homeOnline" class="home-view home-card">
      <h2>Com Amigos</h2>
      <p>${acct.user ? `Olá, ${acct.user.nick}! Jogue com até 3 amigos na mesma fazenda.` : ''}</p>
      <button id="onJoin" class="btn big" @click=${openServers}>
        <b>Entrar num servidor</b><small>Veja quem está online</small>
      </button>
      <button id="onMake" class="btn big sun" @click=${openCreate}>
        <b>Meu servidor</b><small>${mine}</small>
      </button>
      <button id="onBack" class="btn plain" @click=${back}>Voltar</button>
    </div>
  `,
};

/** Syncs the account's farm and character when the page opens. */
async function greetAccount(): Promise<void> {
  cloudOnLeaving();
  askForUpdate();
  if (!acct.user) return;
  void cloudSync();
  await acctRefresh();
  if (!acct.user || game.state !== 'menu' || home.view !== 'modes' || makingFarmer()) return;
  ensureCharacter(() => {
    homeView('modes');
    renderHome();
  });
}
pageOpens.after(greetAccount);
