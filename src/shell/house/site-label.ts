import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { $, setHidden } from '../../engine/core/page';
import { toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { l2w } from '../../farm/building/geometry';
import { canDeliver } from '../../farm/building/sites';
import type { Site } from '../../farm/buildings';
import { nextHouseLevel } from '../../farm/house';
import { reformaSite, renovationProgress } from '../../farm/interior/renovation';
import { inside } from '../../farm/player';
import { needChips } from '../building/costs';
import { customSiteText } from '../building/site-labels';
import { floatLabel } from '../label-placement';
import { textForControls } from '../words';

// The renovation has its own label in front of the house: the usual one would be inside the roof.
customSiteText.wrap((inner) => (site) => (site.type === 'reforma' ? null : inner(site)));

const label = document.createElement('div');
label.className = 'build-label';
label.hidden = true;
$('floaters')?.append(label);

let lastContent = '';

/** Updates the label of the renovation. Runs every frame. */
export function updateHouseLabel(): void {
  const site = game.state === 'playing' && !inside.indoors ? reformaSite() : undefined;
  const nextLevel = nextHouseLevel();
  if (!site || !nextLevel) {
    setHidden(label, true);
    return;
  }
  const { x, z } = l2w(site, 0, nextLevel.depth / 2 + 0.4);
  setHidden(label, false);
  floatLabel('reforma', label, toScreen(x, 3.2, z));
  drawLabel(site, nextLevel.cost ?? {});
}

function drawLabel(site: Site, cost: Record<string, number>) {
  if (site.secondsBuilt !== undefined) {
    const percent = Math.round(100 * renovationProgress(site));
    if (lastContent === `${percent}`) return;
    lastContent = `${percent}`;
    label.classList.add('work');
    const bar = html`<span class="bar"><i style="width:${percent}%"></i></span>`;
    render(html`${ico('martelo', 's')}${bar}<b>${percent}%</b>`, label);
    return;
  }
  const message = canDeliver(site) ? 'Toque na casa para entregar' : 'Falta material';
  const content = JSON.stringify(site.delivered) + message;
  if (lastContent === content) return;
  lastContent = content;
  label.classList.remove('work');
  const chips = html`<span>${needChips(cost, site.delivered)}</span>`;
  render(html`<b>Casa em reforma</b>${chips}<small>${textForControls(message)}</small>`, label);
}
