import { html, nothing } from 'lit-html';
import { $, view } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { drawStartScreen, HOME_VIEWS, home, homeView } from '../../shell/home/home';
import { homeSaveLine } from '../../shell/home/saved-farms';
import { api, readReply } from '../account/api';
import { acct } from '../account/state';
import { netHost } from '../room/entering';
import { startOnline } from '../room/playing';
import { type OwnServer, ownServerReplySchema } from '../wire';
import { globeIcon, lockIcon } from './icons';

/** Limits for a server's name and password, in characters. */
const MAX_NAME_LENGTH = 24;
const MIN_NAME_LENGTH = 3;
const MIN_PASSWORD_LENGTH = 4;

/** State of the view in which players create their own server, or continue on it. */
const ownServer = {
  /** the player's own server; null if there is none or it isn't loaded yet */
  server: null as OwnServer | null,
  /** session token of the account whose server was loaded */
  token: '',
  /** the player's choice in the form: true if other players need a password to enter */
  isPrivate: false,
  isBusy: false,
  /** the form for changing privacy and password is open */
  isPrivacyFormOpen: false,
  errorMessage: '',
};

/** Loads the player's own server. Resolves to null if there is none, and to undefined if the request fails. */
export async function loadMyServer(): Promise<OwnServer | null | undefined> {
  const { token } = acct;
  const parsedReply = readReply(await api('GET', '/farm'), ownServerReplySchema);
  if (token !== acct.token) return undefined; // another account has signed in
  if (parsedReply) setFields(ownServer, { server: parsedReply.farm, token });
  return parsedReply?.farm;
}

/** Opens the view in which players create their own server, or continue on it. */
export async function openCreate(): Promise<void> {
  if (ownServer.token !== acct.token) setFields(ownServer, { server: null, isPrivate: false });
  setFields(ownServer, { errorMessage: '', isPrivacyFormOpen: false });
  homeView('create');
  const server = ownServer.server ?? (await loadMyServer());
  if (home.view !== 'create') return;
  if (server) ownServer.isPrivate = server.private;
  drawStartScreen();
}

function setMessage(errorMessage: string) {
  ownServer.errorMessage = errorMessage;
  drawStartScreen();
}

const choosePrivacy = (isPrivate: boolean) => () => {
  ownServer.isPrivate = isPrivate;
  setMessage('');
  if (isPrivate && !view.isPhoneOrTablet) $('csPass')?.focus({ preventScroll: true });
};

async function submitCreate(e: Event) {
  e.preventDefault();
  if (ownServer.isBusy) return;
  const name = ownServer.server?.name ?? $<HTMLInputElement>('csName')?.value.trim() ?? '';
  const password = (ownServer.isPrivate && $<HTMLInputElement>('csPass')?.value.trim()) || '';
  if (name.length < MIN_NAME_LENGTH)
    return setMessage('Dê um nome ao servidor (pelo menos 3 letras).');
  const isPasswordRequired = ownServer.isPrivate && !ownServer.server?.private;
  if ((isPasswordRequired || password) && password.length < MIN_PASSWORD_LENGTH) {
    return setMessage('A senha do servidor precisa ter pelo menos 4 caracteres.');
  }
  ownServer.isBusy = true;
  setMessage('');
  try {
    // Load the server again, because the player may have created it or made it private on another device meanwhile.
    // Then the form shows outdated settings, and `netHost` would remove the server's password.
    const serverBefore = ownServer.server;
    const server = await loadMyServer();
    if (home.view !== 'create') return; // the player has opened another view meanwhile
    if (server === undefined) throw new Error('Sem conexão com o servidor. Confira a internet.');
    if (server && !ownServer.isPrivacyFormOpen) ownServer.isPrivate = server.private;
    if (server && !serverBefore) return;
    const entry = await netHost(name, ownServer.isPrivate, password);
    ownServer.server = null;
    startOnline(entry);
  } catch (error) {
    ownServer.errorMessage = (error as Error).message || 'Não deu para abrir o servidor.';
  } finally {
    ownServer.isBusy = false;
    drawStartScreen();
  }
}

const privacyFields = () => {
  const privacyButton = (isPrivate: boolean, name: string, description: string) => html`
    <button type="button" class="tab ${ownServer.isPrivate === isPrivate ? 'on' : ''}"
      aria-pressed=${ownServer.isPrivate === isPrivate} @click=${choosePrivacy(isPrivate)}>
      <b>${name}</b><small>${description}</small>
    </button>
  `;
  const hasPassword = ownServer.server?.private;
  return html`
    <div class="home-tabs">
      ${privacyButton(false, 'Público', 'Aparece na lista')}${privacyButton(true, 'Privado', 'Só entra com senha')}
    </div>
    ${
      ownServer.isPrivate
        ? html`<input id="csPass" class="field" maxlength="32" autocomplete="off" autocapitalize="none" aria-label="Senha do servidor"
            placeholder=${hasPassword ? 'Nova senha (vazio = continua a mesma)' : 'Senha do servidor'} />`
        : nothing
    }
  `;
};

function serverSummary({ name, hasData, day, coins, lvl, players, private: isPrivate }: OwnServer) {
  const farm = hasData
    ? homeSaveLine({ day, coins, profile: { lvl } })
    : 'Fazenda nova, ainda sem jogar';
  return html`
    <div class="own">
      <b>${name}</b>
      <span>${farm}</span>
      <span class="kind">
        ${isPrivate ? lockIcon : globeIcon} ${isPrivate ? 'Privado (com senha)' : 'Público'}${players ? ` · ${players} jogando agora` : ''}
      </span>
    </div>
    <button type="button" id="csChange" class="link" aria-expanded=${ownServer.isPrivacyFormOpen} @click=${() => {
      setFields(ownServer, { isPrivacyFormOpen: !ownServer.isPrivacyFormOpen, isPrivate });
      drawStartScreen();
    }}>Trocar senha ou privacidade</button>
    ${ownServer.isPrivacyFormOpen ? privacyFields() : nothing}
  `;
}

/**
 * Text for players who have no server yet. The form shows either this or an error message: with both, a phone would cut
 * off the last button.
 */
const introduction = () => html`
  <p>
    Uma fazenda nova, para jogar com os amigos.
    ${home.farmSummary ? 'A sua continua guardada, como está.' : nothing}
  </p>
`;

const goBack = () => homeView('online');

HOME_VIEWS.create = {
  focusSelector: '#csName',
  isCentred: true,
  goBack,
  draw: () => {
    const { server, isBusy, errorMessage } = ownServer;
    const nick = acct.user?.nick;
    const label = server ? 'Continuar no meu servidor' : 'Criar meu servidor';
    return html`
      <form id="homeCreate" class="home-view home-card" @submit=${submitCreate}>
        <h2>Meu servidor</h2>
        ${
          server
            ? serverSummary(server)
            : html`
                ${errorMessage ? nothing : introduction()}
                <input id="csName" class="field" maxlength=${MAX_NAME_LENGTH} placeholder="Nome do servidor"
                  aria-label="Nome do servidor" autocomplete="off"
                  value=${nick ? `Fazenda de ${nick}`.slice(0, MAX_NAME_LENGTH) : ''} />
                ${privacyFields()}
              `
        }
        ${errorMessage ? html`<p id="csMsg" class="wrong" role="alert">${errorMessage}</p>` : nothing}
        <button id="csGo" class="btn" ?disabled=${isBusy}>
          ${isBusy ? (server ? 'Entrando…' : 'Criando o servidor…') : label}
        </button>
        <button id="csBack" type="button" class="btn plain" @click=${goBack}>Voltar</button>
      </form>
    `;
  },
};
