/** Steps by their label, in the order in which they run. */
export type Steps = readonly (readonly [label: string, run: (dt: number) => void])[];

const told = new Set<string>();

/** Runs one step alone: what it throws is logged once, and the rest of the game goes on. */
export function guard(label: string, run: (dt: number) => void, dt = 0): boolean {
  try {
    run(dt);
    return true;
  } catch (error) {
    if (!told.has(label)) console.error(`Falhou: ${label}`, error);
    told.add(label);
    return false;
  }
}

export function runAll(steps: Steps, dt: number): void {
  for (const [label, run] of steps) guard(label, run, dt);
}
