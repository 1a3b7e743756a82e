/*
 * Poses the repaired objects from the absolute time instead of adding up small changes, so a
 * skipped frame leaves no drift. The repair count in `ilha` decides which motions run, and `obra`
 * supplies the objects.
 */
import { ilha, obra } from './island';

/** Animates what the repairs of grandfather's island have added: the dinghy, the stove's fire and smoke, the cat. */
export function worksFrame(time: number): void {
  const { boat, fire, smoke, cat } = obra;
  const { stage: repairCount } = ilha;
  if (boat && repairCount >= 3) {
    boat.position.y = 0.02 + 0.035 * Math.sin(1.3 * time);
    boat.rotation.z = 0.035 * Math.sin(1.1 * time);
    boat.rotation.x = 0.015 * Math.sin(0.9 * time + 1);
  }
  if (repairCount >= 4) {
    const flameScale = 1 + 0.08 * Math.sin(17 * time);
    fire?.scale.set(
      flameScale,
      1 + 0.18 * Math.sin(11 * time) + 0.08 * Math.sin(23 * time),
      flameScale,
    );
    for (const { sprite, x, y, z, phase } of smoke) {
      // The cycle lasts 1 / 0.22, about 4.5 seconds. At time 10 with phase 0.5, 2.7 % 1 gives 0.7.
      const progress = (0.22 * time + phase) % 1;
      sprite.position.set(
        x + 0.3 * progress + 0.12 * Math.sin(5 * progress + 9 * phase),
        y + 1.8 * progress,
        z - 0.1 * progress,
      );
      sprite.scale.setScalar(0.35 + 0.9 * progress);
      // Opacity is 0 at both ends of the cycle, which hides the jump back to the start.
      sprite.material.opacity = 0.42 * Math.sin(Math.PI * progress);
    }
  }
  if (cat && repairCount >= 5) cat.scale.y = 1 + 0.03 * Math.sin(1.6 * time);
}
