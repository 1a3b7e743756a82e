import { setFields } from '../../engine/core/set';

/** Distance in pixels within which a press is at the same place as the last one. */
const SAME_PLACE_DISTANCE = 24;
/** Milliseconds after a press in which a press on something else at the same place is ignored. */
const IGNORE_TIME = 350;
/** Milliseconds after a press in which a press on a new button is ignored, if the player has to read its text first. */
const READ_TIME = 700;
/** Selects the buttons whose text has to be read: all but toggles, `data-quick` ones, touch controls and slots. */
const MUST_READ_SELECTOR = 'button:not([aria-pressed], [data-quick], .thumb, .slot)';

const lastPress = {
  /** the element that was last pressed on purpose */
  element: null as Element | null,
  /** that element's text, if the player has to read it */
  text: '',
  /** time of the last press, even if it was accidental */
  time: Number.NEGATIVE_INFINITY,
  /** position and time of the last press by mouse or finger */
  x: 0,
  y: 0,
  pointerTime: Number.NEGATIVE_INFINITY,
  /** whether a click has come since */
  isFollowedByClick: false,
};
/** Whether the last press was accidental: its click is stopped. */
let isPressAccidental = false;

/** Returns the button or other control that contains the target, or else the target. */
const controlAround = (target: EventTarget | null) =>
  target instanceof Element ? (target.closest('button, a, input, label') ?? target) : null;
const pressedElement = (e: Event) => controlAround(e.target);
const elementAtLastPress = () => controlAround(document.elementFromPoint(lastPress.x, lastPress.y));

/** Returns a button's text if the player has to read it; otherwise ''. */
const textToRead = (element: Element | null) =>
  element?.matches(MUST_READ_SELECTOR) ? element.textContent : '';

/** True on the farm and on the touch controls, which react to the press itself, not to its click. */
const isOnFarm = (element: Element | null) => !!element?.closest('#game, #mobile');

/** Decides whether a press is accidental, because something else has just appeared under the finger. */
function detectAccidentalPress(element: Element | null, time: number, isSamePlace: boolean): void {
  const mustBeRead = element?.matches(MUST_READ_SELECTOR) ?? false;
  // a new text makes it another button: "Vender" (sell) has become "Confirmar", or the price has changed
  const text = textToRead(element);
  const isSameButton = element === lastPress.element && (!mustBeRead || text === lastPress.text);
  isPressAccidental =
    !isSameButton &&
    (isSamePlace || element === lastPress.element) &&
    time - lastPress.time < (mustBeRead ? READ_TIME : IGNORE_TIME);
  setFields(lastPress, { time, isFollowedByClick: false });
  if (!isPressAccidental) setFields(lastPress, { element, text });
}

/**
 * Ignores accidental double presses. When something new appears under the finger, such as a confirmation on the same
 * button or the next row of a list that moved up, a quick second press doesn't trigger it. The same button can still be
 * pressed repeatedly. Panels need no code for this; a button that should react at once has `data-quick`.
 */
export function ignoreDoublePresses(): void {
  // key presses have no position, so they don't set `lastPress.pointerTime`
  const isAtLastPress = ({ clientX, clientY, timeStamp }: MouseEvent) =>
    timeStamp - lastPress.pointerTime < READ_TIME &&
    Math.hypot(clientX - lastPress.x, clientY - lastPress.y) < SAME_PLACE_DISTANCE;
  const handlePointerDown = (e: PointerEvent) => {
    const isSamePlace = isAtLastPress(e);
    setFields(lastPress, { x: e.clientX, y: e.clientY, pointerTime: e.timeStamp });
    detectAccidentalPress(pressedElement(e), e.timeStamp, isSamePlace);
    // Not between the farm and the stick's invisible area, as nothing has closed there. Scripted presses are those that
    // the stick passes on to the farm.
    const hasClosedOverFarm = isOnFarm(pressedElement(e)) && !isOnFarm(lastPress.element);
    if (isPressAccidental && hasClosedOverFarm && e.isTrusted) e.stopPropagation();
  };
  const handleKeyDown = (e: KeyboardEvent) => {
    // moving to another button with the keyboard makes the next press intentional
    if (/^(Tab|Arrow)/.test(e.key)) lastPress.time = Number.NEGATIVE_INFINITY;
    if (e.key !== 'Enter' && e.key !== ' ') return;
    const element = pressedElement(e);
    if (!e.repeat) detectAccidentalPress(element, e.timeStamp, true);
    else if (element !== lastPress.element) isPressAccidental = true; // the key was already down when this button appeared
    // holding Enter would press a button thirty times a second
    if (e.repeat && e.key === 'Enter' && element instanceof HTMLButtonElement) e.preventDefault();
  };
  const handleClick = (e: MouseEvent) => {
    if (e.detail === 0 && !e.isTrusted) return; // made by the game's own code
    const element = pressedElement(e);
    const isByPointer = e.detail > 0;
    if (isByPointer) {
      if (isAtLastPress(e) && element instanceof HTMLButtonElement) {
        // What was pressed may have changed or gone before its click: a quick second press can come before the first
        // click. If it's still there, the finger has touched the gap beside the button, and Safari clicks the button.
        isPressAccidental ||=
          element === lastPress.element
            ? lastPress.isFollowedByClick && textToRead(element) !== lastPress.text
            : elementAtLastPress() !== lastPress.element;
        if (!isPressAccidental) setFields(lastPress, { element, text: textToRead(element) });
      }
      // buttons react when they are released, so what they show can only be read from then on
      const time = Math.max(lastPress.time, e.timeStamp);
      setFields(lastPress, { time, pointerTime: time, isFollowedByClick: true });
    }
    if (!isPressAccidental) return;
    isPressAccidental = false; // a later click without a press, as from a screen reader, must work
    e.stopPropagation();
    e.preventDefault();
    // fades the button in, to show that the press came too soon, and when the button will react
    if (element?.matches(MUST_READ_SELECTOR)) element.animate({ opacity: [0.4, 1] }, READ_TIME);
  };
  window.addEventListener('keydown', handleKeyDown, true);
  window.addEventListener('pointerdown', handlePointerDown, true);
  window.addEventListener('click', handleClick, true);
}
