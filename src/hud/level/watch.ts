import { game } from '../../engine/core/game';
import { runLater } from '../../engine/core/later';
import { STEPS } from '../../engine/core/steps';
import { bannerWhenFree } from '../../engine/effects/banner';
import { floatText } from '../../engine/effects/floaters';
import { isAreaFree } from '../../engine/page/says';
import { sfx } from '../../engine/sound/sfx';
import { isAlive, slimes } from '../../farm/haunts/haunt';
import { addXp } from '../../farm/money';
import { distanceToPlayer } from '../../farm/player';
import { applyState } from '../../farm/saved';
import { profile } from '../../shell/profile/profile';
import { nivelMostra, nivelUp } from './seal';

// Celebrates new levels. It compares the level itself, because on a shared farm it comes from the host.

/** Distance in metres at which a haunt counts as a fight, during which nothing may cover the view. */
const FIGHT_DISTANCE = 10;
export const isHauntNear = () =>
  slimes.some((s) => isAlive(s) && distanceToPlayer(s.pos) < FIGHT_DISTANCE);

/** Celebrates each new level, one after the other, as soon as there is room on the screen. */
function nivelFrame() {
  const { lvl } = profile;
  if (game.state === 'menu' || !nivelUp.ult || lvl < nivelUp.ult) nivelUp.ult = lvl;
  if (lvl === nivelUp.ult || game.state !== 'playing') return;
  if (!isAreaFree('saysTop') || isHauntNear()) return;
  nivelUp.ult++;
  nivelMostra(nivelUp.ult);
}
STEPS['nível novo'] = nivelFrame;
STEPS['nível novo'].visit = 'home';

// loading another farm isn't a new level, but an update of the same farm may bring one
applyState.after((_, __, keep) => {
  if (keep !== true) nivelUp.ult = profile.lvl;
});

/** Suppresses the sound and the text for a new level: the celebration has its own. */
addXp.wrap((inner) => (n) => {
  const { level } = sfx;
  sfx.level = () => {};
  const restoreText = floatText.replace(() => {});
  try {
    inner(n);
  } finally {
    restoreText();
    sfx.level = level;
  }
});

/** Seconds after which a banner that waits for the celebration tries again. */
const RETRY_DELAY = 0.3;

const isSealDue = () => nivelUp.ult > 0 && profile.lvl > nivelUp.ult && game.state !== 'menu';

bannerWhenFree.wrap((inner) => (title, sub) => {
  if (isSealDue()) runLater(RETRY_DELAY, () => bannerWhenFree(title, sub));
  else inner(title, sub);
});
