import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { $, setHidden } from '../../engine/core/page';
import { toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { canDeliver } from '../../farm/building/sites';
import { l2w } from '../../farm/building/space';
import type { Site } from '../../farm/buildings';
import { nextHouseLevel } from '../../farm/house';
import { reformaShare, reformaSite } from '../../farm/interior/renovation';
import { inside } from '../../farm/player';
import { needChips } from '../building/costs';
import { siteLabelText } from '../building/site-labels';
import { floatLabel } from '../free-spot';
import { textForControls } from '../words';

// The renovation has its own label in front of the house: the usual one would be inside the roof.
siteLabelText.wrap((inner) => (site) => (site.type === 'reforma' ? null : inner(site)));

const label = document.createElement('div');
label.className = 'build-label';
label.hidden = true;
$('floaters')?.append(label);

let shown = '';

/** Updates the label of the renovation. Runs every frame. */
export function updateHouseLabel(): void {
  const site = game.state === 'playing' && !inside.indoors ? reformaSite() : undefined;
  const next = nextHouseLevel();
  if (!site || !next) {
    setHidden(label, true);
    return;
  }
  const { x, z } = l2w(site, 0, next.d / 2 + 0.4);
  setHidden(label, false);
  floatLabel('reforma', label, toScreen(x, 3.2, z));
  draw(site, next.cost ?? {});
}

function draw(site: Site, cost: Record<string, number>) {
  if (site.buildT !== undefined) {
    const share = Math.round(100 * reformaShare(site));
    if (shown === `${share}`) return;
    shown = `${share}`;
    label.classList.add('work');
    const bar = html`<span class="bar"><i style="width:${share}%"></i></span>`;
    render(html`${ico('martelo', 's')}${bar}<b>${share}%</b>`, label);
    return;
  }
  const message = canDeliver(site) ? 'Toque na casa para entregar' : 'Falta material';
  const now = JSON.stringify(site.got) + message;
  if (shown === now) return;
  shown = now;
  label.classList.remove('work');
  const chips = html`<span>${needChips(cost, site.got)}</span>`;
  render(html`<b>Casa em reforma</b>${chips}<small>${textForControls(message)}</small>`, label);
}
