import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { nowSeconds } from '../../engine/core/timers';
import { toast } from '../../farm/page';
import { net, netAvisoTurma, type Peer } from '../../online/net';
import { isInBedCountShown, sleepState } from '../../online/together/sleeping';
import { H2 } from '../../shell/layout';
import { renderPlayerPortrait, renderPortrait } from './faces';

/** Seconds after which a notice fades. */
const FADE_AFTER = 5.2;
/** Seconds after which a notice is removed. */
const REMOVE_AFTER = 5.7;
/** Maximum number of notices at a time, not counting the one about sleeping. */
const MAX_NOTICES = 2;

/** A notice about something that a friend did, shown beside their portrait. */
export interface Notice {
  /** only the nickname if the friend has left */
  friend: Peer | string;
  text: string;
  /** text at the end of the notice, highlighted */
  highlightedText: string;
  /** when it appeared, in seconds since the page was opened */
  shownAt: number;
}

/** The notices on the screen, oldest first. */
const notices: Notice[] = [];

/** True if the strip with the players' portraits is shown: on a shared farm, with the newer layout (H2). */
export const turmaOn = (): boolean => H2.on && !!net.role;
isInBedCountShown.answer(turmaOn); // a notice below the strip shows how many players are in bed

/** Shows a notice about a friend. If the strip with the players isn't shown, shows a toast instead and returns null. */
export function turmaAviso(
  friend: Peer | string,
  text: string,
  highlightedText = '',
): Notice | null {
  if (!turmaOn()) {
    toast(highlightedText ? `${text} (${highlightedText})` : text);
    return null;
  }
  const notice = { friend, text, highlightedText, shownAt: nowSeconds() };
  notices.push(notice);
  notices.splice(0, notices.length - MAX_NOTICES);
  return notice;
}
netAvisoTurma.answer((friend, text) => void turmaAviso(friend, text));

/** True if the notice hasn't begun to fade. */
export const isFullyVisible = (notice: Notice) =>
  notices.includes(notice) && nowSeconds() - notice.shownAt < FADE_AFTER;

export function removeOldNotices(): void {
  while (notices[0] && nowSeconds() - notices[0].shownAt > REMOVE_AFTER) notices.shift();
}

/** Renders the notice with the number of players in bed, unless this player is one of them. */
function bedNotice() {
  const [inBedCount, playerCount] = sleepState.counts ?? [0, 0];
  if (sleepState.inBed || inBedCount <= 0 || inBedCount >= playerCount) return nothing;
  return html`
    <p id="tmSono" class="tm-notice">
      <svg viewBox="0 0 24 24" width="26" height="26" aria-hidden="true">
        <path d="M19.500 15.200A8.500 8.500 0 0 1 8.800 4.500a8.500 8.500 0 1 0 10.700 10.700Z" fill="#ffd75e" stroke="#c98311" stroke-width="1.600" />
      </svg>
      <span><b>${inBedCount}/${playerCount} na cama</b> deite para a noite passar</span>
    </p>
  `;
}

export const noticesHtml = () => html`
  ${bedNotice()}
  ${repeat(
    notices,
    (notice) => notice,
    ({ friend, text, highlightedText }) => html`
      <p class="tm-notice passing">
        ${typeof friend === 'string' ? renderPortrait(friend, null) : renderPlayerPortrait(friend)}
        <span>${text}${highlightedText ? html` <b>${highlightedText}</b>` : nothing}</span>
      </p>
    `,
  )}
`;
