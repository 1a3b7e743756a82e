import './group.css';
import { html, nothing, render, svg } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { $, setHidden } from '../../engine/core/page';
import { nowSeconds } from '../../engine/core/timers';
import { net } from '../../online/net';
import { micButton, reactionButton } from '../../online/room/buttons';
import { voiceLinks } from '../../online/voice/links';
import { voice } from '../../online/voice/voice';
import { PLAYERS_MAX } from '../../online/wire';
import { updateHUD } from '../../shell/hud';
import { H2 } from '../../shell/layout';
import { renderPlayerPortrait } from './faces';
import { noticesHtml, removeOldNotices, turmaOn } from './notices';
import { turmaAbre } from './panel';
import { announceSales, resetSales } from './sales';

// The strip with the players of the group, and below it notices of what they do.

const groupStrip = document.createElement('div');
groupStrip.id = 'h2Turma';
groupStrip.hidden = true;
const playersBox = document.createElement('div');
playersBox.className = 'tm-plate';
const noticesBox = document.createElement('div');
noticesBox.id = 'tmAvisos';
noticesBox.setAttribute('role', 'status');
groupStrip.append(playersBox, noticesBox);
if (H2.on) {
  document.querySelector('.hud-left')?.append(groupStrip);
  const reactions = $('emoBox');
  if (reactions) groupStrip.append(reactions); // so that the reactions open under their button, which is in the strip
}

const mutedIcon = svg`<svg class="tm-mute" viewBox="0 0 24 24" aria-hidden="true"><path d="m5 5 14 14M19 5 5 19" /></svg>`;

function portraitsButton() {
  const { peers, room } = net;
  const names = [...peers.values()].map(({ nick }) => nick).join(', ');
  const label = `Turma: ${names || 'só você por enquanto'}. Tocar abre o painel da turma`;
  return html`
    <button id="tmRostos" aria-label=${label} title=${names || 'Turma'} @click=${turmaAbre}>
      ${repeat(
        peers.values(),
        ({ id }) => id,
        (peer) => {
          const isMuted = voice.mutedIds.has(peer.id) || peer.isMicOn === false;
          return renderPlayerPortrait(
            peer,
            voiceLinks.get(peer.id)?.talk ? 'talk' : '',
            isMuted ? mutedIcon : nothing,
          );
        },
      )}
      ${peers.size + 1 < (room?.max ?? PLAYERS_MAX) ? html`<span class="tm-face room">+</span>` : nothing}
    </button>
  `;
}

/** Interval between two updates of the strip with the players' portraits, in seconds. */
const UPDATE_INTERVAL = 0.25;
let lastUpdateTime = Number.NEGATIVE_INFINITY;

/** Updates the strip with the players' portraits and the notices below it, or hides both. */
export function turmaDesenha(): void {
  const isOn = turmaOn();
  setHidden(groupStrip, !isOn);
  document.body.classList.toggle('tm-ativa', isOn);
  if (!isOn) {
    resetSales();
    return;
  }
  announceSales();
  removeOldNotices();
  render(html`${portraitsButton()}${micButton()}${reactionButton()}`, playersBox);
  render(noticesHtml(), noticesBox);
}

updateHUD.after(() => {
  if (nowSeconds() - lastUpdateTime < UPDATE_INTERVAL) return;
  lastUpdateTime = nowSeconds();
  turmaDesenha();
});
