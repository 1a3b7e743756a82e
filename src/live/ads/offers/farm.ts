import { fenceUse } from '../../../defence/fence/aim';
import { fence, setHp } from '../../../defence/fence/fence';
import { isDamaged } from '../../../defence/fence/piece';
import { fenceWorkStop } from '../../../defence/fence/work';
import { pointAbove } from '../../../engine/core/points';
import { plural } from '../../../engine/core/texts';
import { floatText } from '../../../engine/effects/floaters';
import { sfx } from '../../../engine/sound/sfx';
import { animals } from '../../../farm/animals/animals';
import { bag } from '../../../farm/bag';
import { isRipe, setWet, tiles } from '../../../farm/beds';
import { buildings } from '../../../farm/buildings';
import { netMode } from '../../../farm/deed';
import { toast } from '../../../farm/page';
import { inside, player } from '../../../farm/player';
import { updateSlots } from '../../../shell/hotbar';
import { updateHUD } from '../../../shell/hud';
import { adOferta } from '../card';

// Offers for what the whole farm lacks: water, feed, an intact fence.

/** Minimum number of dry beds for an offer. */
const MIN_DRY_BEDS = 3;
/** Portions of feed for watching a video. */
const AD_RACAO = 10;

const findDryBeds = () =>
  [...tiles.values()].filter((tile) => tile.crop && !tile.wet && !isRipe(tile));

/** Offers to water all beds if the player holds an empty watering can. */
export function offerWater(): void {
  if (player.tool !== 'regador' || bag.water >= 1 || inside.indoors) return;
  const n = findDryBeds().length;
  if (n < MIN_DRY_BEDS) return;
  adOferta({
    tipo: 'regar',
    ico: 'regador',
    tit: 'Regador vazio!',
    sub: `Veja um anúncio e a horta toda é regada (${n} canteiros)`,
    premio: () => {
      const dry = findDryBeds();
      for (const tile of dry) setWet(tile, true);
      if (dry.length) sfx.water();
      const what = plural(dry.length, 'canteiro regado', 'canteiros regados');
      toast(dry.length ? `Choveu na sua horta: ${what}.` : 'A horta já estava regada.');
    },
  });
}

export function offerFeed(): void {
  if (bag.racao > 0 || !animals.length || !buildings.some((b) => b.feeder)) return;
  adOferta({
    tipo: 'racao',
    ico: 'racao',
    tit: 'Ração acabou!',
    sub: `Veja um anúncio e ganhe +${AD_RACAO} rações para os bichos`,
    premio: () => {
      bag.racao += AD_RACAO;
      updateSlots();
      updateHUD();
      toast(`+${AD_RACAO} rações na mochila.`);
      floatText(pointAbove(player.pos, 2.4), `+${AD_RACAO} rações`, 'info');
    },
  });
}

const findDamagedPieces = () => [...fence.secs, ...fence.doors, ...fence.pens].filter(isDamaged);

fenceUse.wrap((inner) => (p) => {
  const hurt = isDamaged(p);
  inner(p);
  if (hurt) offerFence();
});

function offerFence() {
  const n = findDamagedPieces().length;
  if (!n || netMode() === 'guest') return;
  adOferta({
    tipo: 'cerca',
    ico: 'martelo',
    tit: 'Cerca estragada!',
    sub: `Veja um anúncio e ${n > 1 ? `os ${n} pedaços ficam inteiros` : 'ela fica inteira'} na hora, sem gastar material`,
    premio: () => {
      fenceWorkStop();
      const pieces = findDamagedPieces();
      for (const p of pieces) setHp(p, p.max);
      sfx.till();
      const what = plural(pieces.length, 'pedaço', 'pedaços');
      toast(pieces.length ? `Cerca toda consertada (${what}).` : 'A cerca já estava inteira.');
    },
  });
}
