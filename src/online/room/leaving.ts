import { netLeave } from './playing';

/** Leaving takes two presses within so many ms. */
const SURE = 3000;

export const leaving = { step: 'rest' as 'rest' | 'armed' | 'going', timer: 0 };

/** The button that leaves the room was pressed; `redraw` shows what it says now. */
export function pressLeave(redraw: () => void): void {
  clearTimeout(leaving.timer);
  if (leaving.step === 'rest') {
    leaving.step = 'armed';
    leaving.timer = window.setTimeout(() => {
      leaving.step = 'rest';
      redraw();
    }, SURE);
  } else {
    leaving.step = 'going';
    netLeave();
  }
  redraw();
}

/** Where the question begins anew. */
export function stayHere(): void {
  if (leaving.step !== 'armed') return;
  clearTimeout(leaving.timer);
  leaving.step = 'rest';
}
