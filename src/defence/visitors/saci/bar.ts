import { hide } from '../../../engine/core/page';
import './bar.css';
import { html, nothing, render } from 'lit-html';
import { once } from '../../../engine/core/once';
import { fmtClock } from '../../../engine/core/texts';
import { stand } from '../../../engine/page/says';
import { netMode } from '../../../farm/deed';
import { yours } from '../../../farm/haunts/bites';
import { alive, type Slime, slimes } from '../../../farm/haunts/haunt';
import { inside } from '../../../farm/player';
import { edgeArrow } from '../../../shell/edge-arrow';
import { SACI, saciE, secondsLeft } from './kind';

const bar = once(() => {
  const box = document.createElement('div');
  box.className = 'bossbar saci';
  box.hidden = true;
  stand(box, 'saysTop', 'bossbar');
  return box;
});

/** What he is up to, in a word. */
function line({ fase }: Slime): string {
  if (!SACI.a) return 'Vem pegar um bicho!';
  if (fase === 'sai') return 'Fugindo!';
  return `Some em ${fmtClock(secondsLeft())}`;
}

let shown = '';

/** Shows how he stands, and the way to him. Only the device that runs the farm knows his strength. */
export function saciHud(): void {
  const s = slimes.find((one) => saciE(one) && alive(one));
  const box = bar();
  hide(box, !s || inside.indoors);
  edgeArrow('saci', s?.pos ?? null, 'danger', 'Saci');
  if (!s) return;
  const name = SACI.a ? `Saci levando ${yours(SACI.a)}` : 'Saci';
  const guest = netMode() === 'guest';
  const share = (100 * Math.max(0, s.hp / s.maxHp)).toFixed(0);
  const text = guest ? name : [name, share, line(s)].join();
  if (text === shown) return;
  shown = text;
  render(
    html`
      <b>${name}</b>
      ${
        guest
          ? nothing
          : html`<span class="bb-track"><i style="width:${share}%"></i></span><small>${line(s)}</small>`
      }
    `,
    box,
  );
}
