/** A button over the world that opens something. */
export interface HudButton {
  id: string;
  label: string;
  /** an icon's key */
  icon: string;
  /** the key that does the same, as it stands on the button */
  key?: string;
  press(): void;
  /** there is something to open now; always if absent */
  shown?(): boolean;
  /** a number on its corner, of what is new; nothing at 0 */
  news?(): number;
}

/** The buttons in the order in which they stand; each room adds the one that opens it. */
export const HUD_BUTTONS: HudButton[] = [];

/** Short lines over the world that stay while they are true: each answers its text, or nothing. */
export const HUD_LINES: (() => string)[] = [];
