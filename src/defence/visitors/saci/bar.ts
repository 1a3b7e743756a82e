import './bar.css';
import { fmtClock } from '../../../engine/core/texts';
import { netMode } from '../../../farm/deed';
import { yours } from '../../../farm/haunts/bites';
import { alive, type Slime, slimes } from '../../../farm/haunts/haunt';
import { edgeArrow } from '../../../shell/edge-arrow';
import { bossBar } from '../../../shell/night/boss-bar';
import { SACI, saciE, secondsLeft } from './kind';

const bar = bossBar('saci');

/** Returns the text under the Saci's name. Only the host's device knows how long he stays. */
function line({ fase }: Slime): string {
  if (!SACI.a) return 'Vem pegar um bicho!';
  if (netMode() === 'guest') return '';
  return fase === 'sai' ? 'Fugindo!' : `Some em ${fmtClock(secondsLeft())}`;
}

/** Updates the Saci's health bar, and the arrow that points to him. */
export function saciHud(): void {
  const s = slimes.find((one) => saciE(one) && alive(one));
  edgeArrow('saci', s?.pos ?? null, 'danger', 'Saci');
  bar(s, SACI.a ? `Saci levando ${yours(SACI.a)}` : 'Saci', s && line(s));
}
