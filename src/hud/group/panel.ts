import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { closePanels, toast } from '../../farm/page';
import { api, errorMessageOf } from '../../online/account/api';
import { net, type Peer } from '../../online/net';
import { micIcon, speakerIcon } from '../../online/room/buttons';
import { leaveButtonState, pressLeaveButton, resetLeaveButton } from '../../online/room/leaving';
import { isOwner } from '../../online/room/playing';
import { fetchAndCopyInvite, openInvite } from '../../online/together/invites';
import { voiceLinks } from '../../online/voice/links';
import { voice, voiceDeaf, voiceMic, voiceMutePeer } from '../../online/voice/voice';
import { PLAYERS_MAX } from '../../online/wire';
import { makePanel } from '../../shell/panels';
import { createPressConfirmation } from '../../shell/press-confirmation';
import { ownPortrait } from '../../shell/profile/avatar';
import { adaptTextToControls } from '../../shell/words';
import { renderPlayerPortrait, renderPortrait } from './faces';
import { turmaOn } from './notices';
import { setVolume, turmaVol } from './volumes';

const LEAVE_LABELS = { rest: 'Sair da fazenda', armed: 'Sair mesmo?', going: 'Saindo…' };

const presenceText = (id: number) => {
  if (id === net.hostId) return 'cuidando da fazenda';
  return net.peers.get(id)?.mine ? 'fora da fazenda' : 'na fazenda';
};

function statusText({ id, isMicOn }: Peer) {
  if (voice.mutedIds.has(id)) return 'sem som para você';
  if (voiceLinks.get(id)?.talk) return 'falando agora';
  return isMicOn === false ? 'microfone desligado' : presenceText(id);
}

function myRow() {
  const { isMicOn, isDeafened } = voice;
  const nick = net.me?.nick ?? 'Você';
  return html`
    <li class="card">
      ${renderPortrait(nick, ownPortrait())}
      <p><b>${nick} (você)</b><small>${presenceText(net.me?.id ?? 0)}</small></p>
      <div class="tm-mine">
        <button class="btn ${isMicOn ? '' : 'plain'}" aria-pressed=${isMicOn}
          @click=${() => voiceMic(!voice.isMicOn)}>
          ${micIcon(!isMicOn)}${isMicOn ? 'Falando' : 'Microfone desligado'}
        </button>
        <button class="btn ${isDeafened ? 'berry' : 'plain'}" aria-pressed=${!isDeafened}
          @click=${() => voiceDeaf(!voice.isDeafened)}>
          ${speakerIcon(isDeafened)}${isDeafened ? 'Sem som' : 'Ouvindo'}
        </button>
      </div>
    </li>
  `;
}

const blockConfirmation = createPressConfirmation();

/** Removes a player from the room and blocks them, at the second press of the button. Only the room's owner can. */
async function blockPlayer({ id, nick }: Peer) {
  if (!blockConfirmation.press(id)) return;
  const reply = await api('POST', `/chat/bloquear/${id}`);
  toast(reply.ok ? `Você bloqueou ${nick}, que não entra mais aqui.` : errorMessageOf(reply));
}

function playerRow(player: Peer) {
  const { id, nick } = player;
  const link = voiceLinks.get(id);
  const isMuted = voice.mutedIds.has(id);
  const asksAgain = blockConfirmation.isPending(id);
  const volumePercent = Math.round(100 * turmaVol(id));
  return html`
    <li class="card ${link?.talk ? 'talk' : ''}">
      ${renderPlayerPortrait(player)}
      <p><b>${nick}</b><small>${statusText(player)}</small></p>
      <label class="tm-volume">
        <span>Volume</span>
        <input type="range" min="0" max="150" step="5" aria-label=${`Volume de ${nick}`}
          .value=${`${volumePercent}`} style="--full:${volumePercent / 1.5}%"
          @input=${(e: Event) => {
            setVolume(id, Number((e.target as HTMLInputElement).value) / 100);
            panel.refresh();
          }} />
      </label>
      <button class="btn ${isMuted ? 'berry' : 'plain'}" ?disabled=${!link}
        aria-label=${`${isMuted ? 'Voltar a ouvir' : 'Parar de ouvir'} ${nick}`}
        @click=${() => voiceMutePeer(id)}>${speakerIcon(isMuted)}</button>
      ${
        isOwner()
          ? html`<button class="btn tm-block ${asksAgain ? 'berry' : 'plain'}" aria-label=${asksAgain ? nothing : `Bloquear ${nick}`}
              @click=${() => blockPlayer(player)}>${asksAgain ? 'Certeza?' : 'Bloquear'}</button>`
          : nothing
      }
    </li>
  `;
}

const panel = makePanel({
  id: 'turmaPanel',
  title: () => `${net.room?.alwaysOn ? '⭐ ' : ''}${net.room?.name ?? 'Fazenda'}`,
  headerContent: () => {
    const { room, peers } = net;
    const ownerText = isOwner() ? 'seu servidor' : `servidor de ${room?.owner ?? ''}`;
    return html`<span class="tm-room">${peers.size + 1} de ${room?.max ?? PLAYERS_MAX} jogadores · ${ownerText}</span>`;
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
          : html`<p class="none-here">${adaptTextToControls('Ninguém mais por aqui ainda. Toque em')} <b>Convidar amigo</b> para chamar alguém.</p>`
      }
      <div class="tm-foot">
        <button class="btn" @click=${() => {
          closePanels();
          void openInvite();
        }}>Convidar amigo</button>
        <button class="btn plain" @click=${fetchAndCopyInvite}>Copiar convite</button>
        <button id="netLeave" class="btn ${leaveButtonState() === 'rest' ? 'plain' : 'berry'}"
          ?disabled=${leaveButtonState() === 'going'}
          @click=${() => pressLeaveButton()}>${LEAVE_LABELS[leaveButtonState()]}</button>
      </div>
    `;
  },
});

/** Opens the group's panel: the players and their volume, invitations, and the button to leave. */
export function turmaAbre(): void {
  if (!turmaOn()) return;
  resetLeaveButton();
  panel.open();
}
