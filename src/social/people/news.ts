import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { or, whole } from '../../engine/core/outside';
import { set } from '../../engine/core/set';
import { api, readReply } from '../../online/account/api';
import { acct } from '../../online/account/state';

/** What waits for the player: visits that he hasn't seen, and people who want to be his friends. */
export const nov = { visitasNovas: 0, pedidos: 0 };

const news = v.object({ visitasNovas: or(whole(), 0), pedidos: or(whole(), 0) });

/** The least time between two looks, in ms. */
const EVERY = 180_000;
let last = Number.NEGATIVE_INFINITY;

/** Asks for what is new, at most every three minutes. */
export async function mwNovidades(now = false): Promise<void> {
  if (!acct.user || (!now && performance.now() - last < EVERY)) return;
  last = performance.now();
  const read = readReply(await api('GET', '/mundo/novidades'), news);
  if (read) set(nov, read);
}

window.setInterval(() => {
  if (game.state === 'playing') void mwNovidades();
}, 20_000);

/** A farm's house by its level. */
export const MW_CASA_NOME = ['', 'Casinha', 'Casa', 'Casa grande', 'Casarão'];

/** "Nv 12 · Casarão" */
export const houseWords = ({ lvl, casa }: { lvl: number; casa: number }) =>
  casa
    ? [lvl && `Nv ${lvl}`, MW_CASA_NOME[casa]].filter(Boolean).join(' · ')
    : 'ainda sem fazenda no Mundo';

/** On a button's corner. */
export const upTo9 = (n: number) => (n > 9 ? '9+' : n);
