import { workLasts, works, workTime } from '../../farm/building/works';
import { buildings } from '../../farm/buildings';
import { netMode } from '../../farm/deed';
import { tutorialOn } from '../../farm/page';
import { gameBegun } from '../../shell/home/begin';

/** Works take so many times their row's seconds, and never less than these. */
const OBRA_MUL = 12;
const OBRA_MIN = 180;

/** The coop of a newcomer, who is led on only when it stands: its builders are quick. */
const first = () => !netMode() && tutorialOn() && !buildings.length;

workLasts.wrap((inner) => (kind, seconds) => {
  const usual = inner(kind, seconds);
  return first() ? usual : Math.max(OBRA_MIN, Math.round(usual * OBRA_MUL));
});

// works are loaded before the tutorial goes on
gameBegun.after(() => {
  if (!first()) return;
  for (const work of works) {
    work.total = Math.max(work.t + 0.1, work.site ? workTime(work.site.type) : work.total);
  }
});
