import { clamp } from '../../engine/core/maths';
import { $, hide, view } from '../../engine/core/page';
import { hotbar } from '../../shell/hotbar';
import { bubble, hand, ring, shade } from './layers';
import { type TutStep, tut } from './tut';

// The control that a newcomer is to press, with the rest of the page in the shade.

/** A part of the screen, in pixels. */
export interface Area {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

/** Seconds that a control may be missing before the screen is free again. */
const PATIENCE = 1;
/** For how many it has been missing now. */
let missing = 0;

/** Highlights the step's control, each frame, and answers what the card must not cover. */
export function highlight(step: TutStep, dt: number, isNew: boolean): Area | null {
  const { phase } = tut;
  const control = controlOf(step);
  if (control && isNew) control.scrollIntoView({ block: 'nearest', inline: 'center' });
  const soft = phase === 'world' || (phase === 'spot' && step.panel !== undefined);
  const hole = control ? grow(control, soft ? 4 : 6) : null;
  const blocks = phase === 'select' || phase === 'spot';
  missing = hole ? 0 : missing + dt;
  hide(shade, !(phase === 'modal' || (blocks && (hole || missing < PATIENCE))));
  shade.classList.toggle('tut-frame', phase === 'modal');
  shade.style.clipPath = hole && blocks ? allBut(hole) : '';
  place(ring, hole);
  return union(point(step, hole), control?.closest('.btile'));
}

function controlOf({ tool, spot, soft }: TutStep): Element | null | undefined {
  if (tut.phase === 'spot') return spot?.hole();
  if (tut.phase === 'world') return soft?.();
  if (tut.phase !== 'select' || !tool) return null;
  return $(`slot${hotbar.findIndex((k) => k && tool.is(k))}`);
}

function grow(element: Element, by: number): Area | null {
  const { left, top, right, bottom, width } = element.getBoundingClientRect();
  return width ? { x0: left - by, y0: top - by, x1: right + by, y1: bottom + by } : null;
}

/** Together with the card of the panel that a control stands on: that is what it is about. */
function union(box: Area | null, about: Element | null | undefined): Area | null {
  const more = about && grow(about, 0);
  if (!box || !more) return box;
  return {
    x0: Math.min(box.x0, more.x0),
    y0: Math.min(box.y0, more.y0),
    x1: Math.max(box.x1, more.x1),
    y1: Math.max(box.y1, more.y1),
  };
}

/** Radius of a hole's corners, as the ring around it has it, in pixels. */
const ROUND = 14;

/** The whole screen but a hole. */
function allBut({ x0, y0, x1, y1 }: Area): string {
  const w = x1 - x0 - 2 * ROUND;
  const h = y1 - y0 - 2 * ROUND;
  const r = ROUND;
  const corner = (x: number, y: number) => `a${r} ${r} 0 0 1 ${x} ${y}`;
  const hole = [
    `M${x0 + r} ${y0}h${w}${corner(r, r)}v${h}${corner(-r, r)}`,
    `h${-w}${corner(-r, -r)}v${-h}${corner(r, -r)}Z`,
  ];
  return `path(evenodd, "M0 0H${view.W}V${view.H}H0Z${hole.join('')}")`;
}

function place(part: HTMLElement, box: Area | null) {
  hide(part, !box);
  if (!box) return;
  part.style.translate = `${box.x0}px ${box.y0}px`;
  part.style.width = `${box.x1 - box.x0}px`;
  part.style.height = `${box.y1 - box.y0}px`;
}

/** Lets the arrow point at what is highlighted. What must not be covered now. */
function point(step: TutStep, hole: Area | null): Area | null {
  const spot = tut.phase === 'spot' ? step.spot : undefined;
  const part = spot?.arrow?.();
  const to = part ? grow(part, 2) : hole;
  const label = to ? spot?.label?.() : undefined;
  hide(bubble, !label);
  if (!to || !hole) {
    hide(hand, !to);
    return hole;
  }
  const cx = (to.x0 + to.x1) / 2;
  const below = to.y0 < 76;
  const y = below ? to.y1 + 34 : to.y0 - 34;
  hide(hand, y > view.H - 20); // so large a thing is seen by its ring
  hand.style.translate = `${cx}px ${y}px`;
  hand.classList.toggle('up', below);
  if (label) {
    bubble.textContent = label;
    // beside it, not over what the panel shows below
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
