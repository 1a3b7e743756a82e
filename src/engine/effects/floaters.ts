import './floaters.css';
import { $ } from '../core/page';
import { effectForActingPlayer } from '../core/player-effects';
import type { Point3D } from '../core/points';
import { isInView, toScreen } from '../core/stage';
import { onLeaveFarm } from '../core/timers';

/** CSS classes of floating texts: `hurt` is for damage taken, `gold` for gains and strong hits, `info` for notices. */
export const FLOAT_STYLES = ['', 'hurt', 'gold', 'info'] as const;
export type FloatStyle = (typeof FLOAT_STYLES)[number];

interface Floater extends Point3D {
  element: HTMLElement;
  /** seconds since the text appeared */
  age: number;
  /** seconds from its appearance until it is removed */
  lifetime: number;
  /** sideways drift in m/s */
  driftSpeed: number;
}

/** All texts that are floating in the world. */
export const floaters: Floater[] = [];
const MAX_FLOATERS = 80;
/** Seconds for which a text floats, unless the caller asks for another time. */
const DEFAULT_LIFETIME = 0.9;
/** Maximum time in seconds for which a text floats. */
const MAX_LIFETIME = 5;

/** Shows a text that rises from a point in the world and fades. */
export const floatText = effectForActingPlayer(
  'float',
  (pos: Point3D, text: string, floatStyle: FloatStyle = '', wantedLifetime = DEFAULT_LIFETIME) => {
    if (floaters.length >= MAX_FLOATERS) return;
    const element = document.createElement('div');
    element.className = `dmg ${floatStyle}`.trim(); // all floating texts have the class `dmg`, not only damage
    element.textContent = text;
    $('floaters')?.append(element);
    const driftSpeed = (Math.random() - 0.5) * 0.8;
    const lifetime = Math.min(MAX_LIFETIME, wantedLifetime) || DEFAULT_LIFETIME;
    floaters.push({ element, x: pos.x, y: pos.y, z: pos.z, age: 0, lifetime, driftSpeed });
  },
);

export function updateFloaters(dt: number): void {
  for (let i = floaters.length - 1; i >= 0; i--) {
    const floater = floaters[i] as Floater;
    floater.age += dt;
    if (floater.age >= floater.lifetime) {
      floater.element.remove();
      floaters.splice(i, 1);
      continue;
    }
    floater.y += 1.5 * dt;
    floater.x += floater.driftSpeed * dt;
    const screenPoint = toScreen(floater.x, floater.y, floater.z);
    const { style } = floater.element;
    if (!isInView(screenPoint)) {
      style.opacity = '0';
      continue;
    }
    const progress = floater.age / floater.lifetime;
    const scale =
      progress < 0.12 ? 0.6 + (progress / 0.12) * 0.6 : 1.2 - Math.min(0.2, progress - 0.12);
    style.transform = `translate(${screenPoint.x}px, ${screenPoint.y}px) translate(-50%, -50%) scale(${scale})`;
    style.opacity = String(Math.min(1, (1 - progress) / 0.4));
  }
}

/** Removes all floating texts, because the player has gone to another place. */
export function clearFloaters(): void {
  for (const floater of floaters) floater.element.remove();
  floaters.length = 0;
}
onLeaveFarm(clearFloaters);
