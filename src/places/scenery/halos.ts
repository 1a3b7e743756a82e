import { type Group, Sprite, SpriteMaterial } from 'three';
import { game } from '../../engine/core/game';
import { paintedLight } from '../../engine/models/lamp';

/** A glow around a lamp or a fire. It is visible only at night, unless `always` is set. */
interface Halo {
  h: Sprite;
  /** number of its place in AREA */
  a: number;
  /** phase of its flicker, in radians */
  ph: number;
  /** stage of the island's repair from which it shines */
  st: number;
  always: boolean;
}

const halos: Halo[] = [];

/** Adds a glow to a lamp at (x, y, z); `size` is its diameter in metres. */
export function ilhaHalo(
  group: Group,
  a: number,
  x: number,
  y: number,
  z: number,
  s = 2.2,
  color = 0xffc870,
  st = 0,
  always = false,
): void {
  const h = new Sprite(new SpriteMaterial({ ...paintedLight(), color, opacity: 0 }));
  h.position.set(x, y, z);
  h.scale.setScalar(s);
  h.visible = false;
  group.add(h);
  halos.push({ h, a, ph: halos.length * 2.4, st, always });
}

/** Updates the glows of a place; `night` is the share of night, 0 to 1. */
export function shineHalos(a: number, night: number, stage = 0): void {
  const { time } = game;
  for (const halo of halos) {
    if (halo.a !== a) continue;
    const { h, ph, st, always } = halo;
    const flicker = 0.06 * Math.sin(7 * time + ph) + 0.04 * Math.sin(13 * time + ph);
    h.material.opacity = st > stage ? 0 : (always ? 1 : night) * (0.62 + flicker);
    h.visible = h.material.opacity > 0.01;
  }
}
