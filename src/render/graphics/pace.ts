// When a picture is due, and when they come too slowly. Plain functions of time, in ms.

/** A display is never quite on time. */
const LOOSE = 1.5;

/** Which pictures of the display are played, in ms. */
export const newPace = () => ({
  /** when the display last asked, and the shortest time between two askings */
  asked: 0,
  display: 100,
  /** when the last picture was played, and when the next one is expected */
  last: 0,
  due: 0,
});

/**
 * Whether this picture of the display is one of so many in a second. What is left of a display's
 * step counts for the next one, so those of 75 or 90 pictures come to 60 as well; one that shows
 * just as many as are wanted misses none, and after a halt nothing is made up for.
 */
export function isDue(pace: ReturnType<typeof newPace>, now: number, fps: number): boolean {
  pace.display = Math.min(now - pace.asked, pace.display + 0.1);
  pace.asked = now;
  if (fps) {
    const step = 1000 / fps;
    if (now - pace.last < step - LOOSE && now < pace.due - LOOSE) return false;
    const late = now - pace.due;
    pace.due = now + step - (late > 0 && late < pace.display - LOOSE ? late : 0);
  }
  pace.last = now;
  return true;
}

/** After play begins, and after a step: what is new settles first. */
const SETTLE = { begin: 6000, step: 8000 };
/** After a longer pause all is measured anew: a door, a load, or a covered window with one picture in a second. */
const PAUSE = 950;
/** How much is looked at, how much there must be for it, and how many slow pictures: a new place has some, too. */
const WINDOW = { most: 4000, least: 3000, pictures: 8 };
/** Between two judgements. */
const REST = 1000;
/** A slow picture takes longer: 20 in a second. When half of them do, the game is too slow. */
const SLOW = 50;

/** What is known of how fast pictures come. */
export interface Watch {
  /** when the last one came; 0 before the first */
  last: number;
  /** the time between them, and its sum */
  gaps: number[];
  sum: number;
  /** nothing is judged before this; 0 before play begins */
  from: number;
  /** the last judgement */
  judged: number;
}

export const newWatch = (): Watch => ({ last: 0, gaps: [], sum: 0, from: 0, judged: 0 });

/** Notes a picture; true when the game has been too slow for some seconds and should be lighter. */
export function isTooSlow(watch: Watch, now: number): boolean {
  const { gaps } = watch;
  watch.from ||= now + SETTLE.begin;
  const gap = now - watch.last;
  if (watch.last && gap < PAUSE) {
    gaps.push(gap);
    watch.sum += gap;
    while (watch.sum > WINDOW.most && gaps.length > WINDOW.pictures) watch.sum -= gaps.shift() ?? 0;
  } else {
    gaps.length = 0;
    watch.sum = 0;
  }
  watch.last = now;
  if (now < watch.from || now - watch.judged < REST || watch.sum < WINDOW.least) return false;
  watch.judged = now;
  const slow = gaps.filter((gap) => gap > SLOW).length;
  if (slow < WINDOW.pictures || slow < gaps.length / 2) return false;
  Object.assign(watch, newWatch(), { last: now, from: now + SETTLE.step });
  return true;
}
