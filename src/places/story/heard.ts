import * as v from 'valibot';
import { bag } from '../../farm/bag';
import { deed, key } from '../../farm/deed';
import { profile } from '../../shell/profile/profile';
import { MISSOES, missionsLoaded } from './mission';

// Remembers which stories the player has already heard, so that no character tells a long one twice. The key "of_rede"
// stands for the offer of the mission "rede". Saved with the player's missions, also on a shared farm.

/** Stories other than mission offers. */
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
/** "minaN3" is the story about level 3 of the mine, told at the player's first visit. */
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

/** Marks a story as heard. */
export function hear(k: Story): void {
  if (heard(k)) return;
  keep({ k });
  bag.missao.fs[k] = 1; // don't wait for the host's answer: a guest's conversation goes on meanwhile
}

missionsLoaded.after(() => {
  const stats: Record<string, number | undefined> = profile.stats;
  // older saved games kept these among the farm's counters
  for (const k of Object.keys(stats).filter((k) => isTold(k) || k.startsWith('of_'))) {
    bag.missao.fs[k] = 1;
    delete stats[k];
  }
});
