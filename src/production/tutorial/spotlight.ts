import { clamp } from '../../engine/core/maths';
import { $, setHidden, view } from '../../engine/core/page';
import { hotbar } from '../../shell/hotbar';
import { controlArrow, controlBubble, controlFrame, darkLayer } from './layers';
import { type TutStep, tut } from './state';

// Highlights the control that the player has to press, and darkens the rest of the page.

/** A rectangle on the screen, in pixels. */
export interface ScreenArea {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

/** Seconds for which a control may be missing before the page is no longer darkened. */
const MISSING_CONTROL_TIMEOUT = 1;
/** Seconds for which the control has been missing. */
let controlMissingSeconds = 0;

/** Highlights the step's control, each frame. Returns the area that the card must not cover. */
export function highlightControl(
  step: TutStep,
  dt: number,
  isNewPhase: boolean,
): ScreenArea | null {
  const { phase } = tut;
  const control = findHighlightedControl(step);
  if (control && isNewPhase) control.scrollIntoView({ block: 'nearest', inline: 'center' });
  const hasNarrowFrame = phase === 'world' || (phase === 'spot' && step.panelId !== undefined);
  const controlArea = control ? areaAround(control, hasNarrowFrame ? 4 : 6) : null;
  const blocksOtherControls = phase === 'select' || phase === 'spot';
  controlMissingSeconds = controlArea ? 0 : controlMissingSeconds + dt;
  setHidden(
    darkLayer,
    !(
      phase === 'modal' ||
      (blocksOtherControls && (controlArea || controlMissingSeconds < MISSING_CONTROL_TIMEOUT))
    ),
  );
  darkLayer.classList.toggle('tut-frame', phase === 'modal');
  darkLayer.style.clipPath = controlArea && blocksOtherControls ? clipPathAround(controlArea) : '';
  placeFrame(controlFrame, controlArea);
  return includePanelCard(pointArrow(step, controlArea), control?.closest('.btile'));
}

/** Returns the control that the step highlights now. In the phase `spot`, the player must press it. */
function findHighlightedControl({
  tool,
  requiredControl,
  optionalControl,
}: TutStep): Element | null | undefined {
  if (tut.phase === 'spot') return requiredControl?.control();
  if (tut.phase === 'world') return optionalControl?.();
  if (tut.phase !== 'select' || !tool) return null;
  return $(`slot${hotbar.findIndex((item) => item && tool.accepts(item))}`);
}

/** Returns an element's rectangle, enlarged by `margin` pixels; null if the element isn't visible. */
function areaAround(element: Element, margin: number): ScreenArea | null {
  const { left, top, right, bottom, width } = element.getBoundingClientRect();
  return width
    ? { x0: left - margin, y0: top - margin, x1: right + margin, y1: bottom + margin }
    : null;
}

/** Extends the area by the panel's card that contains the control, because the text is about the whole card. */
function includePanelCard(
  area: ScreenArea | null,
  panelCard: Element | null | undefined,
): ScreenArea | null {
  const cardArea = panelCard && areaAround(panelCard, 0);
  if (!area || !cardArea) return area;
  return {
    x0: Math.min(area.x0, cardArea.x0),
    y0: Math.min(area.y0, cardArea.y0),
    x1: Math.max(area.x1, cardArea.x1),
    y1: Math.max(area.y1, cardArea.y1),
  };
}

/** Corner radius of the hole in the dark layer, in pixels; the same as that of the frame around it. */
const HOLE_CORNER_RADIUS = 14;

/** Returns the clip path of the whole screen without the hole. */
function clipPathAround({ x0, y0, x1, y1 }: ScreenArea): string {
  const edgeWidth = x1 - x0 - 2 * HOLE_CORNER_RADIUS;
  const edgeHeight = y1 - y0 - 2 * HOLE_CORNER_RADIUS;
  const radius = HOLE_CORNER_RADIUS;
  const corner = (x: number, y: number) => `a${radius} ${radius} 0 0 1 ${x} ${y}`;
  const hole = [
    `M${x0 + radius} ${y0}h${edgeWidth}${corner(radius, radius)}v${edgeHeight}${corner(-radius, radius)}`,
    `h${-edgeWidth}${corner(-radius, -radius)}v${-edgeHeight}${corner(radius, -radius)}Z`,
  ];
  return `path(evenodd, "M0 0H${view.width}V${view.height}H0Z${hole.join('')}")`;
}

function placeFrame(frame: HTMLElement, area: ScreenArea | null) {
  setHidden(frame, !area);
  if (!area) return;
  frame.style.translate = `${area.x0}px ${area.y0}px`;
  frame.style.width = `${area.x1 - area.x0}px`;
  frame.style.height = `${area.y1 - area.y0}px`;
}

/** Points the arrow at the highlighted control. Returns the area that the tutorial's card must not cover. */
function pointArrow(step: TutStep, controlArea: ScreenArea | null): ScreenArea | null {
  const requiredControl = tut.phase === 'spot' ? step.requiredControl : undefined;
  const arrowTarget = requiredControl?.arrowTarget?.();
  const arrowArea = arrowTarget ? areaAround(arrowTarget, 2) : controlArea;
  const arrowText = arrowArea ? requiredControl?.label?.() : undefined;
  setHidden(controlBubble, !arrowText);
  if (!arrowArea || !controlArea) {
    setHidden(controlArrow, !arrowArea);
    return controlArea;
  }
  const arrowX = (arrowArea.x0 + arrowArea.x1) / 2;
  const isBelow = arrowArea.y0 < 76;
  const arrowY = isBelow ? arrowArea.y1 + 34 : arrowArea.y0 - 34;
  setHidden(controlArrow, arrowY > view.height - 20); // a control that fills the screen has a frame, but no arrow
  controlArrow.style.translate = `${arrowX}px ${arrowY}px`;
  controlArrow.classList.toggle('up', isBelow);
  if (arrowText) {
    controlBubble.textContent = arrowText;
    // beside the control, so that it doesn't cover the panel below
    const { offsetWidth: bubbleWidth, offsetHeight: bubbleHeight } = controlBubble;
    const left = arrowX > view.width / 2 ? arrowArea.x0 - 8 - bubbleWidth : arrowArea.x1 + 8;
    const top = clamp(
      (arrowArea.y0 + arrowArea.y1 - bubbleHeight) / 2,
      4,
      view.height - 4 - bubbleHeight,
    );
    controlBubble.style.translate = `${left}px ${top}px`;
  }
  return {
    x0: Math.min(controlArea.x0, arrowX - 30),
    y0: Math.min(controlArea.y0, arrowY - 30),
    x1: Math.max(controlArea.x1, arrowX + 30),
    y1: Math.max(controlArea.y1, arrowY + 30),
  };
}
