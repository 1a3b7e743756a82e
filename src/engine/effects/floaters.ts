import './floaters.css';
import { onLeaveFarm } from '../core/later';
import { $ } from '../core/page';
import type { Point } from '../core/points';
import { playerEffect } from '../core/shown';
import { isInView, toScreen } from '../core/stage';

/** `hurt` is for damage taken, `gold` for gains and strong hits, `info` for notices. */
export const FLOAT_STYLES = ['', 'hurt', 'gold', 'info'] as const;
export type FloatStyle = (typeof FLOAT_STYLES)[number];

interface Floater extends Point {
  element: HTMLElement;
  /** age and lifetime in seconds */
  t: number;
  life: number;
  /** sideways drift in m/s */
  dx: number;
}

export const floaters: Floater[] = [];
const MAX_FLOATERS = 80;
/** Default and maximum lifetime of a text, in seconds. */
const DEFAULT_LIFETIME = 0.9;
const MAX_LIFETIME = 5;

/** Shows a text that rises from a point in the world and fades. */
export const floatText = playerEffect(
  'float',
  (pos: Point, text: string, cls: FloatStyle = '', wanted = DEFAULT_LIFETIME) => {
    if (floaters.length >= MAX_FLOATERS) return;
    const element = document.createElement('div');
    element.className = `dmg ${cls}`.trim();
    element.textContent = text;
    $('floaters')?.append(element);
    const dx = (Math.random() - 0.5) * 0.8;
    const life = Math.min(MAX_LIFETIME, wanted) || DEFAULT_LIFETIME;
    floaters.push({ element, x: pos.x, y: pos.y, z: pos.z, t: 0, life, dx });
  },
);

export function updateFloaters(dt: number): void {
  for (let i = floaters.length - 1; i >= 0; i--) {
    const f = floaters[i] as Floater;
    f.t += dt;
    if (f.t >= f.life) {
      f.element.remove();
      floaters.splice(i, 1);
      continue;
    }
    f.y += 1.5 * dt;
    f.x += f.dx * dt;
    const at = toScreen(f.x, f.y, f.z);
    const { style } = f.element;
    if (!isInView(at)) {
      style.opacity = '0';
      continue;
    }
    const p = f.t / f.life;
    const pop = p < 0.12 ? 0.6 + (p / 0.12) * 0.6 : 1.2 - Math.min(0.2, p - 0.12);
    style.transform = `translate(${at.x}px, ${at.y}px) translate(-50%, -50%) scale(${pop})`;
    style.opacity = String(Math.min(1, (1 - p) / 0.4));
  }
}

/** Removes all texts, because the player has gone to another place. */
export function clearFloaters(): void {
  for (const f of floaters) f.element.remove();
  floaters.length = 0;
}
onLeaveFarm(clearFloaters);
