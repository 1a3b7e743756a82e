import { game } from '../../engine/core/game';
import { setMuted } from '../mute';
import { drawStartScreen } from './home';

// Updates the start screen when other modules change something that it shows.

setMuted.after(() => {
  if (game.state === 'menu') drawStartScreen();
});
