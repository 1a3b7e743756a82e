import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { nowSeconds } from '../../engine/core/later';
import { toast } from '../../farm/page';
import { net, netAvisoTurma, type Peer } from '../../online/net';
import { beds, isBedCountShown } from '../../online/together/sleeping';
import { H2 } from '../../shell/layout';
import { faceOf, peerFace } from './faces';

/** Seconds after which a notice fades. */
const FADE_AFTER = 5.2;
/** Seconds after which a notice is removed. */
const REMOVE_AFTER = 5.7;
/** Maximum number of notices at a time, not counting the one about sleeping. */
const MAX_NOTICES = 2;

/** A notice about something that a friend did, shown beside their portrait. */
export interface Notice {
  who: Peer | string;
  text: string;
  /** highlighted text at the end */
  extra: string;
  /** when it appeared, in seconds since the page was opened */
  at: number;
}

/** The notices on the screen, oldest first. */
const notices: Notice[] = [];

/** True if the group's strip is shown: in multiplayer, with the newer layout. */
export const turmaOn = (): boolean => H2.on && !!net.mode;
isBedCountShown.answer(turmaOn);

/** Shows a notice about a friend. Without the group's strip it shows a toast instead, and returns null. */
export function turmaAviso(who: Peer | string, text: string, extra = ''): Notice | null {
  if (!turmaOn()) {
    toast(extra ? `${text} (${extra})` : text);
    return null;
  }
  const notice = { who, text, extra, at: nowSeconds() };
  notices.push(notice);
  notices.splice(0, notices.length - MAX_NOTICES);
  return notice;
}
netAvisoTurma.answer((who, text) => void turmaAviso(who, text));

/** True if the notice hasn't begun to fade. */
export const isReadable = (notice: Notice) =>
  notices.includes(notice) && nowSeconds() - notice.at < FADE_AFTER;

export function removeOldNotices(): void {
  while (notices[0] && nowSeconds() - notices[0].at > REMOVE_AFTER) notices.shift();
}

/** Tells how many players are in bed, unless this player is one of them. */
function bedNotice() {
  const [n, of] = beds.count ?? [0, 0];
  if (beds.inBed || n <= 0 || n >= of) return nothing;
  return html`
    <p id="tmSono" class="tm-notice">
      <svg viewBox="0 0 24 24" width="26" height="26" aria-hidden="true">
        <path d="M19.500 15.200A8.500 8.500 0 0 1 8.800 4.500a8.500 8.500 0 1 0 10.700 10.700Z" fill="#ffd75e" stroke="#c98311" stroke-width="1.600" />
      </svg>
      <span><b>${n}/${of} na cama</b> deite para a noite passar</span>
    </p>
  `;
}

export const noticesHtml = () => html`
  ${bedNotice()}
  ${repeat(
    notices,
    (notice) => notice,
    ({ who, text, extra }) => html`
      <p class="tm-notice passing">
        ${typeof who === 'string' ? faceOf(who, null) : peerFace(who)}
        <span>${text}${extra ? html` <b>${extra}</b>` : nothing}</span>
      </p>
    `,
  )}
`;
