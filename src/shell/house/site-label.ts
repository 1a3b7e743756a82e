import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { $, hasValueChanged, setHidden } from '../../engine/core/page';
import { toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { l2w } from '../../farm/building/geometry';
import { canDeliver } from '../../farm/building/sites';
import type { Site } from '../../farm/buildings';
import { nextHouseLevel } from '../../farm/house';
import { reformaSite, renovationProgress } from '../../farm/interior/renovation';
import { inside } from '../../farm/player';
import { costProgressChips } from '../building/costs';
import { customSiteLabelText } from '../building/site-labels';
import { placeLabelNear } from '../label-placement';
import { adaptTextToControls } from '../words';

// The renovation has its own label in front of the house: the usual one would be inside the roof.
customSiteLabelText.wrap((inner) => (site) => (site.type === 'reforma' ? null : inner(site)));

const renovationLabel = document.createElement('div');
renovationLabel.className = 'build-label';
renovationLabel.hidden = true;
$('floaters')?.append(renovationLabel);

/** Updates the label of the renovation. Runs every frame. */
export function updateRenovationLabel(): void {
  const site = game.state === 'playing' && !inside.isAwayFromFarm ? reformaSite() : undefined;
  const nextLevel = nextHouseLevel();
  if (!site || !nextLevel) {
    setHidden(renovationLabel, true);
    return;
  }
  const { x, z } = l2w(site, 0, nextLevel.depth / 2 + 0.4);
  setHidden(renovationLabel, false);
  placeLabelNear('reforma', renovationLabel, toScreen(x, 3.2, z));
  drawLabel(site, nextLevel.cost ?? {});
}

function drawLabel(site: Site, cost: Record<string, number>) {
  if (site.workedTime !== undefined) {
    const percent = Math.round(100 * renovationProgress(site));
    if (!hasValueChanged(renovationLabel, percent)) return;
    renovationLabel.classList.add('work');
    const bar = html`<span class="bar"><i style="width:${percent}%"></i></span>`;
    render(html`${ico('martelo', 's')}${bar}<b>${percent}%</b>`, renovationLabel);
    return;
  }
  const message = canDeliver(site) ? 'Toque na casa para entregar' : 'Falta material';
  if (!hasValueChanged(renovationLabel, JSON.stringify([cost, site.delivered, message]))) return;
  renovationLabel.classList.remove('work');
  const chips = html`<span>${costProgressChips(cost, site.delivered)}</span>`;
  render(
    html`<b>Casa em reforma</b>${chips}<small>${adaptTextToControls(message)}</small>`,
    renovationLabel,
  );
}
