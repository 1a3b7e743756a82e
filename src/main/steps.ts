/** Steps by their label, in the order in which they run. */
export type Steps = readonly (readonly [label: string, run: (dt: number) => void])[];

const told = new Set<string>();

/** Runs the steps one by one. What one of them throws is logged once, and the others go on. */
export function runAll(steps: Steps, dt: number): void {
  for (const [label, run] of steps) {
    try {
      run(dt);
    } catch (error) {
      if (!told.has(label)) console.error(`Falhou: ${label}`, error);
      told.add(label);
    }
  }
}
