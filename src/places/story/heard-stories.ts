import * as v from 'valibot';
import { bag } from '../../farm/bag';
import { deed, keySchema } from '../../farm/deed';
import { isBagAwaited } from '../../online/coop/bags';
import { profile } from '../../shell/profile/profile';
import { MISSOES, missionsLoaded } from './mission';

// Remembers which stories the player has heard, so that no character tells a long one twice. They are saved with the
// player's missions, also on a shared farm. The offer of a mission has the key "of_" and the mission's id.

/** Stories other than mission offers. In spite of its key, "of_saturnino" is no offer: Saturnino introduces himself. */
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
/** "minaN3" means that the player has seen the banner on the first visit to a level of the mine: `AREAS[3]`. */
type StoryKey = (typeof STORY_KEYS)[number] | `of_${string}` | `minaN${number}`;

const isStoryKey = (storyKey: string) =>
  (STORY_KEYS as readonly string[]).includes(storyKey) || /^minaN\d{1,2}$/.test(storyKey);
const isOfferKey = (storyKey: string) =>
  storyKey.startsWith('of_') && Object.hasOwn(MISSOES, storyKey.slice(3));
const storyKeySchema = v.pipe(
  keySchema,
  v.check((storyKey) => isStoryKey(storyKey) || isOfferKey(storyKey)),
);

const saveHeardStory = deed('ouviu', { k: storyKeySchema }, ({ k: storyKey }) => {
  bag.missao.fs[storyKey] = 1;
});

/**
 * True if the player has heard a story. For a guest whose missions haven't arrived from the host yet, all stories count
 * as heard: otherwise, a guest who comes back would be told some of them again.
 */
export const hasHeardStory = (storyKey: StoryKey) =>
  isBagAwaited() || Object.hasOwn(bag.missao.fs, storyKey);

/** Saves that the player has heard a story, so that they aren't told it again. */
export function markStoryHeard(storyKey: StoryKey): void {
  if (hasHeardStory(storyKey)) return;
  saveHeardStory({ k: storyKey });
  // also mark it on a guest's device: the conversation there goes on before the host's response arrives
  bag.missao.fs[storyKey] = 1;
}

missionsLoaded.after(() => {
  const stats: Record<string, number | undefined> = profile.stats;
  // older saved games kept the heard stories among the farm's counters
  for (const storyKey of Object.keys(stats).filter(
    (storyKey) => isStoryKey(storyKey) || storyKey.startsWith('of_'),
  )) {
    bag.missao.fs[storyKey] = 1;
    delete stats[storyKey];
  }
});
