import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { listPt } from '../../engine/core/texts';
import { have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { player } from '../../farm/player';
import { AREA, AREAS, areaToWorld } from '../../places/inner/areas';
import { currentAreaIndex } from '../../places/inner/walk';
import { contentsOfArea } from '../../places/inner/world';
import { ilha } from '../../places/island/island';
import { ORE, ores } from '../../places/mine/veins';
import { porto } from '../../places/port/port';
import { setEdgeArrow } from '../../shell/edge-arrow';
import { campOfertaDe, campStep } from '../chain/chain';
import { campPortoTem } from '../chain/port-people';
import { castsLeft, isNetInWater } from '../island/crab-net';
import { canFinishOrder, goodsOrders } from '../orders/current-orders';

/**
 * A person or thing that the player is looking for in the current place. Its position is in the coordinates of the
 * inner world, which contains all places other than the farm.
 */
export interface AreaTarget extends Pos {
  /** Name shown on the arrow. */
  name: string;
}

/**
 * What the player is looking for in the current place. The minimap shows it, and an arrow at the edge of the screen.
 */
export const campAreaAlvos = hook((): AreaTarget[] => {
  const areaIndex = currentAreaIndex();
  if (areaIndex === AREA.porto) return portTargets();
  if (areaIndex === AREA.cais || areaIndex === AREA.ilha) return islandTargets(areaIndex);
  return campNaMina() ? mineTargets() : [];
});

const portTargets = () =>
  porto.people.flatMap(({ def, x, z }, personIndex) =>
    campPortoTem(personIndex) || canFinishOrder(personIndex)
      ? [{ ...areaToWorld(AREA.porto, x, z), name: def.name }]
      : [],
  );

function islandTargets(areaIndex: number): AreaTarget[] {
  const step = campStep();
  const { coveTonico, islandTonico, chest, castingPos } = ilha;
  const targets: AreaTarget[] = [];
  const add = (name: string, { x, z }: Pos) => void targets.push({ x, z, name });
  if (areaIndex === AREA.cais) {
    if (step?.kind === 'barco' && coveTonico) add('Barco do vovô', coveTonico);
    return targets;
  }
  const { x = 0, z = 0 } = chest?.group.position ?? {};
  if (step?.kind === 'bau') add('Baú do vovô', areaToWorld(areaIndex, x, z));
  const isExpected = step?.recipient === 'tonico_ilha' || campOfertaDe('tonico_ilha');
  if (isExpected && islandTonico) add('Tonico', islandTonico);
  if (castsLeft() > 0 && !isNetInWater()) add('Rede de pesca', castingPos);
  return targets;
}

// --- missing ore ---

/**
 * Returns how much of each ore the player still lacks for the current mission step and, with `withOrders`, for accepted
 * orders from the port. If several of them need the same ore, the largest need counts, not the sum.
 */
export function campFaltaMinerio(withOrders = false): Record<string, number> {
  const wantedItems = Object.entries(campStep()?.items ?? {});
  if (withOrders) for (const { item, count } of goodsOrders()) wantedItems.push([item, count]);
  const missingOres: Record<string, number> = {};
  for (const [item, count] of wantedItems) {
    const missingCount = count - have(item);
    if (missingCount > 0 && item !== 'pedra' && Object.hasOwn(ORE, item)) {
      missingOres[item] = Math.max(missingCount, missingOres[item] ?? 0);
    }
  }
  return missingOres;
}

/** True if the player is on a floor of the mine that has ore. */
export function campNaMina(): boolean {
  const areaIndex = currentAreaIndex();
  return (
    areaIndex >= 0 && !AREAS[areaIndex]?.open && ores.some((vein) => vein.areaIndex === areaIndex)
  );
}

function mineTargets(): AreaTarget[] {
  const areaIndex = currentAreaIndex();
  const missingOres = campFaltaMinerio(true);
  const wantedVeins = ores.filter(({ kind }) => Object.hasOwn(missingOres, kind));
  const { x, z } = player.pos;
  const [vein] = wantedVeins
    .filter((o) => o.areaIndex === areaIndex && o.stage === 'ore')
    .sort((a, b) => Math.hypot(a.x - x, a.z - z) - Math.hypot(b.x - x, b.z - z));
  if (vein) return [{ x: vein.x, z: vein.z, name: itemName(vein.kind) }];
  const oresElsewhere = (isDeeper: boolean) => [
    ...new Set(
      wantedVeins
        .filter((o) => (isDeeper ? o.areaIndex > areaIndex : o.areaIndex < areaIndex))
        .map(({ kind }) => kind),
    ),
  ];
  const findStairs = (id: string) => contentsOfArea(areaIndex).spots.find((spot) => spot.id === id);
  for (const [oreKinds, stairsSpot, createName] of [
    [oresElsewhere(true), findStairs('descer'), (k: string) => `Descer: ${k} mais fundo`],
    [oresElsewhere(false), findStairs('saida'), (k: string) => `Subir: ${k} lá em cima`],
  ] as const) {
    if (oreKinds.length && stairsSpot)
      return [{ x: stairsSpot.x, z: stairsSpot.z, name: createName(listPt(oreKinds)) }];
  }
  return [];
}

// --- arrow at the edge of the screen ---

/** The arrow is hidden if its target is nearer than this, in metres. */
const MIN_ARROW_DISTANCE = 4;
/** Seconds between two updates of the arrow. */
const UPDATE_INTERVAL = 0.25;

FRAME_STEPS.alvos = everySeconds(UPDATE_INTERVAL, () => {
  const { x, z } = player.pos;
  const distanceTo = (areaTarget: AreaTarget) => Math.hypot(areaTarget.x - x, areaTarget.z - z);
  const [nearestTarget] =
    game.state === 'playing' ? campAreaAlvos().sort((a, b) => distanceTo(a) - distanceTo(b)) : [];
  const arrowTarget =
    nearestTarget && distanceTo(nearestTarget) > MIN_ARROW_DISTANCE ? nearestTarget : null;
  setEdgeArrow(
    'alvo',
    arrowTarget,
    'goal',
    arrowTarget ? `${arrowTarget.name} · ${Math.round(distanceTo(arrowTarget))} m` : '',
  );
});
