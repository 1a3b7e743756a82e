import { html, nothing, svg } from 'lit-html';
import { toggleReactionMenu } from '../together/reactions';
import { voice, voiceMic } from '../voice/voice';

/** Draws an icon; `isCrossedOut` adds the line that stands for "off". */
const icon = (drawing: unknown, isCrossedOut = false) => html`
  <svg viewBox="0 0 24 24" width="22" height="22" fill="none" stroke="currentColor" stroke-width="2.2"
    stroke-linecap="round" aria-hidden="true">${drawing}${isCrossedOut ? svg`<path d="m4 4 16 16" />` : nothing}</svg>
`;

export const micIcon = (isCrossedOut: boolean) =>
  icon(
    svg`<rect x="9" y="3" width="6" height="11" rx="3" /><path d="M5.500 11.500a6.500 6.500 0 0 0 13 0M12 18v3" />`,
    isCrossedOut,
  );

export const speakerIcon = (isCrossedOut: boolean) =>
  icon(
    svg`<path d="M4 9.500v5h3.500l5 4v-13l-5 4ZM16 9a4 4 0 0 1 0 6M18.500 6.500a8 8 0 0 1 0 11" />`,
    isCrossedOut,
  );

/** Button that turns this player's microphone on or off. */
export function micButton() {
  const { isMicOn, isTalking } = voice;
  return html`
    <button id="vcMic" class="btn ${isMicOn ? (isTalking ? 'talk' : '') : 'plain'}"
      title=${isMicOn ? 'Microfone ligado' : 'Microfone desligado'}
      aria-label=${isMicOn ? 'Desligar microfone' : 'Ligar microfone'}
      @click=${() => voiceMic(!voice.isMicOn)}>${micIcon(!isMicOn)}</button>
  `;
}

/** Button that opens the menu of reactions. */
export const reactionButton = () => html`
  <button id="emoBtn" class="btn plain" data-emo title="Reações" aria-label="Reações"
    @click=${toggleReactionMenu}>${icon(svg`<circle cx="12" cy="12" r="9" /><path d="M8 14a4.600 4.600 0 0 0 8 0M9 9.200v.600M15 9.200v.600" />`)}</button>
`;
