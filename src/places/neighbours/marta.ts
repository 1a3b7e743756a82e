import { have } from '../../farm/bag';
import { callFromOtherCharacters, falaChama } from '../speech/staff';
import { findNeighbour } from './neighbours';
import { tonicoStoryState } from './tonico';

/** Number of carrots that Dona Marta wants for the old key. */
const CARROT_COUNT = 5;

// While the mission waits for the carrots (`s1`), Dona Marta calls to a player who walks by, as a reminder.
callFromOtherCharacters.wrap((inner) => () => {
  if (inner()) return true;
  const marta = findNeighbour('marta');
  if (!marta?.isVisible() || tonicoStoryState() !== 's1' || have('cenoura') >= CARROT_COUNT)
    return false;
  return falaChama(marta, marta, 'sem_cenoura', 40);
});
