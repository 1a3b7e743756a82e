import { secondPress } from '../../shell/second-press';
import { netLeave } from './playing';

const sure = secondPress();
let going = false;

/** How far the player has come with leaving the room. */
export const leaving = () => (going ? 'going' : sure.asks() ? 'armed' : 'rest');

/** The button that leaves the room was pressed; `redraw` shows what it says now. */
export function pressLeave(redraw: () => void): void {
  if (!sure.press(redraw)) return;
  going = true;
  void netLeave();
  redraw();
}

/** Where the question begins anew. */
export const stayHere = sure.forget;
