import type { PATHS } from './places';

/** Metres from a point to the nearest of the segments, at most 99. */
export function pathDist(x: number, z: number, segs: typeof PATHS): number {
  let nearest = 99;
  for (const [ax, az, bx, bz] of segs) {
    const dx = bx - ax;
    const dz = bz - az;
    const along = ((x - ax) * dx + (z - az) * dz) / (dx * dx + dz * dz || 1);
    const t = Math.max(0, Math.min(1, along));
    nearest = Math.min(nearest, Math.hypot(x - ax - dx * t, z - az - dz * t));
  }
  return nearest;
}
