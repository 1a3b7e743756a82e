import { html, nothing } from 'lit-html';
import { hook } from '../../engine/core/hook';
import {
  EXTRA_HOME_CONTENT,
  firstHomeViewName,
  home,
  homeView,
  runWhenGameLoaded,
} from '../../shell/home/home';
import {
  currentFarmOwner,
  farmsToChooseFrom,
  isFarmInCloud,
  mayFarmBeOnlyInCloud,
} from '../../shell/home/saved-farms';
import { currentFarm, farmKeys, peekCurrentFarm } from '../../shell/save-file';
import {
  describeOwner,
  farmKeysWithButton,
  farmKeysWithoutButton,
  isSamePlayer,
} from '../account/farms';
import { acct, cloud } from '../account/state';

// The start screen's buttons for accounts and friends. They appear with its first frame, long before the modules that
// they open are loaded.

isFarmInCloud.answer(() => !!acct.user); // the farm of a signed-in player is uploaded regularly
currentFarmOwner.answer(() =>
  acct.user && farmKeys().every((key) => isSamePlayer(key, currentFarm.key))
    ? ''
    : describeOwner(currentFarm.key).nickname,
);
farmsToChooseFrom.answer(() => farmKeysWithButton().map((key) => ({ key, ...describeOwner(key) })));
mayFarmBeOnlyInCloud.answer(() => !!acct.user && cloud.status !== 'ok' && !peekCurrentFarm());
firstHomeViewName.answer(() => (acct.user ? 'modes' : 'welcome'));

export type LoginOriginView = 'welcome' | 'modes' | 'offline' | 'online';

/** Opens the form for signing in or creating an account. `introText`: what an account is needed for. */
export const openLogin = hook(
  (_origin: LoginOriginView, _options: { introText?: string; isNewAccount?: boolean } = {}) => {},
);

/** Lets the player choose another farm of this device. */
export const openFarmChoice = hook(() => {});

/** Draws the button that lists the farms for which the start screen has no button of their own. */
const otherFarmsButton = () =>
  farmKeysWithoutButton().length
    ? html`<button id="homeOther" class="btn plain" @click=${() => runWhenGameLoaded(openFarmChoice)}>Trocar de fazenda</button>`
    : nothing;

EXTRA_HOME_CONTENT.welcome.push(
  () => html`
    <button id="hwNew" class="btn big ${home.farmSummary ? 'sun' : ''}" @click=${() => runWhenGameLoaded(() => openLogin('welcome', { isNewAccount: true }))}>
      <b>Criar minha conta</b><small>É grátis · sua fazenda fica guardada</small>
    </button>
    <button id="hwIn" class="btn big ${home.farmSummary ? 'plain' : 'sun'}" @click=${() => runWhenGameLoaded(() => openLogin('welcome'))}>
      <b>Já tenho conta</b><small>Entrar com apelido e senha</small>
    </button>
  `,
);
EXTRA_HOME_CONTENT.beside.push(otherFarmsButton);

/** Text that tells a player who isn't signed in where to find the buttons for signing in. */
export const HOW_TO_SIGN_IN = 'seu retrato › Sair › Criar minha conta ou Já tenho conta.';

EXTRA_HOME_CONTENT.modes.push(
  () => html`
    <button id="modeOn" class="btn big sun" @click=${() => runWhenGameLoaded(playTogether)}>
      <b class="fit">Com Amigos</b><small>Até 4 na mesma fazenda</small>
    </button>
  `,
  otherFarmsButton,
);

function playTogether() {
  if (acct.user) homeView('online');
  else openLogin('online', { introText: 'Para jogar online, entre na sua conta ou crie uma.' });
}
