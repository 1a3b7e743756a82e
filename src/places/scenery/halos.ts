import { type Group, Sprite, SpriteMaterial } from 'three';
import { game } from '../../engine/core/game';
import { glowMaterialSettings } from '../../engine/models/lamp';

/** A glow around a lamp or a fire. It is visible only at night, unless `isAlwaysLit` is set. */
interface Halo {
  sprite: Sprite;
  /** number of the halo's place, see `AREA` */
  areaIndex: number;
  /** phase of the flicker, in radians */
  phase: number;
  isAlwaysLit: boolean;
}

const halos: Halo[] = [];

/** Adds a glow to a lamp at (x, y, z); `size` is its diameter in metres. It shines only at night, unless `isAlwaysLit`. */
export function ilhaHalo(
  group: Group,
  areaIndex: number,
  x: number,
  y: number,
  z: number,
  size = 2.2,
  color = 0xffc870,
  isAlwaysLit = false,
): void {
  const sprite = new Sprite(new SpriteMaterial({ ...glowMaterialSettings(), color, opacity: 0 }));
  sprite.position.set(x, y, z);
  sprite.scale.setScalar(size);
  sprite.visible = false;
  group.add(sprite);
  halos.push({ sprite, areaIndex, phase: halos.length * 2.4, isAlwaysLit });
}

/** Updates the glows of a place; `night` says how much it is night, 0 to 1. */
export function updateHalos(areaIndex: number, night: number): void {
  const { time } = game;
  for (const halo of halos) {
    if (halo.areaIndex !== areaIndex) continue;
    const { sprite, phase, isAlwaysLit } = halo;
    const flicker = 0.06 * Math.sin(7 * time + phase) + 0.04 * Math.sin(13 * time + phase);
    sprite.material.opacity = (isAlwaysLit ? 1 : night) * (0.62 + flicker);
    sprite.visible = sprite.material.opacity > 0.01;
  }
}
