import { html, nothing } from 'lit-html';
import type { Peer } from '../../online/net';
import { portraitURL } from '../../shell/creator/portrait';

const portraitCache = new WeakMap<Peer, { look: Peer['look']; image: string | null }>();

/** Returns the image URL of another player's portrait; null if their look isn't known yet, or if it can't be drawn. */
function portraitOf(player: Peer): string | null {
  if (!player.character) return null; // the character is created when the player's look arrives
  const cachedPortrait = portraitCache.get(player);
  if (cachedPortrait && cachedPortrait.look === player.look) return cachedPortrait.image;
  const image = portraitURL(player.look);
  portraitCache.set(player, { look: player.look, image });
  return image;
}

/** Renders a round portrait, or the first letter of the nickname if there is no image. */
export const renderPortrait = (
  nick: string,
  image: string | null,
  cssClasses = '',
  overlay: unknown = nothing,
) => html`
  <span class="tm-face ${cssClasses}">
    ${image ? html`<img src=${image} alt="" />` : ([...nick][0]?.toUpperCase() ?? '?')}${overlay}
  </span>
`;

export const renderPlayerPortrait = (player: Peer, cssClasses?: string, overlay?: unknown) =>
  renderPortrait(player.nick, portraitOf(player), cssClasses, overlay);
