import * as v from 'valibot';
import { game, isPlayingOrInPanel } from '../../engine/core/game';
import { listSkippingInvalid, orDefault, text } from '../../engine/core/schemas';
import { give } from '../../farm/bag';
import { multiplayerRole } from '../../farm/deed';
import { saveGame } from '../../farm/page';
import { uploadSoloFarm } from '../../online/account/cloud';
import { cloud } from '../../online/account/state';
import { net } from '../../online/net';
import { isOwner, uploadSharedFarm } from '../../online/room/playing';
import { cashNote } from '../../online/together/ledger';
import { giveRod } from '../../production/fishing/rod';
import { storedValue } from '../../shell/device';
import { type Profile, profile, profileForGuests } from '../../shell/profile/profile';
import { markFarmAsPlayed, peekCurrentFarm } from '../../shell/save-file';
import { visita } from '../../social/visit/state';
import { LOJA_PROD } from './products';

declare module '../../farm/money' {
  interface Counters {
    lojaCompras: number;
  }
}

// Delivers paid goods and gifts to the player's own farm, each of them only once.

declare module '../../shell/profile/profile' {
  interface Profile {
    /** when each product that an account gets only once was delivered, in ms since 1970 */
    loja?: Record<string, number>;
    /** keys of the last purchases and gifts that were delivered to this farm, so that none is given twice */
    lojaTok?: string[];
  }
}

// other players mustn't see what was bought, nor the payment tokens
profileForGuests.wrap((inner) => () => {
  const { loja, lojaTok, ...guestProfile } = inner();
  delete guestProfile.stats.lojaCompras;
  return guestProfile;
});

/** Number of delivery keys that are kept. */
const MAX_DELIVERY_KEYS = 40;
const deliveryKeysSchema = listSkippingInvalid(text(40));
const readDeliveryKeys = (savedProfile?: { lojaTok?: unknown }): string[] =>
  v.parse(orDefault(deliveryKeysSchema, []), savedProfile?.lojaTok);
const deliveryKeysInProfile = () => readDeliveryKeys(profile);

/**
 * Keys of the last purchases and gifts that were delivered on this device, whatever the farm. Without them, goods given
 * on a shared farm would be given again on the single-player farm.
 */
const deliveryKeysOnDevice = storedValue('trv-loja-tok', deliveryKeysSchema, []);

/** Delivery keys in the saved single-player farm, which the server may not have yet. */
const deliveryKeysInSoloFarm = () =>
  readDeliveryKeys((peekCurrentFarm() as { profile?: Profile } | null)?.profile);

const wasDelivered = (deliveryKey: string) =>
  [deliveryKeysInProfile(), deliveryKeysOnDevice.read(), deliveryKeysInSoloFarm()].some((keys) =>
    keys.includes(deliveryKey),
  );

/**
 * True if this farm belongs to the player. The host of a shared farm isn't always its owner, but may be a friend. Goods
 * that the friend bought there would stay behind when the friend leaves.
 */
export const isFarmOwner = () => !multiplayerRole() || (multiplayerRole() === 'host' && isOwner());

/** True if goods that are given now stay on the player's own farm and are saved with it. */
export const lojaSalvaAgora = () =>
  // `net.gone`: the session on a shared farm has ended; `cloud.busy`: the farm from another device may replace this one
  isPlayingOrInPanel() && !visita.on && isFarmOwner() && !net.gone && !cloud.busy;

/** Gives the contents of a product. False if this delivery was made before. */
export function lojaEntregar(productId: string, deliveryKey: string): boolean {
  const product = LOJA_PROD[productId];
  if (!product || wasDelivered(deliveryKey)) return false;
  markFarmAsPlayed();
  profile.lojaTok = [...deliveryKeysInProfile(), deliveryKey].slice(-MAX_DELIVERY_KEYS);
  if (product.coins) {
    game.coins += product.coins;
    cashNote(product.coins, 'Loja');
  }
  for (const [seedCrop, count] of Object.entries(product.seeds ?? {}))
    give(`sem_${seedCrop}`, count);
  if (product.wood) give('madeira', product.wood);
  if (product.feed) give('racao', product.feed);
  if (product.hasRod) giveRod();
  for (const [item, count] of Object.entries(product.items ?? {})) give(item, count);
  if (product.once) profile.loja = { ...profile.loja, [productId]: Date.now() };
  profile.stats.lojaCompras = (profile.stats.lojaCompras ?? 0) + 1;
  return true;
}

/** Saves the farm with the delivered goods. True if it is certain that they can't be lost. */
export async function saveDelivery(deliveryKey: string): Promise<boolean> {
  if (deliveryKeysOnDevice.read().includes(deliveryKey)) return true; // an earlier call has saved these goods
  const isSaved = saveGame();
  // the goods may also have been given on the single-player farm, before the player opened the shared one
  const isOnSharedFarm = multiplayerRole() && deliveryKeysInProfile().includes(deliveryKey);
  // if the device's storage is full, the farm can still be uploaded
  if (!isSaved && !isOnSharedFarm && !deliveryKeysInSoloFarm().includes(deliveryKey)) return false;
  // the server must have the farm: a friend may go on from there, and a browser that crashes loses its last writes
  if (!(await (isOnSharedFarm ? uploadSharedFarm() : uploadSoloFarm()))) return false;
  deliveryKeysOnDevice.write(
    [...deliveryKeysOnDevice.read().filter((oldKey) => oldKey !== deliveryKey), deliveryKey].slice(
      -MAX_DELIVERY_KEYS,
    ),
  );
  return true;
}
