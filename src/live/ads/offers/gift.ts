import * as v from 'valibot';
import { integer } from '../../../engine/core/outside';
import { pointAbove } from '../../../engine/core/points';
import { pick, randomBetween, randomSource } from '../../../engine/core/random';
import { floatText } from '../../../engine/effects/floaters';
import { CROPS, cropKeys } from '../../../engine/world/crop-kinds';
import { playerLevel } from '../../../engine/world/land';
import { give } from '../../../farm/bag';
import { itemCountText } from '../../../farm/items';
import { earn } from '../../../farm/money';
import { toast } from '../../../farm/page';
import { player } from '../../../farm/player';
import { inSeason } from '../../../farm/seasons';
import { storedValue } from '../../../shell/device';
import { updateSlots } from '../../../shell/hotbar';
import { updateHUD } from '../../../shell/hud';
import { MONEY_IN } from '../../../shell/profile/profile';
import { adOferta } from '../card';

MONEY_IN.presente = 'Presentes';

/** Maximum number of surprise gifts in a day. */
const AD_PRES_DIA = 6;

const today = () => new Date().toISOString().slice(0, 10);
/** Day of the last gift, and the number of gifts on that day. */
const lastGift = storedValue('trv-ad-presente', v.object({ d: v.string(), n: integer() }), {
  d: '',
  n: 0,
});

/** Returns the number of gifts received today. */
function giftsToday(): number {
  const { d, n } = lastGift.read();
  return d === today() ? n : 0;
}

interface Gift {
  weight: number;
  /** key of the item, also used for its icon */
  k: string;
  n: number;
}

/** Maximum price of a crop's seed, in coins, for the crop to be a gift. */
const MAX_SEED_PRICE = 12;
const randomAmount = (least: number, most: number) => Math.floor(randomBetween(least, most + 1));

function possibleGifts(): Gift[] {
  const coins = Math.min(400, 150 + 25 * playerLevel());
  const list: Gift[] = [
    { weight: 3, k: 'madeira', n: randomAmount(30, 50) },
    { weight: 2, k: 'pedra', n: randomAmount(25, 40) },
    { weight: 2, k: 'racao', n: 10 },
    { weight: 2, k: 'moeda', n: coins },
  ];
  const crops = cropKeys().filter((k) => CROPS[k].seed <= MAX_SEED_PRICE && inSeason(k));
  if (crops.length) {
    const c = pick(crops);
    list.push({ weight: 2, k: c, n: 15 }, { weight: 2, k: `sem_${c}`, n: 20 });
  }
  return list;
}

/** Returns a random gift, the heavier ones more often. `r` from 0 to 1 decides. */
export function chooseGift(r = randomSource.next()): Gift {
  const list = possibleGifts();
  let x = r * list.reduce((sum, { weight }) => sum + weight, 0);
  const chosen = list.find(({ weight }) => {
    x -= weight;
    return x <= 0;
  });
  return chosen ?? (list[0] as Gift);
}

function receiveGift({ k, n }: Gift) {
  if (k === 'moeda') earn(n, 'presente');
  else give(k, n);
  lastGift.keep({ d: today(), n: giftsToday() + 1 });
  updateSlots();
  updateHUD();
  toast(`Presente recebido: +${itemCountText(n, k)}.`);
  floatText(pointAbove(player.pos, 2.4), `+${itemCountText(n, k)}`, 'info');
}

/** Offers a surprise gift. False if this was the wrong moment, and the offer should be repeated soon. */
export function offerGift(): boolean {
  if (giftsToday() >= AD_PRES_DIA) return true;
  const gift = chooseGift();
  return adOferta({
    tipo: 'presente',
    ico: gift.k,
    tit: 'Presente surpresa!',
    sub: `Veja um anúncio e ganhe +${itemCountText(gift.n, gift.k)}`,
    premio: () => receiveGift(gift),
  });
}
