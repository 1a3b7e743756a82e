export const clamp = (v: number, a: number, b: number) => Math.max(a, Math.min(v, b));

export const lerp = (a: number, b: number, t: number) => a + (b - a) * t;

/** The share of the way to a goal that this frame covers, whatever the frame rate. */
export const damp = (k: number, dt: number) => 1 - Math.exp(-k * dt);

export const easeOut = (t: number) => 1 - (1 - t) ** 3;

export const easeInOut = (t: number) => (t < 0.5 ? 4 * t ** 3 : 1 - (-2 * t + 2) ** 3 / 2);

/** The signed shortest turn from a to b, in (-π, π]. */
export const angDiff = (a: number, b: number) => Math.atan2(Math.sin(b - a), Math.cos(b - a));

export const lerpAngle = (a: number, b: number, t: number) => a + angDiff(a, b) * t;
