import * as v from 'valibot';
import { whole } from '../../../engine/core/outside';
import { over } from '../../../engine/core/points';
import { between, chance, pick } from '../../../engine/core/random';
import { floatText } from '../../../engine/effects/floaters';
import { CROPS, cropKeys } from '../../../engine/world/crop-kinds';
import { playerLevel } from '../../../engine/world/land';
import { give } from '../../../farm/bag';
import { countOf } from '../../../farm/items';
import { earn } from '../../../farm/money';
import { toast } from '../../../farm/page';
import { player } from '../../../farm/player';
import { inSeason } from '../../../farm/seasons';
import { remembered } from '../../../shell/device';
import { updateSlots } from '../../../shell/hotbar';
import { updateHUD } from '../../../shell/hud';
import { MONEY_IN } from '../../../shell/profile/profile';
import { adOferta } from '../card';

MONEY_IN.presente = 'Presentes';

/** Maximum number of surprise gifts in a day. */
const AD_PRES_DIA = 6;

const today = () => new Date().toISOString().slice(0, 10);
/** Day of the last gift, and the number of gifts on that day. */
const last = remembered('trv-ad-presente', v.object({ d: v.string(), n: whole() }), {
  d: '',
  n: 0,
});

/** Returns the number of gifts received today. */
function received(): number {
  const { d, n } = last.read();
  return d === today() ? n : 0;
}

interface Gift {
  weight: number;
  /** key of the item, also used for its icon */
  k: string;
  n: number;
}

/** Maximum price of a crop's seed, in coins, for the crop to be a gift. */
const DEAR = 12;
const some = (least: number, most: number) => Math.floor(between(least, most + 1));

function gifts(): Gift[] {
  const coins = Math.min(400, 150 + 25 * playerLevel());
  const list: Gift[] = [
    { weight: 3, k: 'madeira', n: some(30, 50) },
    { weight: 2, k: 'pedra', n: some(25, 40) },
    { weight: 2, k: 'racao', n: 10 },
    { weight: 2, k: 'moeda', n: coins },
  ];
  const crops = cropKeys().filter((k) => CROPS[k].seed <= DEAR && inSeason(k));
  if (crops.length) {
    const c = pick(crops);
    list.push({ weight: 2, k: c, n: 15 }, { weight: 2, k: `sem_${c}`, n: 20 });
  }
  return list;
}

/** Returns a random gift, the heavier ones more often. `r` from 0 to 1 decides. */
export function chooseGift(r = chance.next()): Gift {
  const list = gifts();
  let x = r * list.reduce((sum, { weight }) => sum + weight, 0);
  const chosen = list.find(({ weight }) => {
    x -= weight;
    return x <= 0;
  });
  return chosen ?? (list[0] as Gift);
}

function unwrap({ k, n }: Gift) {
  if (k === 'moeda') earn(n, 'presente');
  else give(k, n);
  last.keep({ d: today(), n: received() + 1 });
  updateSlots();
  updateHUD();
  toast(`Presente recebido: +${countOf(n, k)}.`);
  floatText(over(player.pos, 2.4), `+${countOf(n, k)}`, 'info');
}

/** Offers a surprise gift. False if this was the wrong moment, and the offer should be repeated soon. */
export function offerGift(): boolean {
  if (received() >= AD_PRES_DIA) return true;
  const gift = chooseGift();
  return adOferta({
    tipo: 'presente',
    ico: gift.k,
    tit: 'Presente surpresa!',
    sub: `Veja um anúncio e ganhe +${countOf(gift.n, gift.k)}`,
    premio: () => unwrap(gift),
  });
}
