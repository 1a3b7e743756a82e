import { touch } from '../../shell/controls/touch';
import { slotOf } from '../../shell/hotbar';
import { anySeed, isSeed } from './measures';
import type { TutTool } from './tut';

/** A text for mouse and keys, or for fingers. */
export const say = (mouse: string, finger: string) => () => (touch.on ? finger : mouse);

/** How to take an item from the bar: " (ou aperte <b>3</b>)". */
function orPress(k: string | undefined): string {
  const i = k ? slotOf(k) : -1;
  return touch.on || i < 0 ? '' : ` (ou aperte <b>${i + 1}</b>)`;
}

/** A step that needs an item. */
export const item = (k: string, title: string, name: string): TutTool => ({
  is: (held) => held === k,
  find: () => k,
  title,
  text: () =>
    say(`Clique ${name} na barra de baixo${orPress(k)}`, `Toque ${name} na barra de baixo`)(),
});

export const seeds = (title: string): TutTool => ({
  is: isSeed,
  find: anySeed,
  title,
  text: () =>
    say(
      `Clique nas <b>sementes</b> na barra de baixo${orPress(anySeed())}`,
      'Toque nas <b>sementes</b> na barra de baixo',
    )(),
});
