import { runLater } from '../../engine/core/later';
import { CELL, cellOf, owned } from '../../engine/world/land';
import { toast } from '../../farm/page';
import { landJoins } from '../../shell/land-panel';
import { fence } from './fence';
import { fenceKey } from './piece';

/**
 * Called before a cell joins the farm, which removes the fence between the two. Moves upgrades and gates of that fence
 * to the opposite side of the new cell. Returns the number of pieces moved.
 */
export function fenceLandMove(cell: string): number {
  const { lv, gates, open } = fence;
  let moved = 0;
  for (const { kind, id, key, tier, built, x, z, nx, nz } of [...fence.secs, ...fence.doors]) {
    if (cellOf(x + nx, z + nz) !== cell) continue;
    lv.delete(id);
    gates.delete(key);
    const wasOpen = open.delete(key);
    const gate = kind === 'gate' && built;
    const opposite = { x: x + CELL * nx, z: z + CELL * nz };
    // the land on the opposite side may belong to the farm already
    if ((tier === 1 && !gate) || owned.has(cellOf(opposite.x + nx, opposite.z + nz))) continue;
    const there = fenceKey(opposite.x, opposite.z);
    if (tier > 1) lv.set(`${id[0]}${there}`, tier);
    if (gate) gates.add(there);
    if (wasOpen) open.add(there);
    moved++;
  }
  return moved;
}

landJoins.after((_, cell) => {
  if (!fenceLandMove(cell)) return;
  runLater(1.8, () => toast('A cerca melhorada foi junto para o lado de fora do terreno novo.'));
});
