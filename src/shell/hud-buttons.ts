/** A button over the world that opens something. */
export interface HudButton {
  id: string;
  label: string;
  /** tooltip, and text for screen readers; the label if absent */
  title?: string;
  /** short label for touch screens, one word */
  shortLabel?: string;
  /** an icon's key */
  icon: string;
  /** keyboard shortcut, shown on the button */
  shortcut?: string;
  onPress(): void;
  /** true if the button is useless, and therefore hidden, on a visit to another player's farm */
  isHiddenOnVisits?: true;
  /** true while there is something to open; if absent, the button is always shown */
  isShown?(): boolean;
  /** badge on the button's corner: how much is new, or a short word; hidden at 0 */
  badge?(): number | string;
  /** progress from 0 to 1, shown as a thin bar under the icon */
  progress?(): number;
}

/** All buttons over the world. Each module adds the button that opens its panel. */
export const HUD_BUTTONS: HudButton[] = [];

/** Order of the top row, from left to right. Other buttons come before these. */
const TOP_ROW_ORDER = [
  'amBtn', // friends
  'chBtn', // chat
  'mwBtn', // map of the World, to visit other farms
  'bagHud', // backpack
  'buildHud', // building
  'taskBtn', // tasks
  'mapBtn',
  'lojaBtn', // shop
  'h2Menu', // menu with the settings
];

/** Returns the buttons that have something to open at the moment, in order. */
export const shownButtons = () =>
  HUD_BUTTONS.filter((b) => b.isShown?.() ?? true).sort(
    (a, b) => TOP_ROW_ORDER.indexOf(a.id) - TOP_ROW_ORDER.indexOf(b.id),
  );

/** A short line of text over the world: a function that returns the text. While that is empty, the line is hidden. */
interface HudLine {
  (): string;
  /** called when the player presses the line; such lines are hidden on a visit to another player's farm */
  onPress?(): void;
}
export const HUD_LINES: HudLine[] = [];
