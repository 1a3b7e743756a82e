import { actualWorkDuration, plannedWorkDuration, works } from '../../farm/building/works';
import { buildings } from '../../farm/buildings';
import { multiplayerRole } from '../../farm/deed';
import { isTutorialOn } from '../../farm/page';
import { gameStarted } from '../../shell/home/begin';

/** Planned building times, such as `buildTime` in `BUILDS`, are multiplied by this. */
const OBRA_MUL = 12;
/** Minimum building time, in seconds. */
const OBRA_MIN = 180;

/** True for a new player's first building, the henhouse. It is built quickly, because the tutorial waits for it. */
const isFirstHenhouse = () => !multiplayerRole() && isTutorialOn() && !buildings.length;

actualWorkDuration.wrap((inner) => (workKind, seconds) => {
  const normalDuration = inner(workKind, seconds);
  return isFirstHenhouse()
    ? normalDuration
    : Math.max(OBRA_MIN, Math.round(normalDuration * OBRA_MUL));
});

// Shortens the building job of the first henhouse again after a saved game was loaded. Building jobs are loaded before
// the tutorial's state, so this one got the usual long duration.
gameStarted.after(() => {
  if (!isFirstHenhouse()) return;
  for (const work of works) {
    work.duration = Math.max(
      work.elapsed + 0.1,
      work.site ? plannedWorkDuration(work.site.type) : work.duration,
    );
  }
});
