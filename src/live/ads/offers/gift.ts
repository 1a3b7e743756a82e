import * as v from 'valibot';
import { pointAbove } from '../../../engine/core/points';
import { pick, randomBetween, randomSource } from '../../../engine/core/random';
import { integer } from '../../../engine/core/schemas';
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
import { adOferta } from '../card';

/** Maximum number of surprise gifts in a day. */
const AD_PRES_DIA = 6;

const todayText = () => new Date().toISOString().slice(0, 10);
/** The last day on which the player received a surprise gift (`d`), and the number of gifts on that day (`n`). */
const dailyGiftCount = storedValue('trv-ad-presente', v.object({ d: v.string(), n: integer() }), {
  d: '',
  n: 0,
});

/** Returns how many surprise gifts the player has received today: none if the stored count is of an earlier day. */
function countGiftsToday(): number {
  const { d: day, n: count } = dailyGiftCount.read();
  return day === todayText() ? count : 0;
}

interface Gift {
  /** gifts with a higher weight are drawn more often */
  weight: number;
  /** key of the item, also used for its icon */
  item: string;
  amount: number;
}

/** Crops and seeds are given only if the crop's seed costs at most this many coins. */
const MAX_SEED_PRICE = 12;
const randomAmount = (min: number, max: number) => Math.floor(randomBetween(min, max + 1));

function possibleGifts(): Gift[] {
  const coinAmount = Math.min(400, 150 + 25 * playerLevel());
  const gifts: Gift[] = [
    { weight: 3, item: 'madeira', amount: randomAmount(30, 50) },
    { weight: 2, item: 'pedra', amount: randomAmount(25, 40) },
    { weight: 2, item: 'racao', amount: 10 },
    { weight: 2, item: 'moeda', amount: coinAmount },
  ];
  const affordableCrops = cropKeys().filter(
    (crop) => CROPS[crop].seedPrice <= MAX_SEED_PRICE && inSeason(crop),
  );
  if (affordableCrops.length) {
    const crop = pick(affordableCrops);
    gifts.push(
      { weight: 2, item: crop, amount: 15 },
      { weight: 2, item: `sem_${crop}`, amount: 20 },
    );
  }
  return gifts;
}

/** Returns one of the possible gifts. `randomValue`, from 0 to 1, decides which one. */
export function chooseGift(randomValue = randomSource.next()): Gift {
  const gifts = possibleGifts();
  let remainingWeight = randomValue * gifts.reduce((sum, { weight }) => sum + weight, 0);
  const chosenGift = gifts.find(({ weight }) => {
    remainingWeight -= weight;
    return remainingWeight <= 0;
  });
  return chosenGift ?? (gifts[0] as Gift);
}

function receiveGift({ item, amount }: Gift) {
  if (item === 'moeda') earn(amount, 'presente');
  else give(item, amount);
  dailyGiftCount.write({ d: todayText(), n: countGiftsToday() + 1 });
  toast(`Presente recebido: +${itemCountText(amount, item)}.`);
  floatText(pointAbove(player.pos, 2.4), `+${itemCountText(amount, item)}`, 'info');
}

/** Offers a surprise gift. False if no offer could be shown now, so that the caller tries again soon. */
export function offerGift(): boolean {
  if (countGiftsToday() >= AD_PRES_DIA) return true;
  const gift = chooseGift();
  return adOferta({
    kind: 'presente',
    icon: gift.item,
    title: 'Presente surpresa!',
    text: `Veja um anúncio e ganhe +${itemCountText(gift.amount, gift.item)}`,
    giveReward: () => receiveGift(gift),
  });
}
