import { touch } from '../../shell/controls/touch';
import { slotOf } from '../../shell/hotbar';
import { canSow, findSeed } from './farm-state';
import type { RequiredItem } from './state';

/** Chooses between the text for mouse and keyboard and the one for touch screens. */
export const mouseOrTouchText = (mouseText: string, touchText: string) => () =>
  touch.on ? touchText : mouseText;

/** Hint on the key that selects an item of the hotbar: " (ou aperte <b>3</b>)". */
function keyHint(item: string | undefined): string {
  const slotIndex = item ? slotOf(item) : -1;
  return touch.on || slotIndex < 0 ? '' : ` (ou aperte <b>${slotIndex + 1}</b>)`;
}

/** The requirement to hold a certain item. `itemPhrase` names it with its preposition: "no <b>regador</b>". */
export const requiredItem = (item: string, title: string, itemPhrase: string): RequiredItem => ({
  accepts: (heldItem) => heldItem === item,
  findItem: () => item,
  title,
  text: () =>
    mouseOrTouchText(
      `Clique ${itemPhrase} na barra de baixo${keyHint(item)}`,
      `Toque ${itemPhrase} na barra de baixo`,
    )(),
});

/** The requirement to hold any seeds. */
export const requiredSeeds = (title: string): RequiredItem => ({
  accepts: canSow,
  findItem: findSeed,
  title,
  text: () =>
    mouseOrTouchText(
      `Clique nas <b>sementes</b> na barra de baixo${keyHint(findSeed())}`,
      'Toque nas <b>sementes</b> na barra de baixo',
    )(),
});
