import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { $, hide } from '../../engine/core/page';
import { toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { canBring } from '../../farm/building/sites';
import { l2w } from '../../farm/building/space';
import type { Site } from '../../farm/buildings';
import { nextHouse } from '../../farm/house';
import { reformaShare, reformaSite } from '../../farm/interior/renovation';
import { inside } from '../../farm/player';
import { needChips } from '../building/costs';
import { ownSiteLabel } from '../building/site-labels';
import { floatOver } from '../free-spot';
import { forHands } from '../words';

// The renovation has its own label in front of the house: the usual one would be inside the roof.
ownSiteLabel.wrap((inner) => (site) => (site.type === 'reforma' ? null : inner(site)));

const label = document.createElement('div');
label.className = 'build-label';
label.hidden = true;
$('floaters')?.append(label);

let shown = '';

/** Updates the label of the renovation. Runs every frame. */
export function updateHouseLabel(): void {
  const site = game.state === 'playing' && !inside.indoors ? reformaSite() : undefined;
  const next = nextHouse();
  if (!site || !next) {
    hide(label, true);
    return;
  }
  const { x, z } = l2w(site, 0, next.d / 2 + 0.4);
  hide(label, false);
  floatOver('reforma', label, toScreen(x, 3.2, z));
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
  const says = canBring(site) ? 'Toque na casa para entregar' : 'Falta material';
  const now = JSON.stringify(site.got) + says;
  if (shown === now) return;
  shown = now;
  label.classList.remove('work');
  const chips = html`<span>${needChips(cost, site.got)}</span>`;
  render(html`<b>Casa em reforma</b>${chips}<small>${forHands(says)}</small>`, label);
}
