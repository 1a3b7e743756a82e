import * as v from 'valibot';
import { bag } from '../../farm/bag';
import { deed, key } from '../../farm/deed';
import { profile } from '../../shell/profile/profile';
import { MISSOES, missionsLoaded } from './mission';

// What a player has been told already: nobody tells him his long story twice. "of_rede" stands for
// the offer of that mission. It goes with his missions, also on a farm that he shares.

/** What is told besides the missions' offers. */
const TOLD = [
  'of_saturnino',
  'tonicoOferta',
  'tonicoFim',
  'redeExplica',
  'tunelTonico',
  'valePerto',
  'valeViu',
  'mina',
] as const;
/** The levels of the mine are told of one by one, each when he first comes down to it. */
type Story = (typeof TOLD)[number] | `of_${string}` | `minaN${number}`;

const isTold = (k: string) => (TOLD as readonly string[]).includes(k) || /^minaN\d{1,2}$/.test(k);
const isOffer = (k: string) => k.startsWith('of_') && Object.hasOwn(MISSOES, k.slice(3));
const story = v.pipe(
  key,
  v.check((k) => isTold(k) || isOffer(k)),
);

const keep = deed('ouviu', { k: story }, ({ k }) => {
  bag.missao.fs[k] = 1;
});

export const heard = (k: Story) => Object.hasOwn(bag.missao.fs, k);

/** From now on he knows it. */
export function hear(k: Story): void {
  if (heard(k)) return;
  keep({ k });
  bag.missao.fs[k] = 1; // a guest's talk goes on before the host has answered
}

missionsLoaded.after(() => {
  const stats: Record<string, number | undefined> = profile.stats;
  // older games kept it among the farm's counters
  for (const k of Object.keys(stats).filter((k) => isTold(k) || k.startsWith('of_'))) {
    bag.missao.fs[k] = 1;
    delete stats[k];
  }
});
