import { html } from 'lit-html';
import { $ } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { drawHome, HOME_VIEWS, home, homeMsg, homeView, renderHome } from '../../shell/home/home';
import { acctLogin } from '../account/account';
import { cloudSync } from '../account/compare';
import { acct, cloud, isSignInCurrent } from '../account/state';
import { showMessage as tell } from '../account/switch';
import { NICK_MAX_LENGTH } from '../wire';
import { crossedEyeIcon, eyeIcon } from './art';
import { ensureCharacter } from './character';
import { type LoginOrigin, openLogin } from './ways';

const login = {
  /** the view from which the form was opened */
  back: 'modes' as LoginOrigin,
  create: false,
  busy: false,
  /** seconds until the next attempt if the server is overloaded; otherwise 0 */
  wait: 0,
  /** ends that wait; `on`: with another attempt */
  endWait: (_on: boolean) => {},
  why: '',
  /** error message above the fields */
  msg: '',
  /** the password is displayed as plain text */
  shown: false,
};

const TEXTS = {
  in: {
    title: 'Entrar',
    go: 'Entrar',
    busy: 'Entrando…',
    nick: 'Apelido',
    password: 'Senha',
  },
  up: {
    title: 'Criar conta',
    go: 'Criar minha conta',
    busy: 'Criando…',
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

openLogin.answer((from, { why = '', create = false } = {}) => {
  const first =
    from === 'welcome'
      ? 'Que bom te ver! Entre com o seu apelido e a sua senha.'
      : 'Com uma conta, sua fazenda fica guardada na nuvem e você pode jogar online.';
  set(login, { back: from, create, msg: '', shown: false, why: why || first });
  homeView('login');
});

const switchTab = (create: boolean) => () => {
  set(login, { create, msg: '' });
  drawHome();
};

function setMessage(msg: string) {
  login.msg = msg;
  drawHome();
}

/** Waits, with a countdown on the button. Resolves to false if the player leaves the form meanwhile. */
const waitForRetry = (seconds: number) =>
  new Promise<boolean>((done) => {
    const timer = setInterval(() => {
      login.wait--;
      if (home.view !== 'login') login.endWait(false);
      else if (login.wait > 0) drawHome();
      else login.endWait(true);
    }, 1000);
    login.wait = Math.ceil(seconds);
    login.endWait = (on) => {
      clearInterval(timer);
      set(login, { wait: 0, endWait: () => {} });
      drawHome();
      done(on);
    };
    drawHome();
  });

async function submitLogin(e: Event) {
  e.preventDefault();
  const nick = $<HTMLInputElement>('hlNick');
  const password = $<HTMLInputElement>('hlPass');
  if (login.busy || !nick || !password) return;
  const name = nick.value.trim();
  if (!name || !password.value) return setMessage('Preencha o apelido e a senha.');
  const { create, back } = login;
  login.busy = true;
  setMessage('');
  const wrong = await acctLogin(name, password.value, create, waitForRetry);
  login.busy = false;
  if (wrong !== null) return setMessage(wrong);
  password.value = '';
  login.shown = false;
  (document.activeElement as HTMLElement | null)?.blur();
  if (home.view !== 'login') return renderHome(); // the player has opened another view meanwhile
  const goOn = async () => {
    homeView(back === 'welcome' ? 'modes' : back);
    renderHome();
    const who = acct.user?.nick ?? name;
    homeMsg(create ? `Tudo pronto, ${who}!` : `Olá de novo, ${who}!`);
    await cloudSync();
    // if the farm doesn't fit on this device either, its own message is already shown
    if (!isSignInCurrent() && cloud.status !== 'erro') tell(SIGN_IN_NOT_STORED_TEXT);
  };
  if (!ensureCharacter(goOn)) goOn();
}

/** Leaves the form, but not while a request is running: its result may change the current farm. */
function back() {
  if (login.busy && !login.wait) return;
  login.endWait(false);
  homeView(login.back === 'online' ? 'modes' : login.back);
}

HOME_VIEWS.login = {
  first: '#hlNick',
  centred: true,
  back,
  draw: () => {
    const { create, busy, wait, why, msg, shown } = login;
    const texts = TEXTS[create ? 'up' : 'in'];
    const tab = (up: boolean, label: string) => html`
      <button type="button" class="tab ${create === up ? 'on' : ''}" role="tab"
        aria-selected=${create === up} ?disabled=${wait > 0} @click=${switchTab(up)}>${label}</button>
    `;
    return html`
      <form id="homeLogin" class="home-view home-card" aria-labelledby="hlTitle" @submit=${submitLogin}>
        <h2 id="hlTitle">${texts.title}</h2>
        <div class="home-tabs" role="tablist">${tab(false, 'Entrar')}${tab(true, 'Criar conta')}</div>
        ${
          msg || wait
            ? html`<p id="hlMsg" class=${msg ? 'wrong' : ''} role="alert">${msg || OVERLOADED_TEXT}</p>`
            : html`<p id="hlWhy">${create ? PASSWORD_TEXT : why}</p>` // never both: a phone would cut off the last button
        }
        <input id="hlNick" class="field" name="username" ?readonly=${wait > 0} maxlength=${NICK_MAX_LENGTH} placeholder=${texts.nick}
          aria-label="Apelido" autocomplete="username" autocapitalize="none" spellcheck="false" />
        <div class="with-eye">
          <input id="hlPass" class="field" name="password" ?readonly=${wait > 0} type=${shown ? 'text' : 'password'} maxlength="128"
            placeholder=${texts.password} aria-label="Senha" autocapitalize="none" autocorrect="off" spellcheck="false"
            autocomplete=${create ? 'new-password' : 'current-password'} />
          <button type="button" id="hlEye" aria-label=${shown ? 'Esconder senha' : 'Mostrar senha'}
            @click=${() => {
              login.shown = !shown;
              drawHome();
            }}>${shown ? crossedEyeIcon : eyeIcon}</button>
        </div>
        <button id="hlGo" class="btn" ?disabled=${busy}>
          ${wait ? `Tentando de novo em ${wait} s…` : busy ? texts.busy : texts.go}
        </button>
        <button id="hlBack" type="button" class="btn plain" ?disabled=${busy && !wait} @click=${back}>Voltar</button>
      </form>
    `;
  },
};
