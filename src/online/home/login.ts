import { html } from 'lit-html';
import { $ } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import {
  drawStartScreen,
  HOME_VIEWS,
  home,
  homeMsg,
  homeView,
  renderHome,
} from '../../shell/home/home';
import { acctLogin } from '../account/account';
import { acct, cloud, isSignInStored } from '../account/state';
import { showMessage } from '../account/switch-farm';
import { cloudSync } from '../account/sync';
import { NICK_MAX_LENGTH } from '../wire';
import { ensureCharacter } from './character';
import { type LoginOriginView, openLogin } from './home-buttons';
import { crossedEyeIcon, eyeIcon } from './icons';

/** State of the form for signing in or creating an account. */
const loginForm = {
  /** the view from which the form was opened */
  origin: 'modes' as LoginOriginView,
  isNewAccount: false,
  isBusy: false,
  /** seconds until the next attempt if the server is overloaded; otherwise 0 */
  secondsUntilRetry: 0,
  /** ends the countdown to the next attempt: tries again at once if `_shouldRetry`, otherwise gives up */
  endRetryCountdown: (_shouldRetry: boolean) => {},
  /** text above the fields, such as what an account is needed for */
  introText: '',
  /** error message above the fields */
  errorMessage: '',
  /** the password is displayed as plain text */
  isPasswordShown: false,
};

/** Texts of the form: `in` for signing in, `up` for creating an account. */
const LOGIN_FORM_TEXTS = {
  in: {
    title: 'Entrar',
    buttonLabel: 'Entrar',
    busyLabel: 'Entrando…',
    nick: 'Apelido',
    password: 'Senha',
  },
  up: {
    title: 'Criar conta',
    buttonLabel: 'Criar minha conta',
    busyLabel: 'Criando…',
    nick: `Apelido (3 a ${NICK_MAX_LENGTH} letras ou números)`,
    password: 'Senha (mínimo 6)',
  },
};

const PASSWORD_TEXT =
  'O apelido é como os amigos vão te achar. Guarde bem a senha: por enquanto não dá para recuperar.';

const OVERLOADED_TEXT =
  'Muita gente está entrando agora. Fique aqui: o jogo tenta de novo sozinho.';

const SIGN_IN_NOT_STORED_TEXT =
  'Este aparelho está cheio: na próxima vez, você vai precisar entrar de novo.';

openLogin.answer((origin, { introText = '', isNewAccount = false } = {}) => {
  const defaultText =
    origin === 'welcome'
      ? 'Que bom te ver! Entre com o seu apelido e a sua senha.'
      : 'Com uma conta, sua fazenda fica guardada na nuvem e você pode jogar online.';
  setFields(loginForm, {
    origin,
    isNewAccount,
    errorMessage: '',
    isPasswordShown: false,
    introText: introText || defaultText,
  });
  homeView('login');
});

const switchTab = (isNewAccount: boolean) => () => {
  setFields(loginForm, { isNewAccount, errorMessage: '' });
  drawStartScreen();
};

function setMessage(errorMessage: string) {
  loginForm.errorMessage = errorMessage;
  drawStartScreen();
}

/** Waits, with a countdown on the button. Resolves to false if the player leaves the form meanwhile. */
const waitForRetry = (seconds: number) =>
  new Promise<boolean>((resolve) => {
    const timer = setInterval(() => {
      loginForm.secondsUntilRetry--;
      if (home.view !== 'login') loginForm.endRetryCountdown(false);
      else if (loginForm.secondsUntilRetry > 0) drawStartScreen();
      else loginForm.endRetryCountdown(true);
    }, 1000);
    loginForm.secondsUntilRetry = Math.ceil(seconds);
    loginForm.endRetryCountdown = (shouldRetry) => {
      clearInterval(timer);
      setFields(loginForm, { secondsUntilRetry: 0, endRetryCountdown: () => {} });
      drawStartScreen();
      resolve(shouldRetry);
    };
    drawStartScreen();
  });

async function submitLogin(e: Event) {
  e.preventDefault();
  const nicknameField = $<HTMLInputElement>('hlNick');
  const passwordField = $<HTMLInputElement>('hlPass');
  if (loginForm.isBusy || !nicknameField || !passwordField) return;
  const nickname = nicknameField.value.trim();
  if (!nickname || !passwordField.value) return setMessage('Preencha o apelido e a senha.');
  const { isNewAccount, origin } = loginForm;
  loginForm.isBusy = true;
  setMessage('');
  const error = await acctLogin(nickname, passwordField.value, isNewAccount, waitForRetry);
  loginForm.isBusy = false;
  if (error !== null) return setMessage(error);
  passwordField.value = '';
  loginForm.isPasswordShown = false;
  (document.activeElement as HTMLElement | null)?.blur();
  if (home.view !== 'login') return renderHome(); // the player has opened another view meanwhile
  const finishSignIn = async () => {
    homeView(origin === 'welcome' ? 'modes' : origin);
    renderHome();
    const currentNickname = acct.user?.nick ?? nickname;
    homeMsg(isNewAccount ? `Tudo pronto, ${currentNickname}!` : `Olá de novo, ${currentNickname}!`);
    await cloudSync();
    // if the farm doesn't fit on this full device either, another message says so already
    if (!isSignInStored() && cloud.status !== 'erro') showMessage(SIGN_IN_NOT_STORED_TEXT);
  };
  if (!ensureCharacter(finishSignIn)) finishSignIn();
}

/** Leaves the form, but not while a request is running: its result may change the current farm. */
function goBack() {
  if (loginForm.isBusy && !loginForm.secondsUntilRetry) return;
  loginForm.endRetryCountdown(false);
  homeView(loginForm.origin === 'online' ? 'modes' : loginForm.origin);
}

HOME_VIEWS.login = {
  focusSelector: '#hlNick',
  isCentred: true,
  goBack,
  draw: () => {
    const { isNewAccount, isBusy, secondsUntilRetry, introText, errorMessage, isPasswordShown } =
      loginForm;
    const formTexts = LOGIN_FORM_TEXTS[isNewAccount ? 'up' : 'in'];
    const tab = (isSignUpTab: boolean, label: string) => html`
      <button type="button" class="tab ${isNewAccount === isSignUpTab ? 'on' : ''}" role="tab"
        aria-selected=${isNewAccount === isSignUpTab} ?disabled=${secondsUntilRetry > 0} @click=${switchTab(isSignUpTab)}>${label}</button>
    `;
    return html`
      <form id="homeLogin" class="home-view home-card" aria-labelledby="hlTitle" @submit=${submitLogin}>
        <h2 id="hlTitle">${formTexts.title}</h2>
        <div class="home-tabs" role="tablist">${tab(false, 'Entrar')}${tab(true, 'Criar conta')}</div>
        ${
          errorMessage || secondsUntilRetry
            ? html`<p id="hlMsg" class=${errorMessage ? 'wrong' : ''} role="alert">${errorMessage || OVERLOADED_TEXT}</p>`
            : html`<p id="hlWhy">${isNewAccount ? PASSWORD_TEXT : introText}</p>` // never both: a phone would cut off the last button
        }
        <input id="hlNick" class="field" name="username" ?readonly=${secondsUntilRetry > 0} maxlength=${NICK_MAX_LENGTH} placeholder=${formTexts.nick}
          aria-label="Apelido" autocomplete="username" autocapitalize="none" spellcheck="false" />
        <div class="with-eye">
          <input id="hlPass" class="field" name="password" ?readonly=${secondsUntilRetry > 0} type=${isPasswordShown ? 'text' : 'password'} maxlength="128"
            placeholder=${formTexts.password} aria-label="Senha" autocapitalize="none" autocorrect="off" spellcheck="false"
            autocomplete=${isNewAccount ? 'new-password' : 'current-password'} />
          <button type="button" id="hlEye" aria-label=${isPasswordShown ? 'Esconder senha' : 'Mostrar senha'}
            @click=${() => {
              loginForm.isPasswordShown = !isPasswordShown;
              drawStartScreen();
            }}>${isPasswordShown ? crossedEyeIcon : eyeIcon}</button>
        </div>
        <button id="hlGo" class="btn" ?disabled=${isBusy}>
          ${secondsUntilRetry ? `Tentando de novo em ${secondsUntilRetry} s…` : isBusy ? formTexts.busyLabel : formTexts.buttonLabel}
        </button>
        <button id="hlBack" type="button" class="btn plain" ?disabled=${isBusy && !secondsUntilRetry} @click=${goBack}>Voltar</button>
      </form>
    `;
  },
};
