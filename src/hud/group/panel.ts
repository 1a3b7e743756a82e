import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { closePanels, toast } from '../../farm/page';
import { api, messageOf } from '../../online/account/api';
import { net, type Peer } from '../../online/net';
import { micIcon, speakerIcon } from '../../online/room/buttons';
import { leaveState, pressLeave, resetLeaving } from '../../online/room/leaving';
import { isOwner } from '../../online/room/playing';
import { openInvite, quickInvite } from '../../online/together/invites';
import { links } from '../../online/voice/links';
import { voice, voiceDeaf, voiceMic, voiceMutePeer } from '../../online/voice/voice';
import { PLAYERS_MAX } from '../../online/wire';
import { makePanel } from '../../shell/panels';
import { myFace } from '../../shell/profile/avatar';
import { secondPress } from '../../shell/second-press';
import { textForControls } from '../../shell/words';
import { faceOf, peerFace } from './faces';
import { turmaOn } from './notices';
import { setVolume, turmaVol } from './volumes';

const LEAVE_LABELS = { rest: 'Sair da fazenda', armed: 'Sair mesmo?', going: 'Saindo…' };

const presenceText = (id: number) => {
  if (id === net.hostId) return 'cuidando da fazenda';
  return net.peers.get(id)?.mine ? 'fora da fazenda' : 'na fazenda';
};

function statusText({ id, mic }: Peer) {
  if (voice.muted.has(id)) return 'sem som para você';
  if (links.get(id)?.talk) return 'falando agora';
  return mic === false ? 'microfone desligado' : presenceText(id);
}

/** Makes a click handler that runs an action, then updates the panel. */
const refreshAfter = (work: () => unknown) => async () => {
  await work();
  panel.refresh();
};

function myRow() {
  const { micOn, deaf } = voice;
  const nick = net.me?.nick ?? 'Você';
  return html`
    <li class="card">
      ${faceOf(nick, myFace())}
      <p><b>${nick} (você)</b><small>${presenceText(net.me?.id ?? 0)}</small></p>
      <div class="tm-mine">
        <button class="btn ${micOn ? '' : 'plain'}" aria-pressed=${micOn}
          @click=${refreshAfter(() => voiceMic(!voice.micOn))}>
          ${micIcon(!micOn)}${micOn ? 'Falando' : 'Microfone desligado'}
        </button>
        <button class="btn ${deaf ? 'berry' : 'plain'}" aria-pressed=${!deaf}
          @click=${refreshAfter(() => voiceDeaf(!voice.deaf))}>
          ${speakerIcon(deaf)}${deaf ? 'Sem som' : 'Ouvindo'}
        </button>
      </div>
    </li>
  `;
}

const blockButton = secondPress();

/** Removes a player from the room and blocks them. Only the room's owner can do this. */
async function block({ id, nick }: Peer) {
  if (!blockButton.press(panel.refresh, id)) return;
  const reply = await api('POST', `/chat/bloquear/${id}`);
  toast(reply.ok ? `Você bloqueou ${nick}, que não entra mais aqui.` : messageOf(reply));
}

function playerRow(p: Peer) {
  const { id, nick } = p;
  const link = links.get(id);
  const muted = voice.muted.has(id);
  const level = Math.round(100 * turmaVol(id));
  return html`
    <li class="card ${link?.talk ? 'talk' : ''}">
      ${peerFace(p)}
      <p><b>${nick}</b><small>${statusText(p)}</small></p>
      <label class="tm-volume">
        <span>Volume</span>
        <input type="range" min="0" max="150" step="5" aria-label=${`Volume de ${nick}`}
          .value=${`${level}`} style="--full:${level / 1.5}%"
          @input=${(e: Event) => {
            setVolume(id, Number((e.target as HTMLInputElement).value) / 100);
            panel.refresh();
          }} />
      </label>
      <button class="btn ${muted ? 'berry' : 'plain'}" ?disabled=${!link}
        aria-label=${`${muted ? 'Voltar a ouvir' : 'Parar de ouvir'} ${nick}`}
        @click=${refreshAfter(() => voiceMutePeer(id))}>${speakerIcon(muted)}</button>
      ${
        isOwner()
          ? html`<button class="btn tm-block ${blockButton.asks(id) ? 'berry' : 'plain'}" aria-label=${`Tirar e bloquear ${nick}`}
              @click=${refreshAfter(() => block(p))}>${blockButton.asks(id) ? 'Certeza?' : 'Tirar'}</button>`
          : nothing
      }
    </li>
  `;
}

const panel = makePanel({
  id: 'turmaPanel',
  title: () => `${net.room?.alwaysOn ? '⭐ ' : ''}${net.room?.name ?? 'Fazenda'}`,
  head: () => {
    const { room, peers } = net;
    const whose = isOwner() ? 'seu servidor' : `servidor de ${room?.owner ?? ''}`;
    return html`<span class="tm-room">${peers.size + 1} de ${room?.max ?? PLAYERS_MAX} jogadores · ${whose}</span>`;
  },
  draw: () => {
    const { peers } = net;
    return html`
      <ul id="tmLista">
        ${myRow()}${repeat(peers.values(), ({ id }) => id, playerRow)}
      </ul>
      ${
        peers.size
          ? ''
          : html`<p class="none-here">${textForControls('Ninguém mais por aqui ainda. Toque em')} <b>Convidar amigo</b> para chamar alguém.</p>`
      }
      <div class="tm-foot">
        <button class="btn" @click=${() => {
          closePanels();
          void openInvite();
        }}>Convidar amigo</button>
        <button class="btn plain" @click=${quickInvite}>Copiar convite</button>
        <button id="netLeave" class="btn ${leaveState() === 'rest' ? 'plain' : 'berry'}"
          ?disabled=${leaveState() === 'going'}
          @click=${() => pressLeave(panel.refresh)}>${LEAVE_LABELS[leaveState()]}</button>
      </div>
    `;
  },
});

/** Opens the group's panel: the players and their volume, invitations, and the button to leave. */
export function turmaAbre(): void {
  if (!turmaOn()) return;
  resetLeaving();
  panel.open();
}
