import { have } from '../../farm/bag';
import { falaChama, moreCalls } from '../speech/staff';
import { siteOf } from './neighbours';
import { tonicoEstado } from './tonico';

/** Carrots that Dona Marta wants for the old key. */
const CARROTS = 5;

// While the mission waits for the carrots, Dona Marta reminds the player of them as they walk by.
moreCalls.wrap((inner) => () => {
  if (inner()) return true;
  const w = siteOf('marta');
  if (!w?.seen() || tonicoEstado() !== 's1' || have('cenoura') >= CARROTS) return false;
  return falaChama(w, w, 'sem_cenoura', 40);
});
