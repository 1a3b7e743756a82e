import { touch } from '../../shell/controls/touch';
import { slotOf } from '../../shell/hotbar';
import { findSeed, isSeed } from './measures';
import type { TutTool } from './tut';

/** Chooses between the text for mouse and keyboard and the one for touch screens. */
export const textByInput = (mouse: string, finger: string) => () => (touch.on ? finger : mouse);

/** Hint on the key that selects an item of the hotbar: " (ou aperte <b>3</b>)". */
function keyHint(k: string | undefined): string {
  const i = k ? slotOf(k) : -1;
  return touch.on || i < 0 ? '' : ` (ou aperte <b>${i + 1}</b>)`;
}

/** The requirement to hold a certain item. */
export const requiredItem = (k: string, title: string, name: string): TutTool => ({
  is: (held) => held === k,
  find: () => k,
  title,
  text: () =>
    textByInput(
      `Clique ${name} na barra de baixo${keyHint(k)}`,
      `Toque ${name} na barra de baixo`,
    )(),
});

/** The requirement to hold any seeds. */
export const requiredSeeds = (title: string): TutTool => ({
  is: isSeed,
  find: findSeed,
  title,
  text: () =>
    textByInput(
      `Clique nas <b>sementes</b> na barra de baixo${keyHint(findSeed())}`,
      'Toque nas <b>sementes</b> na barra de baixo',
    )(),
});
