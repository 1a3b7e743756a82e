// Decides which frames are drawn, and whether they come too slowly. All functions depend only on times, in ms.

/** Tolerance in ms, because no display is quite on time. */
const TOLERANCE = 1.5;

/** State of `isFrameDue`, with times in ms. */
export const newPace = () => ({
  /** time of the display's last frame */
  asked: 0,
  /** shortest interval between two frames of the display */
  display: 100,
  /** time of the last frame that was drawn */
  last: 0,
  /** time at which the next one is due */
  due: 0,
});

/**
 * True if this frame of the display should be drawn to reach `fps` frames per second. The rest of an interval counts
 * for the next frame, so displays with 75 or 90 Hz reach 60 as well. A display with exactly the wanted rate skips no
 * frame, and after a freeze no frame is made up for.
 */
export function isFrameDue(pace: ReturnType<typeof newPace>, now: number, fps: number): boolean {
  pace.display = Math.min(now - pace.asked, pace.display + 0.1);
  pace.asked = now;
  if (fps) {
    const step = 1000 / fps;
    if (now - pace.last < step - TOLERANCE && now < pace.due - TOLERANCE) return false;
    const late = now - pace.due;
    pace.due = now + step - (late > 0 && late < pace.display - TOLERANCE ? late : 0);
  }
  pace.last = now;
  return true;
}

/** Time in ms without judgement, after play begins (`begin`) and after the graphics were reduced (`step`). */
const SETTLE_TIME = { begin: 6000, step: 8000 };
/** Interval in ms that restarts the measurement: a door, a load, or a covered window with one frame per second. */
const MAX_GAP = 950;
/**
 * Frames that are judged: those of the last `most` ms, if they fill at least `least` ms. At least `pictures` of them
 * must be slow, since every new place causes some slow frames.
 */
const JUDGED_FRAMES = { most: 4000, least: 3000, pictures: 8 };
/** Interval between two judgements, in ms. */
const JUDGEMENT_INTERVAL = 1000;
/** A frame that takes longer than this, in ms, is slow. If half of the frames are slow, the game is too slow. */
const SLOW_FRAME = 50;

/** State of `isTooSlow`, with times in ms. */
export interface FrameTimes {
  /** time of the last frame; 0 before the first one */
  last: number;
  /** intervals between the frames */
  gaps: number[];
  /** sum of the intervals */
  sum: number;
  /** nothing is judged before this time; 0 before play begins */
  from: number;
  /** time of the last judgement */
  judged: number;
}

export const newFrameTimes = (): FrameTimes => ({ last: 0, gaps: [], sum: 0, from: 0, judged: 0 });

/** Notes a frame. True if the game has been too slow for some seconds, so that the graphics should be reduced. */
export function isTooSlow(watch: FrameTimes, now: number): boolean {
  const { gaps } = watch;
  watch.from ||= now + SETTLE_TIME.begin;
  const gap = now - watch.last;
  if (watch.last && gap < MAX_GAP) {
    gaps.push(gap);
    watch.sum += gap;
    while (watch.sum > JUDGED_FRAMES.most && gaps.length > JUDGED_FRAMES.pictures)
      watch.sum -= gaps.shift() ?? 0;
  } else {
    gaps.length = 0;
    watch.sum = 0;
  }
  watch.last = now;
  if (
    now < watch.from ||
    now - watch.judged < JUDGEMENT_INTERVAL ||
    watch.sum < JUDGED_FRAMES.least
  )
    return false;
  watch.judged = now;
  const slow = gaps.filter((gap) => gap > SLOW_FRAME).length;
  if (slow < JUDGED_FRAMES.pictures || slow < gaps.length / 2) return false;
  Object.assign(watch, newFrameTimes(), { last: now, from: now + SETTLE_TIME.step });
  return true;
}
