import { game } from '../../engine/core/game';
import { later } from '../../engine/core/later';
import { STEPS } from '../../engine/core/steps';
import { bannerWhenFree } from '../../engine/effects/banner';
import { floatText } from '../../engine/effects/floaters';
import { placeFree } from '../../engine/page/says';
import { sfx } from '../../engine/sound/sfx';
import { alive, slimes } from '../../farm/haunts/haunt';
import { addXp } from '../../farm/money';
import { toPlayer } from '../../farm/player';
import { applyState } from '../../farm/saved';
import { profile } from '../../shell/profile/profile';
import { nivelMostra, nivelUp } from './seal';

// Celebrates new levels. It compares the level itself, because on a shared farm it comes from the host.

/** Distance in metres at which a haunt counts as a fight, during which nothing may cover the view. */
const FIGHT = 10;
export const fighting = () => slimes.some((s) => alive(s) && toPlayer(s.pos) < FIGHT);

/** Celebrates each new level, one after the other, as soon as there is room on the screen. */
function nivelFrame() {
  const { lvl } = profile;
  if (game.state === 'menu' || !nivelUp.ult || lvl < nivelUp.ult) nivelUp.ult = lvl;
  if (lvl === nivelUp.ult || game.state !== 'playing') return;
  if (!placeFree('saysTop') || fighting()) return;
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
  const quiet = floatText.replace(() => {});
  try {
    inner(n);
  } finally {
    quiet();
    sfx.level = level;
  }
});

/** Seconds after which a banner that waits for the celebration tries again. */
const AGAIN = 0.3;

const sealIsDue = () => nivelUp.ult > 0 && profile.lvl > nivelUp.ult && game.state !== 'menu';

bannerWhenFree.wrap((inner) => (title, sub) => {
  if (sealIsDue()) later(AGAIN, () => bannerWhenFree(title, sub));
  else inner(title, sub);
});
