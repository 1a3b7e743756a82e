/** A button over the world that opens something. */
export interface HudButton {
  id: string;
  label: string;
  /** what it is for, told by a screen reader and beside the mouse; its label if absent */
  title?: string;
  /** beside a thumb, where there is room for one short word */
  short?: string;
  /** an icon's key */
  icon: string;
  /** the key that does the same, as it stands on the button */
  key?: string;
  press(): void;
  /** on a visit to another's farm there is nothing for it to do */
  home?: true;
  /** there is something to open now; always if absent */
  shown?(): boolean;
  /** on its corner, how much is new, or a short word; nothing at 0 */
  news?(): number | string;
  /** how much of something is done, from 0 to 1: a thin bar under the icon */
  done?(): number;
}

/** Each room adds the one that opens it. */
export const HUD_BUTTONS: HudButton[] = [];

/** The top row from left to right. What isn't named here stands before them all. */
const ROW = [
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

/** The buttons that have something to open now, in their order. */
export const shownButtons = () =>
  HUD_BUTTONS.filter((b) => b.shown?.() ?? true).sort(
    (a, b) => ROW.indexOf(a.id) - ROW.indexOf(b.id),
  );

/** A short line over the world that stays while it is true: it answers its text, or nothing. */
interface HudLine {
  (): string;
  /** opens what it speaks of; on a visit to another's farm it waits, as there nothing would open */
  press?(): void;
}
export const HUD_LINES: HudLine[] = [];
