// Decides which frames are drawn, and whether they come too slowly. All functions depend only on times, in ms.

/** Tolerance in ms, because the frames of a display don't come at exact intervals. */
const INTERVAL_TOLERANCE = 1.5;

/** Creates the state with which `isFrameDue` decides whether to draw a frame. Times are in ms. */
export const createFramePace = () => ({
  /** time of the display's last frame */
  lastDisplayTime: 0,
  /** shortest interval between two frames of the display */
  displayInterval: 100,
  /** time of the last frame that was drawn */
  lastDrawnTime: 0,
  /** time at which the next frame should be drawn */
  nextDrawTime: 0,
});

/**
 * True if this frame of the display should be drawn to reach `fps` frames per second. The rest of an interval counts
 * for the next frame, so displays with 75 or 90 Hz reach 60 as well. A display with exactly the wanted rate skips no
 * frame, and after a freeze no frame is made up for.
 */
export function isFrameDue(
  pace: ReturnType<typeof createFramePace>,
  now: number,
  fps: number,
): boolean {
  pace.displayInterval = Math.min(now - pace.lastDisplayTime, pace.displayInterval + 0.1);
  pace.lastDisplayTime = now;
  if (fps) {
    const drawInterval = 1000 / fps;
    if (
      now - pace.lastDrawnTime < drawInterval - INTERVAL_TOLERANCE &&
      now < pace.nextDrawTime - INTERVAL_TOLERANCE
    )
      return false;
    const delay = now - pace.nextDrawTime;
    pace.nextDrawTime =
      now +
      drawInterval -
      (delay > 0 && delay < pace.displayInterval - INTERVAL_TOLERANCE ? delay : 0);
  }
  pace.lastDrawnTime = now;
  return true;
}

/** Time in ms during which the speed isn't judged: after play has started, and after the graphics were reduced. */
const SETTLE_TIME = { afterStart: 6000, afterReduction: 8000 };
/**
 * An interval of this length or more, in ms, restarts the measurement: the game was loading, or its window was covered.
 */
const MAX_FRAME_GAP = 950;
/**
 * The speed is judged by the frames of the last `maxTime` ms, if they cover at least `minTime` ms. At least
 * `minSlowFrames` of them must be slow, since entering a new place always causes some slow frames.
 */
const JUDGED_FRAMES = { maxTime: 4000, minTime: 3000, minSlowFrames: 8 };
/** Interval between two judgements, in ms. */
const JUDGEMENT_INTERVAL = 1000;
/** A frame that takes longer than this, in ms, is slow. If half of the frames are slow, the game is too slow. */
const SLOW_FRAME_TIME = 50;

/** State of `isGameTooSlow`, with times in ms. */
export interface FrameTimes {
  /** time of the last frame; 0 before the first one */
  lastFrameTime: number;
  /** intervals between the frames */
  intervals: number[];
  /** sum of the intervals */
  totalTime: number;
  /** nothing is judged before this time; 0 before play begins */
  judgementStartTime: number;
  /** time of the last judgement */
  lastJudgementTime: number;
}

export const createFrameTimes = (): FrameTimes => ({
  lastFrameTime: 0,
  intervals: [],
  totalTime: 0,
  judgementStartTime: 0,
  lastJudgementTime: 0,
});

/** Records a frame. True if the game has been too slow for some seconds, so that the graphics should be reduced. */
export function isGameTooSlow(frameTimes: FrameTimes, now: number): boolean {
  const { intervals } = frameTimes;
  frameTimes.judgementStartTime ||= now + SETTLE_TIME.afterStart;
  const interval = now - frameTimes.lastFrameTime;
  if (frameTimes.lastFrameTime && interval < MAX_FRAME_GAP) {
    intervals.push(interval);
    frameTimes.totalTime += interval;
    while (
      frameTimes.totalTime > JUDGED_FRAMES.maxTime &&
      intervals.length > JUDGED_FRAMES.minSlowFrames
    )
      frameTimes.totalTime -= intervals.shift() ?? 0;
  } else {
    intervals.length = 0;
    frameTimes.totalTime = 0;
  }
  frameTimes.lastFrameTime = now;
  if (
    now < frameTimes.judgementStartTime ||
    now - frameTimes.lastJudgementTime < JUDGEMENT_INTERVAL ||
    frameTimes.totalTime < JUDGED_FRAMES.minTime
  )
    return false;
  frameTimes.lastJudgementTime = now;
  const slowCount = intervals.filter((frameInterval) => frameInterval > SLOW_FRAME_TIME).length;
  if (slowCount < JUDGED_FRAMES.minSlowFrames || slowCount < intervals.length / 2) return false;
  Object.assign(frameTimes, createFrameTimes(), {
    lastFrameTime: now,
    judgementStartTime: now + SETTLE_TIME.afterReduction,
  });
  return true;
}
