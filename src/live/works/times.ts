import { workDuration, works, workTime } from '../../farm/building/works';
import { buildings } from '../../farm/buildings';
import { netMode } from '../../farm/deed';
import { tutorialOn } from '../../farm/page';
import { gameStarted } from '../../shell/home/begin';

/** Factor for the building times in the tables. */
const OBRA_MUL = 12;
/** Minimum building time, in seconds. */
const OBRA_MIN = 180;

/** True for a new player's first building, the coop. It is built quickly, because the tutorial waits for it. */
const isFirstCoop = () => !netMode() && tutorialOn() && !buildings.length;

workDuration.wrap((inner) => (kind, seconds) => {
  const usual = inner(kind, seconds);
  return isFirstCoop() ? usual : Math.max(OBRA_MIN, Math.round(usual * OBRA_MUL));
});

// building jobs are loaded before the state of the tutorial, so this one has got the usual long time
gameStarted.after(() => {
  if (!isFirstCoop()) return;
  for (const work of works) {
    work.total = Math.max(work.t + 0.1, work.site ? workTime(work.site.type) : work.total);
  }
});
