import { game } from '../../engine/core/game';
import { runStep } from '../../engine/core/steps';
import { banner } from '../../engine/effects/banner';
import { netMode } from '../../farm/deed';
import { isFarmThreatened } from '../../farm/haunts/coming';
import { visita } from '../visit/state';
import { MUNDO } from './state';

// while the World is open, the farm's hours and fights pause, but crops and construction works go on
runStep.wrap((inner) => (run, dt, farm, stepInfo) => {
  if (!MUNDO.aberto || !stepInfo.waits) inner(run, dt, farm, stepInfo);
});

/** Delay in ms before a player who returns to the farm is told that it is still night. */
const WARNING_DELAY = 1400;

export function mwNoiteAvisa(): void {
  const isDangerous = () => isFarmThreatened() && !netMode() && !visita.on;
  if (!isDangerous()) return;
  window.setTimeout(() => {
    if (game.state !== 'playing' || !isDangerous()) return;
    banner('Ainda é noite na sua fazenda', 'As assombrações voltaram a andar: proteja a fazenda');
  }, WARNING_DELAY);
}
