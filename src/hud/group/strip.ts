import './group.css';
import { html, nothing, render, svg } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { now } from '../../engine/core/later';
import { $, hide } from '../../engine/core/page';
import { net } from '../../online/net';
import { emoButton, micButton } from '../../online/room/buttons';
import { links } from '../../online/voice/links';
import { voice } from '../../online/voice/voice';
import { PLAYERS_MAX } from '../../online/wire';
import { updateHUD } from '../../shell/hud';
import { H2 } from '../../shell/layout';
import { peerFace } from './faces';
import { dropOldNotices, noticesHtml, turmaOn } from './notices';
import { turmaAbre } from './panel';
import { forgetSales, watchSales } from './sales';

// The strip with the players of the group, and below it notices of what they do.

const strip = document.createElement('div');
strip.id = 'h2Turma';
strip.hidden = true;
const plate = document.createElement('div');
plate.className = 'tm-plate';
const notices = document.createElement('div');
notices.id = 'tmAvisos';
notices.setAttribute('role', 'status');
strip.append(plate, notices);
if (H2.on) {
  document.querySelector('.hud-left')?.append(strip);
  const reactions = $('emoBox');
  if (reactions) strip.append(reactions); // the box of reactions opens under its button
}

const silent = svg`<svg class="tm-mute" viewBox="0 0 24 24" aria-hidden="true"><path d="m5 5 14 14M19 5 5 19" /></svg>`;

function faces() {
  const { peers, room } = net;
  const names = [...peers.values()].map(({ nick }) => nick).join(', ');
  const label = `Turma: ${names || 'só você por enquanto'}. Tocar abre o painel da turma`;
  return html`
    <button id="tmRostos" aria-label=${label} title=${names || 'Turma'} @click=${turmaAbre}>
      ${repeat(
        peers.values(),
        ({ id }) => id,
        (p) => {
          const mute = voice.muted.has(p.id) || p.mic === false;
          return peerFace(p, links.get(p.id)?.talk ? 'talk' : '', mute ? silent : nothing);
        },
      )}
      ${peers.size + 1 < (room?.max ?? PLAYERS_MAX) ? html`<span class="tm-face room">+</span>` : nothing}
    </button>
  `;
}

/** Interval between two updates of the strip, in seconds. */
const EVERY = 0.25;
let drawnAt = Number.NEGATIVE_INFINITY;

/** Updates the strip. */
export function turmaDesenha(): void {
  const on = turmaOn();
  hide(strip, !on);
  document.body.classList.toggle('tm-ativa', on);
  if (!on) {
    forgetSales();
    return;
  }
  watchSales();
  dropOldNotices();
  render(html`${faces()}${micButton()}${emoButton()}`, plate);
  render(noticesHtml(), notices);
}

updateHUD.after(() => {
  if (now() - drawnAt < EVERY) return;
  drawnAt = now();
  turmaDesenha();
});
