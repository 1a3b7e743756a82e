import { game } from '../../engine/core/game';
import { runFrameStep } from '../../engine/core/steps';
import { banner } from '../../engine/effects/banner';
import { isFarmThreatened } from '../../farm/haunts/spawning';
import { isAloneOnOwnFarm } from '../visit/state';
import { MUNDO } from './state';

// while the World map is open, the farm's clock and its fights pause, but crops and building jobs go on
runFrameStep.wrap((inner) => (run, dt, changesFarm, step) => {
  if (!MUNDO.isOpen || !step.pausesWhileMapIsOpen) inner(run, dt, changesFarm, step);
});

/** Delay before a player who returns to the farm is warned that it is still night, in ms. */
const WARNING_DELAY = 1400;

/** Warns a player who returns from the World map if creatures still attack the farm at night. */
export function mwNoiteAvisa(): void {
  const isDangerous = () => isFarmThreatened() && isAloneOnOwnFarm();
  if (!isDangerous()) return;
  window.setTimeout(() => {
    if (game.state !== 'playing' || !isDangerous()) return;
    banner('Ainda é noite na sua fazenda', 'As assombrações voltaram a andar: proteja a fazenda');
  }, WARNING_DELAY);
}
