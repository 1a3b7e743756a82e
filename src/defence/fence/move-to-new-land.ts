import { runLater } from '../../engine/core/timers';
import { CELL, cellOf, owned } from '../../engine/world/land';
import { showNews } from '../../farm/news';
import { beforeLandIsAdded } from '../../shell/land-panel';
import { fence } from './fence';
import { fenceKey } from './piece';

/**
 * Moves upgrades and gates of the fence to the opposite side of a new cell of land, because the fence between the farm
 * and the cell will disappear. Must be called before the cell joins the farm. Returns the number of pieces moved.
 */
export function fenceLandMove(cell: string): number {
  const { tiersById, gates: gateKeys, open: openGateKeys } = fence;
  let movedCount = 0;
  for (const { kind, id, key, tier, built: isBuilt, x, z, outwardsX, outwardsZ } of [
    ...fence.boundaryPieces,
    ...fence.openings,
  ]) {
    if (cellOf(x + outwardsX, z + outwardsZ) !== cell) continue;
    tiersById.delete(id);
    gateKeys.delete(key);
    const wasOpen = openGateKeys.delete(key);
    const hasGate = kind === 'gate' && isBuilt;
    const opposite = { x: x + CELL * outwardsX, z: z + CELL * outwardsZ };
    // if the farm already owns the land beyond the opposite side, there will be no fence there
    if (
      (tier === 1 && !hasGate) ||
      owned.has(cellOf(opposite.x + outwardsX, opposite.z + outwardsZ))
    )
      continue;
    const oppositeKey = fenceKey(opposite.x, opposite.z);
    if (tier > 1) tiersById.set(`${id[0]}${oppositeKey}`, tier);
    if (hasGate) gateKeys.add(oppositeKey);
    if (wasOpen) openGateKeys.add(oppositeKey);
    movedCount++;
  }
  return movedCount;
}

beforeLandIsAdded.after((_, cell) => {
  if (!fenceLandMove(cell)) return;
  runLater(1.8, () => showNews('A cerca melhorada foi junto para o lado de fora do terreno novo.'));
});
