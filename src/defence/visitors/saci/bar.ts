import './bar.css';
import { fmtClock } from '../../../engine/core/texts';
import { netMode } from '../../../farm/deed';
import { yourAnimal } from '../../../farm/haunts/bites';
import { isAlive, type Slime, slimes } from '../../../farm/haunts/haunt';
import { setEdgeArrow } from '../../../shell/edge-arrow';
import { bossBar } from '../../../shell/night/boss-bar';
import { SACI, saciE, secondsLeft } from './kind';

const healthBar = bossBar('saci');

/** Returns the text under the Saci's name. Only the host's device knows how long he stays. */
function statusText({ fase }: Slime): string {
  if (!SACI.a) return 'Vem pegar um bicho!';
  if (netMode() === 'guest') return '';
  return fase === 'sai' ? 'Fugindo!' : `Some em ${fmtClock(secondsLeft())}`;
}

/** Updates the Saci's health bar, and the arrow that points to him. */
export function saciHud(): void {
  const saci = slimes.find((one) => saciE(one) && isAlive(one));
  setEdgeArrow('saci', saci?.pos ?? null, 'danger', 'Saci');
  healthBar(saci, SACI.a ? `Saci levando ${yourAnimal(SACI.a)}` : 'Saci', saci && statusText(saci));
}
