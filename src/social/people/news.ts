import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { integer, orDefault } from '../../engine/core/schemas';
import { setFields } from '../../engine/core/set';
import { api, readReply } from '../../online/account/api';
import { acct } from '../../online/account/state';

/** Number of new visits to the player's farm, and of friend requests that wait for an answer. */
export const nov = { visitasNovas: 0, pedidos: 0 };

const newsSchema = v.object({
  visitasNovas: orDefault(integer(), 0),
  pedidos: orDefault(integer(), 0),
});

/** Minimum interval between two requests, in ms. */
const MIN_POLL_INTERVAL = 180_000;
let lastNewsRequestTime = Number.NEGATIVE_INFINITY;

/** Asks the server for new visits and friend requests, at most every three minutes unless `ignoresInterval` is set. */
export async function mwNovidades(ignoresInterval = false): Promise<void> {
  if (
    !acct.user ||
    (!ignoresInterval && performance.now() - lastNewsRequestTime < MIN_POLL_INTERVAL)
  )
    return;
  lastNewsRequestTime = performance.now();
  const response = readReply(await api('GET', '/mundo/novidades'), newsSchema);
  if (response) setFields(nov, response);
}

window.setInterval(() => {
  if (game.state === 'playing') void mwNovidades();
}, 20_000);

/** Names of the farm's house, by its level. */
export const MW_CASA_NOME = ['', 'Casinha', 'Casa', 'Casa grande', 'Casarão'];

/** A player's level and house: "Nv 12 · Casarão". */
export const levelAndHouse = ({ lvl: level, casa: houseLevel }: { lvl: number; casa: number }) =>
  houseLevel
    ? [level && `Nv ${level}`, MW_CASA_NOME[houseLevel]].filter(Boolean).join(' · ')
    : 'ainda sem fazenda no Mundo';

/** Text of the badge on a button's corner. */
export const badgeText = (count: number) => (count > 9 ? '9+' : count);
