import { game } from '../../engine/core/game';
import { showError } from '../../engine/core/page';
import { setMuted } from '../mute';
import { drawStartScreen, homeView } from './home';

// Updates the start screen when other modules change something that it shows.

setMuted.after(() => {
  if (game.state === 'menu') drawStartScreen();
});

showError.wrap((inner) => (message) => {
  homeView('modes', false); // only this view has the text that shows the error
  inner(message);
});
