import './floaters.css';
import { whenLeaving } from '../core/later';
import { $, hide } from '../core/page';
import { pin } from '../core/pin';
import type { Point } from '../core/points';
import { shown } from '../core/shown';
import { isInView, toScreen } from '../core/stage';

/** hurt: damage taken; gold: gains and strong hits; info: notices. */
export const STYLES = ['', 'hurt', 'gold', 'info'] as const;
export type FloatStyle = (typeof STYLES)[number];

interface Floater extends Point {
  element: HTMLElement;
  /** age and length of life in seconds */
  t: number;
  life: number;
  /** sideways drift in m/s */
  dx: number;
  /** it has been seen, and the browser moves it */
  rises: boolean;
}

export const floaters: Floater[] = [];
const MOST = 80;
/** Seconds that one lives, unless it is said, and at most. */
const LIFE = 0.9;
const LONGEST = 5;

/** A text that rises over a world point and fades. */
export const floatText = shown(
  'float',
  (pos: Point, text: string, cls: FloatStyle = '', wanted = LIFE) => {
    if (floaters.length >= MOST) return;
    const element = document.createElement('div');
    element.className = `dmg ${cls}`.trim();
    element.textContent = text;
    $('floaters')?.append(element);
    const dx = (Math.random() - 0.5) * 0.8;
    const life = Math.min(LONGEST, wanted) || LIFE;
    floaters.push({ element, x: pos.x, y: pos.y, z: pos.z, t: 0, life, dx, rises: false });
  },
);

/** Lets the browser move a text on from where it is now: up, aside, larger for a moment, and away. */
function rise({ element, x, y, z, t, life, dx }: Floater, from: { x: number; y: number }): void {
  const { x: left, y: top } = from;
  const to = toScreen(x + dx * life, y + 1.5 * life, z);
  const aside = to.x - left;
  const up = to.y - top;
  const step = (offset: number, scale: number): Keyframe => ({
    offset,
    composite: 'add', // to where it is pinned
    transform: `translate(${offset * aside}px, ${offset * up}px) scale(${scale})`,
  });
  element.animate(
    [
      step(0, 0.6),
      step(0.12, 1.2),
      step(0.32, 1),
      { offset: 0.6, opacity: 1 },
      step(1, 1),
      { offset: 1, opacity: 0 },
    ],
    { duration: 1000 * life, delay: -1000 * t, fill: 'forwards' },
  );
}

export function updateFloaters(dt: number): void {
  for (let i = floaters.length - 1; i >= 0; i--) {
    const f = floaters[i] as Floater;
    f.t += dt;
    if (f.t >= f.life) {
      f.element.remove();
      floaters.splice(i, 1);
      continue;
    }
    const at = toScreen(f.x, f.y, f.z);
    const seen = isInView(at);
    hide(f.element, !seen);
    if (!seen) continue;
    pin(f.element, at.x, at.y, 'translate(-50%, -50%)');
    if (f.rises) continue;
    f.rises = true;
    rise(f, at);
  }
}

/** Takes them all away: another place is on show. */
export function clearFloaters(): void {
  for (const f of floaters) f.element.remove();
  floaters.length = 0;
}
whenLeaving(clearFloaters);
