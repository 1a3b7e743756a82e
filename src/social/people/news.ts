import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { integer, orDefault } from '../../engine/core/outside';
import { set } from '../../engine/core/set';
import { api, readReply } from '../../online/account/api';
import { acct } from '../../online/account/state';

/** Number of new visits to the player's farm, and of friend requests that wait for an answer. */
export const nov = { visitasNovas: 0, pedidos: 0 };

const newsSchema = v.object({
  visitasNovas: orDefault(integer(), 0),
  pedidos: orDefault(integer(), 0),
});

/** Minimum interval between two requests, in ms. */
const MIN_INTERVAL = 180_000;
let lastRequest = Number.NEGATIVE_INFINITY;

/** Asks the server for new visits and friend requests, at most every three minutes unless `now` is set. */
export async function mwNovidades(now = false): Promise<void> {
  if (!acct.user || (!now && performance.now() - lastRequest < MIN_INTERVAL)) return;
  lastRequest = performance.now();
  const read = readReply(await api('GET', '/mundo/novidades'), newsSchema);
  if (read) set(nov, read);
}

window.setInterval(() => {
  if (game.state === 'playing') void mwNovidades();
}, 20_000);

/** Names of the house, by its level. */
export const MW_CASA_NOME = ['', 'Casinha', 'Casa', 'Casa grande', 'Casarão'];

/** A player's level and house: "Nv 12 · Casarão". */
export const levelAndHouse = ({ lvl, casa }: { lvl: number; casa: number }) =>
  casa
    ? [lvl && `Nv ${lvl}`, MW_CASA_NOME[casa]].filter(Boolean).join(' · ')
    : 'ainda sem fazenda no Mundo';

/** Text of the badge on a button's corner. */
export const badgeText = (n: number) => (n > 9 ? '9+' : n);
