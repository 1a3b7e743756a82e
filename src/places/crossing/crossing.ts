import { game } from '../../engine/core/game';
import { onLeaveFarm } from '../../engine/core/timers';
import { fade } from '../../engine/effects/fade';
import { waitUntilReady } from '../../farm/doors';
import type { Place } from '../../farm/place';
import { registerWindow } from '../../shell/panels';

/** `travel` is true during a trip by boat. No other trip can begin then. */
export const boatTrip = { travel: false };

/** Seconds from the start of a trip until the player is moved; longer if the place isn't ready yet. */
const PLAYER_MOVE_DELAY = 1.8;
/** Seconds from the moment when the player is moved until the end of the trip. */
const TRIP_END_DELAY = 1.9;
/** Seconds after a trip before the next one can begin. Otherwise, a key pressed during the trip would start another. */
const NEXT_TRIP_DELAY = 0.7;
const wait = (seconds: number) => new Promise((done) => setTimeout(done, 1000 * seconds));

const filmElement = document.createElement('div');
filmElement.id = 'viagem';
filmElement.setAttribute('aria-hidden', 'true');
document.body.append(filmElement);

/** Ends the current trip at once, because another farm is loaded. */
let finishCurrentTrip = () => {};
onLeaveFarm(() => finishCurrentTrip());

/** Message if the place to which the boat sails can't be loaded. */
export const ROUGH_SEA_MESSAGE = 'O mar está bravo demais para atracar. Tente daqui a pouco.';

/**
 * Shows a trip by boat, to `destination` or back to the farm, as a short film with this text. Meanwhile, loads that
 * place, then calls `movePlayer`. If the place can't be loaded, the player stays where they are. The player can't do
 * anything else until the end of the trip.
 */
export async function portoFade(
  text: string,
  movePlayer: () => void,
  destination: Place | null = null,
): Promise<void> {
  if (boatTrip.travel) return;
  boatTrip.travel = true;
  game.state = 'panel';
  // counts as an open window that the player can't close, so that they can't do anything else
  const unregisterWindow = registerWindow({ element: filmElement, close: () => {} });
  // the film's code is loaded with the first trip; if that fails, the screen turns black instead
  const filmPromise = import('./film')
    .then(({ viagemMostra }) => viagemMostra(filmElement, text, destination))
    .catch(showDarkness);
  let isTripRunning = true;
  /** False once the trip has ended, or if the game was left meanwhile, for example because the connection was lost. */
  const canContinueTrip = () => isTripRunning && game.state === 'panel';
  /** Ends the trip, so that the player can act again. Returns false if the game was left meanwhile. */
  const finishTrip = () => {
    const couldContinueTrip = canContinueTrip();
    if (isTripRunning) void filmPromise.then((fadeOutFilm) => fadeOutFilm());
    isTripRunning = false;
    unregisterWindow();
    return couldContinueTrip;
  };
  finishCurrentTrip = finishTrip;
  const [showLoadError] = await Promise.all([
    destination && waitUntilReady(destination),
    wait(PLAYER_MOVE_DELAY),
  ]);
  if (canContinueTrip() && !showLoadError) {
    game.state = 'playing';
    try {
      movePlayer();
    } catch (error) {
      console.error('A travessia falhou', error);
    }
    game.state = 'panel';
    await wait(TRIP_END_DELAY);
  }
  if (finishTrip()) {
    showLoadError?.();
    await wait(NEXT_TRIP_DELAY);
  }
  boatTrip.travel = false;
}

function showDarkness() {
  fade(true);
  return () => fade(false);
}
