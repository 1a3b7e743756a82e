import * as v from 'valibot';
import { bag } from '../../farm/bag';
import { deed, key } from '../../farm/deed';
import { profile } from '../../shell/profile/profile';
import { MISSOES, missionsLoaded } from './mission';

// Remembers which stories the player has already heard, so that no character tells a long one twice. The key "of_rede"
// stands for the offer of the mission "rede". Saved with the player's missions, also on a shared farm.

/** Stories other than mission offers. */
const STORY_KEYS = [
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
type Story = (typeof STORY_KEYS)[number] | `of_${string}` | `minaN${number}`;

const isStoryKey = (storyKey: string) =>
  (STORY_KEYS as readonly string[]).includes(storyKey) || /^minaN\d{1,2}$/.test(storyKey);
const isOfferKey = (storyKey: string) =>
  storyKey.startsWith('of_') && Object.hasOwn(MISSOES, storyKey.slice(3));
const storyKeySchema = v.pipe(
  key,
  v.check((storyKey) => isStoryKey(storyKey) || isOfferKey(storyKey)),
);

const saveHeard = deed('ouviu', { k: storyKeySchema }, ({ k: storyKey }) => {
  bag.missao.fs[storyKey] = 1;
});

export const hasHeard = (storyKey: Story) => Object.hasOwn(bag.missao.fs, storyKey);

/** Marks a story as heard. */
export function markHeard(storyKey: Story): void {
  if (hasHeard(storyKey)) return;
  saveHeard({ k: storyKey });
  bag.missao.fs[storyKey] = 1; // don't wait for the host's answer: a guest's conversation goes on meanwhile
}

missionsLoaded.after(() => {
  const stats: Record<string, number | undefined> = profile.stats;
  // older saved games kept these among the farm's counters
  for (const storyKey of Object.keys(stats).filter(
    (storyKey) => isStoryKey(storyKey) || storyKey.startsWith('of_'),
  )) {
    bag.missao.fs[storyKey] = 1;
    delete stats[storyKey];
  }
});
