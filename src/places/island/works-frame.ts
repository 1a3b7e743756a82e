import { ilha, obra } from './island';

/** Animates what the repairs have added: the dinghy, the stove's fire and smoke, the cat. */
export function worksFrame(t: number): void {
  const { boat, fire, smoke, cat } = obra;
  const { stage } = ilha;
  if (boat && stage >= 3) {
    boat.position.y = 0.02 + 0.035 * Math.sin(1.3 * t);
    boat.rotation.z = 0.035 * Math.sin(1.1 * t);
    boat.rotation.x = 0.015 * Math.sin(0.9 * t + 1);
  }
  if (stage >= 4) {
    const width = 1 + 0.08 * Math.sin(17 * t);
    fire?.scale.set(width, 1 + 0.18 * Math.sin(11 * t) + 0.08 * Math.sin(23 * t), width);
    for (const { h, x, y, z, ph } of smoke) {
      const p = (0.22 * t + ph) % 1;
      h.position.set(x + 0.3 * p + 0.12 * Math.sin(5 * p + 9 * ph), y + 1.8 * p, z - 0.1 * p);
      h.scale.setScalar(0.35 + 0.9 * p);
      h.material.opacity = 0.42 * Math.sin(Math.PI * p);
    }
  }
  if (cat && stage >= 5) cat.scale.y = 1 + 0.03 * Math.sin(1.6 * t);
}
