import { game } from '../../engine/core/game';
import { FRAME_STEPS } from '../../engine/core/steps';
import { runLater } from '../../engine/core/timers';
import { bannerWhenFree } from '../../engine/effects/banner';
import { isMessageAreaFree } from '../../engine/page/messages';
import { isAlive, slimes } from '../../farm/haunts/haunt';
import { distanceToPlayer } from '../../farm/player';
import { applyState } from '../../farm/saved';
import { profile } from '../../shell/profile/profile';
import { nivelMostra, nivelUp } from './celebration';

// Celebrates new levels. They are found by comparing the level in each frame, because a guest's level is set by the
// host, without a call of `addXp`.

/** Distance in metres within which a haunt (a creature that attacks the farm) is near enough for a fight. */
const FIGHT_DISTANCE = 10;
export const isHauntNear = () =>
  slimes.some((haunt) => isAlive(haunt) && distanceToPlayer(haunt.pos) < FIGHT_DISTANCE);

/** Celebrates each new level, one after the other, as soon as there is room on the screen. */
function nivelFrame() {
  const { lvl } = profile;
  if (game.state === 'menu' || !nivelUp.lastCelebrated || lvl < nivelUp.lastCelebrated)
    nivelUp.lastCelebrated = lvl;
  if (lvl === nivelUp.lastCelebrated || game.state !== 'playing') return;
  if (!isMessageAreaFree('saysTop') || isHauntNear()) return;
  nivelUp.lastCelebrated++;
  nivelMostra(nivelUp.lastCelebrated);
}
FRAME_STEPS['nível novo'] = nivelFrame;

// When another farm is loaded, its level isn't a new one. An update of the same farm can bring a new level.
applyState.after((_, __, isSameFarm) => {
  if (isSameFarm !== true) nivelUp.lastCelebrated = profile.lvl;
});

/** Seconds after which a banner that waits for the celebration tries again. */
const RETRY_DELAY = 0.3;

const isCelebrationDue = () =>
  nivelUp.lastCelebrated > 0 && profile.lvl > nivelUp.lastCelebrated && game.state !== 'menu';

bannerWhenFree.wrap((inner) => (title, subtitle) => {
  if (isCelebrationDue()) runLater(RETRY_DELAY, () => bannerWhenFree(title, subtitle));
  else inner(title, subtitle);
});
