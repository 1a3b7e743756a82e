import { have } from '../../farm/bag';
import { falaChama, letCharactersCallOut } from '../speech/staff';
import { findNeighbour } from './neighbours';
import { firstMissionState } from './tonico';

/** Number of carrots that Dona Marta wants for the old key. */
const WANTED_CARROT_COUNT = 5;

// While the mission waits for the carrots (`s1`), Dona Marta calls to a player who walks by, as a reminder.
letCharactersCallOut.wrap((inner) => () => {
  if (inner()) return true;
  const marta = findNeighbour('marta');
  if (!marta?.isVisible() || firstMissionState() !== 's1' || have('cenoura') >= WANTED_CARROT_COUNT)
    return false;
  return falaChama(marta, marta, 'sem_cenoura', 40);
});
