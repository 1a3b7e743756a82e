import './fade.css';
import { $ } from '../core/page';

/** Darkens the whole picture, or clears it again. */
export const fade = (dark: boolean) => $('fade')?.classList.toggle('on', dark);
