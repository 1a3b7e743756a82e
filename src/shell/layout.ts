import { view } from '../engine/core/page';
import { touch } from './controls/touch';
import { readText } from './device';

/**
 * Whether the interface has its newer look: storing "0" under this key selects the older one. Read once, as the page
 * loads.
 */
export const H2 = { on: readText('trv-hud2') !== '0' };
document.body.classList.toggle('hud2', H2.on);

/** True if backpack and market are divided into pages, with one large button for the selected item. */
export const h2Painel = () => H2.on;

/** True if the tool wheel is available, for thumbs. */
export const h2Toque = () => H2.on && touch.on;

/** Window height, in pixels, below which panels need the compact layout. */
const MIN_HEIGHT = 560;
/** The same for the width: half a laptop's screen is narrower. */
const MIN_WIDTH = 920;

/**
 * True if panels use the compact layout, with large elements that fill the screen: on touch screens, and in small
 * windows.
 */
export const compactUI = () => touch.on || view.H < MIN_HEIGHT || view.W < MIN_WIDTH;

/** Updates the styles' `compact` class. Called whenever a panel is drawn. */
export const updateLayoutClass = () => void document.body.classList.toggle('compact', compactUI());
