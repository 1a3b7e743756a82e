import { clamp } from '../../engine/core/maths';
import { $, setHidden, view } from '../../engine/core/page';
import { hotbar } from '../../shell/hotbar';
import { bubble, hand, ring, shade } from './layers';
import { type TutStep, tut } from './tut';

// Highlights the control that the player has to press, and darkens the rest of the page.

/** A rectangle on the screen, in pixels. */
export interface Area {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

/** Seconds for which a control may be missing before the page is no longer darkened. */
const MISSING_TIMEOUT = 1;
/** Seconds for which the control has been missing. */
let missingSeconds = 0;

/** Highlights the step's control, each frame. Returns the area that the card must not cover. */
export function highlight(step: TutStep, dt: number, isNew: boolean): Area | null {
  const { phase } = tut;
  const control = controlOf(step);
  if (control && isNew) control.scrollIntoView({ block: 'nearest', inline: 'center' });
  const soft = phase === 'world' || (phase === 'spot' && step.panel !== undefined);
  const hole = control ? areaAround(control, soft ? 4 : 6) : null;
  const isBlocking = phase === 'select' || phase === 'spot';
  missingSeconds = hole ? 0 : missingSeconds + dt;
  setHidden(
    shade,
    !(phase === 'modal' || (isBlocking && (hole || missingSeconds < MISSING_TIMEOUT))),
  );
  shade.classList.toggle('tut-frame', phase === 'modal');
  shade.style.clipPath = hole && isBlocking ? clipPathAround(hole) : '';
  placeFrame(ring, hole);
  return includeCard(pointArrow(step, hole), control?.closest('.btile'));
}

/** Returns the control that the step highlights now. */
function controlOf({ tool, spot, soft }: TutStep): Element | null | undefined {
  if (tut.phase === 'spot') return spot?.hole();
  if (tut.phase === 'world') return soft?.();
  if (tut.phase !== 'select' || !tool) return null;
  return $(`slot${hotbar.findIndex((k) => k && tool.is(k))}`);
}

/** Returns an element's rectangle, enlarged by `margin` pixels; null if the element isn't visible. */
function areaAround(element: Element, margin: number): Area | null {
  const { left, top, right, bottom, width } = element.getBoundingClientRect();
  return width
    ? { x0: left - margin, y0: top - margin, x1: right + margin, y1: bottom + margin }
    : null;
}

/** Extends the box by the card that contains the control in a panel, because that is what the text is about. */
function includeCard(box: Area | null, about: Element | null | undefined): Area | null {
  const more = about && areaAround(about, 0);
  if (!box || !more) return box;
  return {
    x0: Math.min(box.x0, more.x0),
    y0: Math.min(box.y0, more.y0),
    x1: Math.max(box.x1, more.x1),
    y1: Math.max(box.y1, more.y1),
  };
}

/** Corner radius of the hole in the shade, in pixels; the same as that of the frame around it. */
const CORNER_RADIUS = 14;

/** Returns the clip path of the whole screen without the hole. */
function clipPathAround({ x0, y0, x1, y1 }: Area): string {
  const w = x1 - x0 - 2 * CORNER_RADIUS;
  const h = y1 - y0 - 2 * CORNER_RADIUS;
  const r = CORNER_RADIUS;
  const corner = (x: number, y: number) => `a${r} ${r} 0 0 1 ${x} ${y}`;
  const hole = [
    `M${x0 + r} ${y0}h${w}${corner(r, r)}v${h}${corner(-r, r)}`,
    `h${-w}${corner(-r, -r)}v${-h}${corner(r, -r)}Z`,
  ];
  return `path(evenodd, "M0 0H${view.W}V${view.H}H0Z${hole.join('')}")`;
}

function placeFrame(part: HTMLElement, box: Area | null) {
  setHidden(part, !box);
  if (!box) return;
  part.style.translate = `${box.x0}px ${box.y0}px`;
  part.style.width = `${box.x1 - box.x0}px`;
  part.style.height = `${box.y1 - box.y0}px`;
}

/** Points the arrow at what is highlighted. Returns the area that the card must not cover. */
function pointArrow(step: TutStep, hole: Area | null): Area | null {
  const spot = tut.phase === 'spot' ? step.spot : undefined;
  const part = spot?.arrow?.();
  const to = part ? areaAround(part, 2) : hole;
  const label = to ? spot?.label?.() : undefined;
  setHidden(bubble, !label);
  if (!to || !hole) {
    setHidden(hand, !to);
    return hole;
  }
  const cx = (to.x0 + to.x1) / 2;
  const below = to.y0 < 76;
  const y = below ? to.y1 + 34 : to.y0 - 34;
  setHidden(hand, y > view.H - 20); // a control that fills the screen only has its frame
  hand.style.translate = `${cx}px ${y}px`;
  hand.classList.toggle('up', below);
  if (label) {
    bubble.textContent = label;
    // beside the control, so that it doesn't cover the panel below
    const { offsetWidth: wide, offsetHeight: high } = bubble;
    const left = cx > view.W / 2 ? to.x0 - 8 - wide : to.x1 + 8;
    const top = clamp((to.y0 + to.y1 - high) / 2, 4, view.H - 4 - high);
    bubble.style.translate = `${left}px ${top}px`;
  }
  return {
    x0: Math.min(hole.x0, cx - 30),
    y0: Math.min(hole.y0, y - 30),
    x1: Math.max(hole.x1, cx + 30),
    y1: Math.max(hole.y1, y + 30),
  };
}
