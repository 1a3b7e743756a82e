import './windows.css';
import { render } from 'lit-html';
import { game, isPlayingOrInPanel } from '../engine/core/game';
import { $ } from '../engine/core/page';
import { setFields } from '../engine/core/set';
import { FRAME_STEPS } from '../engine/core/steps';
import { nowSeconds, onLeaveFarm } from '../engine/core/timers';
import { isMessageAreaFree } from '../engine/page/messages';
import { isChoosingPlace } from '../farm/building/arrange';
import { cancelPlacing } from '../farm/building/placing';
import { DAY_LEN, isNight } from '../farm/clock';
import { multiplayerRole } from '../farm/deed';
import { slimesAhead } from '../farm/haunts/spawning';
import { calmMode } from '../farm/night';
import { isTutorialOn } from '../farm/page';
import { inside } from '../farm/player';
import { isHauntNear } from '../hud/level/new-levels';
import { boatTrip } from '../places/crossing/crossing';
import { isAnybodyTalking } from '../places/speech/say';
import { fish } from '../production/fishing/fishing';
import {
  focusTitledCard,
  isWorldUncovered,
  registerWindow,
  type TitledCard,
  titledCardHtml,
} from '../shell/panels';
import { CARGA } from '../social/loading/loading';
import { visita } from '../social/visit/state';

// --- windows ---

/** What `makeWindow` needs to create a window. */
export interface WindowOptions extends TitledCard {
  /** content of the ribbon on the upper edge */
  ribbon?: () => unknown;
  /** pauses a single-player game while the window is open */
  pausesGame?: boolean;
  /** keeps the window in front of those that open later, because the game can't go on without it */
  staysInFront?: true;
  /**
   * The window may surprise the player. It ignores clicks at first (see `IGNORE_CLICKS_TIME`), and clicks beside it
   * don't close it. Windows that `AUTO_OPENING_WINDOWS` opens always behave like this.
   */
  isUnrequested?: true;
  /** the player must answer: no close button, and clicks beside the window do nothing */
  requiresAnswer?: boolean;
  /** handles the back key, Escape, the close button and clicks beside the window; closes the window by default */
  onDismiss?: () => void;
}

/** A window created by `makeWindow`. */
export interface DialogWindow {
  /**
   * Opens the window in front of the others, except those with `staysInFront`. Returns false if no game is running, or
   * if the window is open already.
   */
  open(): boolean;
  /** Closes the window. The game goes on unless something else covers it. */
  close(): void;
  /** Renders the window again if it is open. */
  refresh(): void;
  isOpen(): boolean;
}

/** All windows created by `makeWindow`, in the order in which they were created. */
export const createdWindows: DialogWindow[] = [];

/** True while the game opens a window that the player hasn't asked for. */
let isOpeningUnrequested = false;
/** Seconds for which a window that opened automatically ignores clicks and taps: they were meant for the farm. */
const IGNORE_CLICKS_TIME = 0.6;

/** Creates a window for a question, a gift or a message. Unlike a panel, it can open over an open panel. */
export function makeWindow(options: WindowOptions): DialogWindow {
  const { id, ribbon, requiresAnswer, pausesGame, staysInFront } = options;
  const overlay = document.createElement('div');
  overlay.id = id;
  overlay.className = 'overlay live';
  overlay.hidden = true;
  $('panels')?.append(overlay);
  /** How the window last opened. */
  const lastOpening = {
    /** true if the player hadn't asked for the window */
    isUnrequested: false,
    /** when the window opened, in seconds since the page was loaded */
    openedAt: 0,
  };
  const ignoresClicks = () =>
    lastOpening.isUnrequested && nowSeconds() - lastOpening.openedAt < IGNORE_CLICKS_TIME;
  const dismiss = () => {
    if (!ignoresClicks()) (options.onDismiss ?? close)();
  };
  overlay.addEventListener(
    'click',
    (e) => {
      if (ignoresClicks()) e.stopPropagation();
      // a click beside a window that the player hasn't asked for was meant for the farm, and doesn't close it
      else if (e.target === overlay && !requiresAnswer && !lastOpening.isUnrequested) dismiss();
    },
    true,
  );
  let unregisterWindow = () => {};

  const isOpen = () => !overlay.hidden;
  const renderWindow = () =>
    render(titledCardHtml(options, requiresAnswer ? null : dismiss, ribbon), overlay);
  function close() {
    if (!isOpen()) return;
    overlay.hidden = true;
    unregisterWindow();
  }

  const dialogWindow: DialogWindow = {
    isOpen,
    close,
    refresh: () => {
      if (!isOpen()) return;
      if (options.isObsolete?.()) close();
      else renderWindow();
    },
    open: () => {
      if (isOpen() || !isPlayingOrInPanel()) return false;
      cancelPlacing();
      setFields(lastOpening, {
        isUnrequested: isOpeningUnrequested || !!options.isUnrequested,
        openedAt: nowSeconds(),
      });
      unregisterWindow = registerWindow({
        element: overlay,
        close: dismiss,
        pausesGame,
        staysInFront,
      });
      overlay.hidden = false;
      renderWindow();
      focusTitledCard(overlay, options);
      return true;
    },
  };
  createdWindows.push(dialogWindow);
  return dialogWindow;
}

onLeaveFarm(() => {
  for (const dialogWindow of createdWindows) dialogWindow.close();
});

// --- windows that open automatically ---

/**
 * True if the player is free on their own farm: no conversation, building, fishing or travelling, and no open window.
 */
const isPlayerFree = () =>
  game.state === 'playing' &&
  isWorldUncovered() &&
  !isTutorialOn() &&
  !isAnybodyTalking() &&
  !isChoosingPlace() &&
  fish.state === 'idle' &&
  !boatTrip.travel &&
  !CARGA.isShown &&
  !visita.on;

// Messages at the top of the screen (`saysTop`) may always appear, offers (`saysLow`) only while the player is free.
// Windows would disturb a fight, so they also wait until no haunt (a creature that attacks the farm) is near.
isMessageAreaFree.wrap((inner) => (messageArea, newMessageBox) => {
  if (!inner(messageArea, newMessageBox)) return false;
  if (messageArea === 'saysTop') return true;
  return isPlayerFree() && (messageArea === 'saysLow' || !isHauntNear());
});

/** A window that opens automatically when it has something to show. */
export interface AutoWindow {
  /**
   * True if the window has something to show. `secondsPlayed` counts from when the player entered the farm;
   * `openedWindows` are the windows that have opened automatically since then.
   */
  isDue(secondsPlayed: number, openedWindows?: readonly AutoWindowName[]): boolean;
  open(): void;
  /** may also open outside the farm */
  opensOutsideFarm?: true;
}

/** Order in which the windows open if several are due. */
const OPENING_ORDER = [
  'presente do dia',
  'mensagens',
  'semana',
  'loja',
  'avaliar',
  'avisos',
] as const;
type AutoWindowName = (typeof OPENING_ORDER)[number];
/** All windows that open automatically. Each module adds its own: `AUTO_OPENING_WINDOWS.semana = …`. */
export const AUTO_OPENING_WINDOWS: Partial<Record<AutoWindowName, AutoWindow>> = {};

/** Seconds between two checks whether a window is due. */
const WINDOW_CHECK_INTERVAL = 0.5;
/** Seconds without any other window or message before the next window opens. */
const QUIET_TIME = 3;
/** Number of windows after which the player gets a break. */
const WINDOWS_BEFORE_BREAK = 2;
/** Length of the break after `WINDOWS_BEFORE_BREAK` windows, in seconds. */
const BREAK_TIME = 90;
/** Seconds without windows at daybreak, while the player reads the day's title and news. */
const NEWS_READING_TIME = 12;
/** Seconds before nightfall in which no window opens, so that the player can prepare. */
const NIGHTFALL_MARGIN = 25;

/** Times in seconds since the page was loaded. Windows open automatically only when the last three have passed. */
const windowTimes = {
  enteredFarmAt: 0,
  nextCheckAt: 0,
  /** `QUIET_TIME` after the player was last busy, for example with another window or a message */
  quietUntil: 0,
  /** end of the break that follows `WINDOWS_BEFORE_BREAK` windows, or the start of a day */
  breakUntil: 0,
  /** `QUIET_TIME` after the player has left the mine; windows with `opensOutsideFarm` don't wait for it */
  homecomingQuietUntil: 0,
};
/** Day at the last check; 0 before the first check on a farm. */
let dayAtLastCheck = 0;
/** Windows that have opened automatically since the player entered the farm. */
let openedWindowNames: AutoWindowName[] = [];

function resetWindowTimes() {
  windowTimes.enteredFarmAt = nowSeconds();
  windowTimes.breakUntil = 0;
  dayAtLastCheck = 0;
  openedWindowNames = [];
}
onLeaveFarm(resetWindowTimes);

/** Returns the seconds since the player entered this farm. */
export const secondsOnFarm = () => nowSeconds() - windowTimes.enteredFarmAt;

/** True during a break, in which no window opens automatically. */
export const isBreakBetweenWindows = () => nowSeconds() < windowTimes.breakUntil;

/**
 * True if night is about to fall, or if haunts (creatures that attack the farm) are there or will still come tonight. A
 * shared farm counts as in danger all night, because an open window doesn't pause it.
 */
const isNightDangerous = () =>
  isNight()
    ? !calmMode() && (multiplayerRole() !== null || slimesAhead() > 0)
    : game.timeOfDay > DAY_LEN - NIGHTFALL_MARGIN;

FRAME_STEPS.janelas = () => {
  const now = nowSeconds();
  if (game.state === 'menu') resetWindowTimes();
  if (now < windowTimes.nextCheckAt) return;
  windowTimes.nextCheckAt = now + WINDOW_CHECK_INTERVAL;
  for (const dialogWindow of createdWindows) {
    // after fainting, sleeping or losing the connection, the player mustn't find an old window
    if (game.state === 'panel') dialogWindow.refresh();
    else dialogWindow.close();
  }
  if (
    openedWindowNames.length >= WINDOWS_BEFORE_BREAK &&
    createdWindows.some((dialogWindow) => dialogWindow.isOpen())
  )
    windowTimes.breakUntil = now + BREAK_TIME;
  if (game.state !== 'menu' && game.day !== dayAtLastCheck) {
    if (dayAtLastCheck)
      windowTimes.breakUntil = Math.max(windowTimes.breakUntil, now + NEWS_READING_TIME);
    dayAtLastCheck = game.day;
  }
  if (!isMessageAreaFree('screen')) windowTimes.quietUntil = now + QUIET_TIME;
  if (inside.inMine) windowTimes.homecomingQuietUntil = now + QUIET_TIME;
  if (now < windowTimes.quietUntil || isBreakBetweenWindows() || isNightDangerous()) return;
  const dueWindow = OPENING_ORDER.find((windowName) => {
    const autoWindow = AUTO_OPENING_WINDOWS[windowName];
    return (
      (autoWindow?.opensOutsideFarm || now >= windowTimes.homecomingQuietUntil) &&
      autoWindow?.isDue(secondsOnFarm(), openedWindowNames)
    );
  });
  if (!dueWindow) return;
  openedWindowNames.push(dueWindow);
  windowTimes.quietUntil = now + QUIET_TIME;
  isOpeningUnrequested = true;
  try {
    AUTO_OPENING_WINDOWS[dueWindow]?.open();
  } finally {
    isOpeningUnrequested = false;
  }
};
