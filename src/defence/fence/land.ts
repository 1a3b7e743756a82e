import { later } from '../../engine/core/later';
import { CELL, cellOf, owned } from '../../engine/world/land';
import { toast } from '../../farm/page';
import { landJoins } from '../../shell/land-panel';
import { fence } from './fence';
import { fenceKey } from './piece';

/**
 * Before a cell joins the farm: the fence between the two is given up, and what was better there
 * than a plain one goes to the far side of the new land. How many pieces moved.
 */
export function fenceLandMove(cell: string): number {
  const { lv, gates, open } = fence;
  let moved = 0;
  for (const { kind, id, key, tier, built, x, z, nx, nz } of [...fence.secs, ...fence.doors]) {
    if (cellOf(x + nx, z + nz) !== cell) continue;
    lv.delete(id);
    gates.delete(key);
    const stood = open.delete(key);
    const gate = kind === 'gate' && built;
    const far = { x: x + CELL * nx, z: z + CELL * nz };
    // beyond may be the farm's own land already
    if ((tier === 1 && !gate) || owned.has(cellOf(far.x + nx, far.z + nz))) continue;
    const there = fenceKey(far.x, far.z);
    if (tier > 1) lv.set(`${id[0]}${there}`, tier);
    if (gate) gates.add(there);
    if (stood) open.add(there);
    moved++;
  }
  return moved;
}

landJoins.after((_, cell) => {
  if (!fenceLandMove(cell)) return;
  later(1.8, () => toast('A cerca melhorada foi junto para o lado de fora do terreno novo.'));
});
