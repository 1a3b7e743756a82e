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

// The level itself is watched: on a shared farm it comes from the host, whoever has earned it.

/** A haunt so near, in metres, is a fight: nothing may lie over it. */
const FIGHT = 10;
export const fighting = () => slimes.some((s) => alive(s) && toPlayer(s.pos) < FIGHT);

/** Celebrates what the level has risen by, one seal for each, when there is room for it. */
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

// another farm's level is no rise; news of the same farm may bring one
applyState.after((_, __, keep) => {
  if (keep !== true) nivelUp.ult = profile.lvl;
});

/** The seal says and sounds it already. */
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

/** Seconds between two looks at whether a big title may follow the seal. */
const AGAIN = 0.3;

const sealIsDue = () => nivelUp.ult > 0 && profile.lvl > nivelUp.ult && game.state !== 'menu';

bannerWhenFree.wrap((inner) => (title, sub) => {
  if (sealIsDue()) later(AGAIN, () => bannerWhenFree(title, sub));
  else inner(title, sub);
});
