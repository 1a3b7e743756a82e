import './fade.css';
import { $ } from '../core/page';

/** Fades the whole screen to black, or back. */
export const fade = (isDark: boolean) => $('fade')?.classList.toggle('on', isDark);
