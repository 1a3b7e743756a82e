import { html, nothing } from 'lit-html';
import { $, view } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { drawHome, HOME_VIEWS, home, homeView } from '../../shell/home/home';
import { homeSaveLine } from '../../shell/home/kept-farms';
import { api, readReply } from '../account/api';
import { acct } from '../account/state';
import { netHost } from '../room/entering';
import { startOnline } from '../room/playing';
import { type OwnServer, ownServerReply } from '../wire';
import { globeIcon, lockIcon } from './art';

const NAME_MAX = 24;
const NAME_MIN = 3;
const PASSWORD_MIN = 4;

const ownServer = {
  /** the player's own server; null if there is none or it isn't loaded yet */
  server: null as OwnServer | null,
  /** token of the account for which it was loaded */
  token: '',
  /** the player's choice in the form: only with a password */
  private: false,
  busy: false,
  /** the form for changing privacy and password is open */
  changing: false,
  msg: '',
};

/** Loads the player's own server. Resolves to null if there is none, and to undefined if the request fails. */
export async function loadMyServer(): Promise<OwnServer | null | undefined> {
  const { token } = acct;
  const read = readReply(await api('GET', '/farm'), ownServerReply);
  if (token !== acct.token) return undefined; // another account has signed in
  if (read) set(ownServer, { server: read.farm, token });
  return read?.farm;
}

/** Opens the view in which players create their own server, or continue on it. */
export async function openCreate(): Promise<void> {
  if (ownServer.token !== acct.token) set(ownServer, { server: null, private: false });
  set(ownServer, { msg: '', changing: false });
  homeView('create');
  const server = ownServer.server ?? (await loadMyServer());
  if (home.view !== 'create') return;
  if (server) ownServer.private = server.private;
  drawHome();
}

function setMessage(msg: string) {
  ownServer.msg = msg;
  drawHome();
}

const choosePrivacy = (locked: boolean) => () => {
  ownServer.private = locked;
  setMessage('');
  if (locked && !view.coarse) $('csPass')?.focus({ preventScroll: true });
};

async function submitCreate(e: Event) {
  e.preventDefault();
  if (ownServer.busy) return;
  const name = ownServer.server?.name ?? $<HTMLInputElement>('csName')?.value.trim() ?? '';
  const password = (ownServer.private && $<HTMLInputElement>('csPass')?.value.trim()) || '';
  if (name.length < NAME_MIN) return setMessage('Dê um nome ao servidor (pelo menos 3 letras).');
  const needed = ownServer.private && !ownServer.server?.private;
  if ((needed || password) && password.length < PASSWORD_MIN) {
    return setMessage('A senha do servidor precisa ter pelo menos 4 caracteres.');
  }
  ownServer.busy = true;
  setMessage('');
  try {
    // another device may have created the server or made it private since: outdated data would remove its password
    const seen = ownServer.server;
    const server = await loadMyServer();
    if (home.view !== 'create') return; // the player has opened another view meanwhile
    if (server === undefined) throw new Error('Sem conexão com o servidor. Confira a internet.');
    if (server && !ownServer.changing) ownServer.private = server.private;
    if (server && !seen) return;
    const entry = await netHost(name, ownServer.private, password);
    ownServer.server = null;
    startOnline(entry);
  } catch (error) {
    ownServer.msg = (error as Error).message || 'Não deu para abrir o servidor.';
  } finally {
    ownServer.busy = false;
    drawHome();
  }
}

const privacyFields = () => {
  const choice = (locked: boolean, name: string, sub: string) => html`
    <button type="button" class="tab ${ownServer.private === locked ? 'on' : ''}"
      aria-pressed=${ownServer.private === locked} @click=${choosePrivacy(locked)}>
      <b>${name}</b><small>${sub}</small>
    </button>
  `;
  const kept = ownServer.server?.private;
  return html`
    <div class="home-tabs">
      ${choice(false, 'Público', 'Aparece na lista')}${choice(true, 'Privado', 'Só entra com senha')}
    </div>
    ${
      ownServer.private
        ? html`<input id="csPass" class="field" maxlength="32" autocomplete="off" autocapitalize="none" aria-label="Senha do servidor"
            placeholder=${kept ? 'Nova senha (vazio = continua a mesma)' : 'Senha do servidor'} />`
        : nothing
    }
  `;
};

function serverSummary({ name, hasData, day, coins, lvl, players, private: locked }: OwnServer) {
  const farm = hasData
    ? homeSaveLine({ day, coins, profile: { lvl } })
    : 'Fazenda nova, ainda sem jogar';
  return html`
    <div class="own">
      <b>${name}</b>
      <span>${farm}</span>
      <span class="kind">
        ${locked ? lockIcon : globeIcon} ${locked ? 'Privado (com senha)' : 'Público'}${players ? ` · ${players} jogando agora` : ''}
      </span>
    </div>
    <button type="button" id="csChange" class="link" aria-expanded=${ownServer.changing} @click=${() => {
      set(ownServer, { changing: !ownServer.changing, private: locked });
      drawHome();
    }}>Trocar senha ou privacidade</button>
    ${ownServer.changing ? privacyFields() : nothing}
  `;
}

/** Introduces a new server. Left out if there is an error message: a phone would cut off the last button. */
const introduction = () => html`
  <p>
    Uma fazenda nova, para jogar com os amigos.
    ${home.save ? 'A sua continua guardada, como está.' : nothing}
  </p>
`;

const back = () => homeView('online');

HOME_VIEWS.create = {
  first: '#csName',
  centred: true,
  back,
  draw: () => {
    const { server, busy, msg } = ownServer;
    const nick = acct.user?.nick;
    const label = server ? 'Continuar no meu servidor' : 'Criar meu servidor';
    return html`
      <form id="homeCreate" class="home-view home-card" @submit=${submitCreate}>
        <h2>Meu servidor</h2>
        ${
          server
            ? serverSummary(server)
            : html`
                ${msg ? nothing : introduction()}
                <input id="csName" class="field" maxlength=${NAME_MAX} placeholder="Nome do servidor"
                  aria-label="Nome do servidor" autocomplete="off"
                  value=${nick ? `Fazenda de ${nick}`.slice(0, NAME_MAX) : ''} />
                ${privacyFields()}
              `
        }
        ${msg ? html`<p id="csMsg" class="wrong" role="alert">${msg}</p>` : nothing}
        <button id="csGo" class="btn" ?disabled=${busy}>
          ${busy ? (server ? 'Entrando…' : 'Criando o servidor…') : label}
        </button>
        <button id="csBack" type="button" class="btn plain" @click=${back}>Voltar</button>
      </form>
    `;
  },
};
