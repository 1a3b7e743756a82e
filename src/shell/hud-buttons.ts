/** A button over the world that opens something. */
export interface HudButton {
  id: string;
  label: string;
  /** tooltip, and text for screen readers; the label if absent */
  title?: string;
  /** short label for touch screens, one word */
  short?: string;
  /** an icon's key */
  icon: string;
  /** keyboard shortcut, shown on the button */
  key?: string;
  press(): void;
  /** has nothing to do on a visit to another player's farm, and is hidden there */
  home?: true;
  /** whether there is something to open now; always if absent */
  shown?(): boolean;
  /** badge on the button's corner: how much is new, or a short word; hidden at 0 */
  news?(): number | string;
  /** progress from 0 to 1, shown as a thin bar under the icon */
  done?(): number;
}

/** Each module adds the button that opens it. */
export const HUD_BUTTONS: HudButton[] = [];

/** Order of the top row, from left to right. Other buttons come before these. */
const ROW_ORDER = [
  'amBtn',
  'chBtn',
  'mwBtn',
  'bagHud',
  'buildHud',
  'taskBtn',
  'mapBtn',
  'lojaBtn',
  'h2Menu',
];

/** Returns the buttons that have something to open now, in order. */
export const shownButtons = () =>
  HUD_BUTTONS.filter((b) => b.shown?.() ?? true).sort(
    (a, b) => ROW_ORDER.indexOf(a.id) - ROW_ORDER.indexOf(b.id),
  );

/** A short line over the world. Returns its text; it is hidden while that is empty. */
interface HudLine {
  (): string;
  /** opens what the line is about; the line is hidden on a visit to another player's farm */
  press?(): void;
}
export const HUD_LINES: HudLine[] = [];
