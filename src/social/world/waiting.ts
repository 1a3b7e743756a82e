import { game } from '../../engine/core/game';
import { takeStep } from '../../engine/core/steps';
import { banner } from '../../engine/effects/banner';
import { netMode } from '../../farm/deed';
import { haunted } from '../../farm/haunts/coming';
import { visita } from '../visit/state';
import { MUNDO } from './state';

// while the World is open, the farm's hours and fights pause, but crops and construction works go on
takeStep.wrap((inner) => (run, dt, farm, says) => {
  if (!MUNDO.aberto || !says.waits) inner(run, dt, farm, says);
});

/** Delay in ms before a player who returns to the farm is told that it is still night. */
const LOOK = 1400;

export function mwNoiteAvisa(): void {
  const danger = () => haunted() && !netMode() && !visita.on;
  if (!danger()) return;
  window.setTimeout(() => {
    if (game.state !== 'playing' || !danger()) return;
    banner('Ainda é noite na sua fazenda', 'As assombrações voltaram a andar: proteja a fazenda');
  }, LOOK);
}
