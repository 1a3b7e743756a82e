import { fenceUse } from '../../../defence/fence/aim';
import { fence, setHp } from '../../../defence/fence/fence';
import { fenceWorkStop } from '../../../defence/fence/hammering';
import { isDamaged } from '../../../defence/fence/piece';
import { pointAbove } from '../../../engine/core/points';
import { plural } from '../../../engine/core/texts';
import { floatText } from '../../../engine/effects/floaters';
import { sfx } from '../../../engine/sound/sfx';
import { animals } from '../../../farm/animals/animals';
import { bag } from '../../../farm/bag';
import { isRipe, setWet, tiles } from '../../../farm/beds';
import { buildings } from '../../../farm/buildings';
import { multiplayerRole } from '../../../farm/deed';
import { toast } from '../../../farm/page';
import { inside, player } from '../../../farm/player';
import { adOferta } from '../card';

// Offers to water the beds, to give feed and to repair the fence.

/** Minimum number of dry beds for an offer. */
const MIN_DRY_BEDS = 3;
/** Number of feed portions that a video gives. */
const AD_RACAO = 10;

const findDryBeds = () =>
  [...tiles.values()].filter((tile) => tile.crop && !tile.wet && !isRipe(tile));

/** Offers to water all beds if the player holds an empty watering can. */
export function offerWatering(): void {
  if (player.tool !== 'regador' || bag.water >= 1 || inside.isAwayFromFarm) return;
  const dryBedCount = findDryBeds().length;
  if (dryBedCount < MIN_DRY_BEDS) return;
  adOferta({
    kind: 'regar',
    icon: 'regador',
    title: 'Regador vazio!',
    text: `Veja um anúncio e a horta toda é regada (${dryBedCount} canteiros)`,
    giveReward: () => {
      const dryBeds = findDryBeds();
      for (const tile of dryBeds) setWet(tile, true);
      if (dryBeds.length) sfx.water();
      const countText = plural(dryBeds.length, 'canteiro regado', 'canteiros regados');
      toast(dryBeds.length ? `Choveu na sua horta: ${countText}.` : 'A horta já estava regada.');
    },
  });
}

/** Offers feed if the player has animals, but no feed left. */
export function offerFeed(): void {
  if (bag.racao > 0 || !animals.length || !buildings.some((building) => building.troughPosition))
    return;
  adOferta({
    kind: 'racao',
    icon: 'racao',
    title: 'Ração acabou!',
    text: `Veja um anúncio e ganhe +${AD_RACAO} rações para os bichos`,
    giveReward: () => {
      bag.racao += AD_RACAO;
      toast(`+${AD_RACAO} rações na mochila.`);
      floatText(pointAbove(player.pos, 2.4), `+${AD_RACAO} rações`, 'info');
    },
  });
}

const findDamagedFencePieces = () =>
  [...fence.boundaryPieces, ...fence.openings, ...fence.pens].filter(isDamaged);

fenceUse.wrap((inner) => (piece) => {
  const wasDamaged = isDamaged(piece);
  inner(piece);
  if (wasDamaged) offerFenceRepair();
});

/** Offers to repair the whole fence. */
function offerFenceRepair() {
  const damagedPieceCount = findDamagedFencePieces().length;
  if (!damagedPieceCount || multiplayerRole() === 'guest') return;
  adOferta({
    kind: 'cerca',
    icon: 'martelo',
    title: 'Cerca estragada!',
    text: `Veja um anúncio e ${damagedPieceCount > 1 ? `os ${damagedPieceCount} pedaços ficam inteiros` : 'ela fica inteira'} na hora, sem gastar material`,
    giveReward: () => {
      fenceWorkStop();
      const pieces = findDamagedFencePieces();
      for (const piece of pieces) setHp(piece, piece.maxHp);
      sfx.till();
      const countText = plural(pieces.length, 'pedaço', 'pedaços');
      toast(pieces.length ? `Cerca toda consertada (${countText}).` : 'A cerca já estava inteira.');
    },
  });
}
