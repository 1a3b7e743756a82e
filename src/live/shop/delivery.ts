import * as v from 'valibot';
import { game, inPlay } from '../../engine/core/game';
import { lenientList, orDefault, text } from '../../engine/core/outside';
import { give } from '../../farm/bag';
import { netMode } from '../../farm/deed';
import { saveGame } from '../../farm/page';
import { uploadNow } from '../../online/account/cloud';
import { cloud } from '../../online/account/state';
import { net } from '../../online/net';
import { isOwner, uploadFarm } from '../../online/room/playing';
import { cashNote } from '../../online/together/ledger';
import { giveRod } from '../../production/fishing/rod';
import { storedValue } from '../../shell/device';
import { type Profile, profile, profileForGuests } from '../../shell/profile/profile';
import { keptFarm, markPlayed } from '../../shell/save-file';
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
    /** keys of the last deliveries */
    lojaTok?: string[];
  }
}

// other players mustn't see what was bought, nor the payment tokens
profileForGuests.wrap((inner) => () => {
  const { loja, lojaTok, ...told } = inner();
  delete told.stats.lojaCompras;
  return told;
});

/** Number of delivery keys that are kept. */
const MAX_KEYS = 40;
const keysSchema = lenientList(text(40));
const keysOf = (one?: { lojaTok?: unknown }): string[] =>
  v.parse(orDefault(keysSchema, []), one?.lojaTok);
const keysInProfile = () => keysOf(profile);

/**
 * Delivery keys kept on this device, so that goods given on a shared farm aren't given again on the single-player farm.
 */
const keysOnDevice = storedValue('trv-loja-tok', keysSchema, []);

/** Delivery keys in the saved single-player farm, which the server may not have yet. */
const keysInSoloFarm = () => keysOf((keptFarm() as { profile?: Profile } | null)?.profile);

const wasDelivered = (key: string) =>
  [keysInProfile(), keysOnDevice.read(), keysInSoloFarm()].some((all) => all.includes(key));

/** True if the player owns this farm. A host who looks after somebody else's would leave the paid goods there. */
export const isFarmOwner = () => !netMode() || (netMode() === 'host' && isOwner());

/** True if goods that are given now stay on the player's own farm and are saved with it. */
export const lojaSalvaAgora = () =>
  // `cloud.busy`: this farm may be about to be replaced by the one from another device
  inPlay() && !visita.on && isFarmOwner() && !net.gone && !cloud.busy;

/** Gives the contents of a product. False if this delivery was made before. */
export function lojaEntregar(id: string, key: string): boolean {
  const p = LOJA_PROD[id];
  if (!p || wasDelivered(key)) return false;
  markPlayed();
  profile.lojaTok = [...keysInProfile(), key].slice(-MAX_KEYS);
  if (p.moedas) {
    game.coins += p.moedas;
    cashNote(p.moedas, 'Loja');
  }
  for (const [k, n] of Object.entries(p.sementes ?? {})) give(`sem_${k}`, n);
  if (p.madeira) give('madeira', p.madeira);
  if (p.racao) give('racao', p.racao);
  if (p.vara) giveRod();
  for (const [k, n] of Object.entries(p.itens ?? {})) give(k, n);
  if (p.once) profile.loja = { ...profile.loja, [id]: Date.now() };
  profile.stats.lojaCompras = (profile.stats.lojaCompras ?? 0) + 1;
  return true;
}

/** Saves the farm with the delivered goods. True if they are certain to be kept. */
export async function saveDelivery(key: string): Promise<boolean> {
  if (keysOnDevice.read().includes(key)) return true; // saved earlier, whichever farm is played now
  const saved = saveGame();
  const shared = netMode() && keysInProfile().includes(key); // otherwise the goods are on the single-player farm
  // if the device's storage is full, the farm can still be uploaded
  if (!saved && !shared && !keysInSoloFarm().includes(key)) return false;
  // the server must have the farm: a friend may go on from there, and a browser that crashes loses its last writes
  if (!(await (shared ? uploadFarm() : uploadNow()))) return false;
  keysOnDevice.keep([...keysOnDevice.read().filter((one) => one !== key), key].slice(-MAX_KEYS));
  return true;
}
