import { html, nothing } from 'lit-html';
import { adExiste, adVer } from '../../../defence/tools/ad-fix';
import { extraLoadingRow, panelRow } from '../../../defence/traps/besta-panel';
import { bestaCap, bestaOf, bestaWork } from '../../../defence/traps/turrets';
import { pointAbove } from '../../../engine/core/points';
import { count } from '../../../engine/core/texts';
import { floatText } from '../../../engine/effects/floaters';
import { type Building, buildings } from '../../../farm/buildings';
import { netMode } from '../../../farm/deed';
import { toast } from '../../../farm/page';
import { adOferta } from '../card';
import { adPorque, adPronto } from '../watch';

/** Arrows for watching a video. */
const AD_FLECHAS = 10;

const missingArrows = (b: Building) => bestaCap(b) - (b.ammo ?? 0);

function loadCrossbow(b: Building) {
  const now = bestaOf(b.id) ?? b;
  const n = Math.min(AD_FLECHAS, missingArrows(now));
  if (n <= 0) {
    toast('A besta já está cheia de flechas.');
    return;
  }
  now.ammo = (now.ammo ?? 0) + n;
  floatText(pointAbove(now, 2.2), `+${count(n, 'flecha')}`, 'info');
  toast(`Besta: +${count(n, 'flecha')} (${now.ammo}/${bestaCap(now)}).`);
}

/** Offers arrows if a crossbow has none left. */
export function offerArrows(): void {
  const b = buildings.find((one) => bestaOf(one.id) && (one.ammo ?? 0) <= 0 && !bestaWork(one));
  if (!b) return;
  adOferta({
    tipo: 'flechas',
    ico: 'flecha',
    tit: 'Besta sem flechas!',
    sub: `Veja um anúncio e ganhe +${AD_FLECHAS} flechas na besta`,
    premio: () => loadCrossbow(b),
  });
}

extraLoadingRow.wrap((inner) => (b) => {
  if (!adExiste() || netMode() === 'guest') return inner(b);
  const full = missingArrows(b) <= 0;
  const able = !full && !bestaWork(b);
  const says = full
    ? 'A besta já está cheia'
    : bestaWork(b)
      ? 'Espere a obra terminar'
      : (!adPronto() && adPorque()) || `+${AD_FLECHAS} flechas grátis, direto na besta`;
  const button = html`
    <button
      id="bsAd"
      class="btn ad-breathe"
      ?disabled=${!able}
      @click=${() => adVer('flechas', () => loadCrossbow(b))}
    >
      Ver anúncio
    </button>
  `;
  return html`${panelRow('flecha', 'Recarregar com anúncio', says, button)}${inner(b) ?? nothing}`;
});
