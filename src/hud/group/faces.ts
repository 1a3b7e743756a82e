import { html, nothing } from 'lit-html';
import type { Peer } from '../../online/net';
import { portraitURL } from '../../shell/creator/portrait';

const portraits = new WeakMap<Peer, { look: Peer['look']; image: string | null }>();

/** Image URL of another player's portrait; null if their figure isn't loaded yet, or if it can't be drawn. */
function portraitOf(p: Peer): string | null {
  if (!p.figure) return null;
  const kept = portraits.get(p);
  if (kept && kept.look === p.look) return kept.image;
  const image = portraitURL(p.look);
  portraits.set(p, { look: p.look, image });
  return image;
}

/** A round portrait, or the first letter of the nickname. */
export const faceOf = (
  nick: string,
  image: string | null,
  marks = '',
  over: unknown = nothing,
) => html`
  <span class="tm-face ${marks}">
    ${image ? html`<img src=${image} alt="" />` : ([...nick][0]?.toUpperCase() ?? '?')}${over}
  </span>
`;

export const peerFace = (p: Peer, marks?: string, over?: unknown) =>
  faceOf(p.nick, portraitOf(p), marks, over);
