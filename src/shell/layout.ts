import { view } from '../engine/core/page';
import { touch } from './controls/touch';
import { readText } from './device';

/** Which of its two looks the interface has: "0" under this key shows the first one. Fixed as the page loads. */
export const H2 = { on: readText('trv-hud2') !== '0' };
document.body.classList.toggle('hud2', H2.on);

/** Backpack and market turn pages, and what is chosen has one large button. */
export const h2Painel = () => H2.on;

/** Thumbs have the wheel of tools. */
export const h2Toque = () => H2.on && touch.on;

/** Windows lower than this, in pixels, have no room for the computer's panels. */
const LOW = 560;
/** The same for narrower ones, as half a laptop's screen is. */
const NARROW = 920;

/** Panels take the form with big parts that fill the screen: for fingers, and in small windows. */
export const compactUI = () => touch.on || view.H < LOW || view.W < NARROW;

/** Tells the styles; each time that a panel is drawn. */
export const markLayout = () => void document.body.classList.toggle('compact', compactUI());
