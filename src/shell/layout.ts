import { view } from '../engine/core/page';
import { touch } from './controls/touch';

/** Windows lower than this, in pixels, have no room for the computer's panels. */
const LOW = 560;

/** Panels take the form with big parts that fill the screen: for fingers, and in low windows. */
export const compactUI = () => touch.on || view.H < LOW;

/** Tells the styles; each time that a panel is drawn. */
export const markLayout = () => void document.body.classList.toggle('compact', compactUI());
