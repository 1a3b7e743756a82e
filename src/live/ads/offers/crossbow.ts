import { html, nothing } from 'lit-html';
import { adExiste, adVer } from '../../../defence/tools/ad-fix';
import { extraTurretPanelRows, turretPanelRow } from '../../../defence/traps/turret-panel';
import { bestaCap, bestaOf, bestaWork } from '../../../defence/traps/turrets';
import { countWithName } from '../../../engine/core/texts';
import { type Building, buildings } from '../../../farm/buildings';
import { multiplayerRole } from '../../../farm/deed';
import { floatTextOnFarm } from '../../../farm/news';
import { toast } from '../../../farm/page';
import { adOferta } from '../card';
import { adPorque, adPronto } from '../video';

/** Maximum number of arrows that a video gives. */
const AD_FLECHAS = 10;

/** Returns how many arrows a video gives for this crossbow: no more than still fit. */
const rewardArrowCount = (crossbow: Building) =>
  Math.min(AD_FLECHAS, bestaCap(crossbow) - (crossbow.ammo ?? 0));

/** Adds the arrows from a video to a crossbow. */
function loadCrossbow(crossbow: Building) {
  const currentCrossbow = bestaOf(crossbow.id) ?? crossbow;
  const arrowCount = rewardArrowCount(currentCrossbow);
  if (arrowCount <= 0) {
    toast('A besta já está cheia de flechas.');
    return;
  }
  currentCrossbow.ammo = (currentCrossbow.ammo ?? 0) + arrowCount;
  floatTextOnFarm(currentCrossbow, 2.2, `+${countWithName(arrowCount, 'flecha')}`, 'info');
  toast(
    `Besta: +${countWithName(arrowCount, 'flecha')} (${currentCrossbow.ammo}/${bestaCap(currentCrossbow)}).`,
  );
}

/** Offers arrows if a crossbow on the farm has none left. */
export function offerArrows(): void {
  const crossbow = buildings.find(
    (building) => bestaOf(building.id) && (building.ammo ?? 0) <= 0 && !bestaWork(building),
  );
  if (!crossbow) return;
  adOferta({
    kind: 'flechas',
    icon: 'flecha',
    title: 'Besta sem flechas!',
    text: `Veja um anúncio e ganhe +${AD_FLECHAS} flechas na besta`,
    giveReward: () => loadCrossbow(crossbow),
  });
}

extraTurretPanelRows.wrap((inner) => (crossbow) => {
  if (!adExiste() || multiplayerRole() === 'guest') return inner(crossbow);
  const arrowCount = rewardArrowCount(crossbow);
  const isFull = arrowCount <= 0;
  const canWatch = !isFull && !bestaWork(crossbow);
  const description = isFull
    ? 'A besta já está cheia'
    : bestaWork(crossbow)
      ? 'Espere a obra terminar'
      : (!adPronto() && adPorque()) ||
        `+${countWithName(arrowCount, 'flecha')} grátis, direto na besta`;
  const button = html`
    <button
      id="bsAd"
      class="btn ad-breathe"
      ?disabled=${!canWatch}
      @click=${() => adVer('flechas', () => loadCrossbow(crossbow))}
    >
      Ver anúncio
    </button>
  `;
  return html`${turretPanelRow('flecha', 'Recarregar com anúncio', description, button)}${inner(crossbow) ?? nothing}`;
});
