import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { now } from '../../engine/core/later';
import { toast } from '../../farm/page';
import { net, netAvisoTurma, type Peer } from '../../online/net';
import { beds, bedsShown } from '../../online/together/sleeping';
import { H2 } from '../../shell/layout';
import { faceOf, peerFace } from './faces';

/** Seconds until a notice fades, and until it has gone. */
const FADES = 5.2;
const GONE = 5.7;
/** So many at once; who waits in bed doesn't count. */
const MOST = 2;

/** What a friend did, beside his face. */
export interface Notice {
  who: Peer | string;
  text: string;
  /** set off at its end */
  extra: string;
  /** when it appeared, in seconds of the page */
  at: number;
}

/** On the page now, the oldest first. */
const notices: Notice[] = [];

/** The group has its strip: somebody plays online, in the newer look. */
export const turmaOn = (): boolean => H2.on && !!net.mode;
bedsShown.answer(turmaOn);

/** Tells what a friend did; nothing comes back when only the toast could say it. */
export function turmaAviso(who: Peer | string, text: string, extra = ''): Notice | null {
  if (!turmaOn()) {
    toast(extra ? `${text} (${extra})` : text);
    return null;
  }
  const notice = { who, text, extra, at: now() };
  notices.push(notice);
  notices.splice(0, notices.length - MOST);
  return notice;
}
netAvisoTurma.answer((who, text) => void turmaAviso(who, text));

/** It can still be read. */
export const isFresh = (notice: Notice) => notices.includes(notice) && now() - notice.at < FADES;

export function dropOldNotices(): void {
  while (notices[0] && now() - notices[0].at > GONE) notices.shift();
}

/** Others lie in bed, and this player doesn't. */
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
