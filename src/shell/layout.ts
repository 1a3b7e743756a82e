import { view } from '../engine/core/page';
import { touch } from './controls/touch';
import { readText } from './device';

/**
 * Whether the interface has its newer look. Players get the older one if "0" is stored under `trv-hud2`. Read once,
 * when the page loads.
 */
export const H2 = { on: readText('trv-hud2') !== '0' };
document.body.classList.toggle('hud2', H2.on);

/** True if the player can choose tools from the wheel for touch screens. */
export const h2Toque = () => H2.on && touch.on;

/** Window height, in pixels, below which panels need the compact layout. */
const MIN_FULL_LAYOUT_HEIGHT = 560;
/** Window width, in pixels, below which panels need the compact layout. Half a laptop's screen is narrower. */
const MIN_FULL_LAYOUT_WIDTH = 920;

/**
 * True if panels use the compact layout, with large elements that fill the screen: on touch screens, and in small
 * windows.
 */
export const compactUI = () =>
  touch.on || view.height < MIN_FULL_LAYOUT_HEIGHT || view.width < MIN_FULL_LAYOUT_WIDTH;

/**
 * True if backpack and market are divided into pages, with one large button for the selected item: always in the newer
 * look, and in the older one if panels use the compact layout.
 */
export const h2Painel = () => H2.on || compactUI();

/** Updates the styles' `compact` class. Called whenever a panel is drawn. */
export const updateLayoutClass = () => void document.body.classList.toggle('compact', compactUI());
