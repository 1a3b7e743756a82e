import { game } from '../../engine/core/game';
import { showError } from '../../engine/core/page';
import { setMuted } from '../mute';
import { drawHome, homeView } from './home';

// The start screen is there before all else: what happens elsewhere and shows on it is heard here.

setMuted.after(() => {
  if (game.state === 'menu') drawHome();
});

showError.wrap((inner) => (message) => {
  homeView('modes', false); // it has the line that tells
  inner(message);
});
