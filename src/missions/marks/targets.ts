import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { everySeconds, STEPS } from '../../engine/core/steps';
import { listPt } from '../../engine/core/texts';
import { have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { player } from '../../farm/player';
import { AREA, AREAS, toInnerWorld } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { groundOf } from '../../places/inner/world';
import { ilha } from '../../places/island/island';
import { ORE, ores } from '../../places/mine/veins';
import { porto } from '../../places/port/port';
import { setEdgeArrow } from '../../shell/edge-arrow';
import { campOfertaDe, campStep } from '../chain/chain';
import { campPortoTem } from '../chain/port-people';
import { castsLeft, isNetInWater } from '../island/crab-net';
import { canFinishOrder, goodsOrders } from '../orders/asks';

/** A person or thing that the player is looking for in the current place. */
export interface AreaTarget extends Pos {
  /** Name on the arrow. The position is in metres of the inner world. */
  nome: string;
}

/**
 * What the player is looking for in the current place. The minimap shows it, and an arrow at the edge of the screen.
 */
export const campAreaAlvos = hook((): AreaTarget[] => {
  const area = hereArea();
  if (area === AREA.porto) return portTargets();
  if (area === AREA.cais || area === AREA.ilha) return islandTargets(area);
  return campNaMina() ? mineTargets() : [];
});

const portTargets = () =>
  porto.npcs.flatMap(({ d, x, z }, i) =>
    campPortoTem(i) || canFinishOrder(i)
      ? [{ ...toInnerWorld(AREA.porto, x, z), nome: d.name }]
      : [],
  );

function islandTargets(area: number): AreaTarget[] {
  const step = campStep();
  const { tonicoCais, tonicoIlha, bau, redePos } = ilha;
  const all: AreaTarget[] = [];
  const add = (nome: string, { x, z }: Pos) => void all.push({ x, z, nome });
  if (area === AREA.cais) {
    if (step?.kind === 'barco' && tonicoCais) add('Barco do vovô', tonicoCais);
    return all;
  }
  const { x = 0, z = 0 } = bau?.group.position ?? {};
  if (step?.kind === 'bau') add('Baú do vovô', toInnerWorld(area, x, z));
  const called = step?.who === 'tonico_ilha' || campOfertaDe('tonico_ilha');
  if (called && tonicoIlha) add('Tonico', tonicoIlha);
  if (castsLeft() > 0 && !isNetInWater()) add('Rede de pesca', redePos);
  return all;
}

// --- missing ore ---

/** Amount of each ore that the current step still needs; with `withOrders`, the port's accepted orders count, too. */
export function campFaltaMinerio(withOrders = false): Record<string, number> {
  const asked = Object.entries(campStep()?.items ?? {});
  if (withOrders) for (const { k, n } of goodsOrders()) asked.push([k, n]);
  const missing: Record<string, number> = {};
  for (const [k, n] of asked) {
    const less = n - have(k);
    if (less > 0 && k !== 'pedra' && Object.hasOwn(ORE, k)) {
      missing[k] = Math.max(less, missing[k] ?? 0);
    }
  }
  return missing;
}

/** True if the player is on a floor of the mine that has ore. */
export function campNaMina(): boolean {
  const area = hereArea();
  return area >= 0 && !AREAS[area]?.open && ores.some((o) => o.a === area);
}

function mineTargets(): AreaTarget[] {
  const area = hereArea();
  const missing = campFaltaMinerio(true);
  const wanted = ores.filter(({ kind }) => Object.hasOwn(missing, kind));
  const { x, z } = player.pos;
  const [vein] = wanted
    .filter((o) => o.a === area && o.stage === 'ore')
    .sort((p, q) => Math.hypot(p.x - x, p.z - z) - Math.hypot(q.x - x, q.z - z));
  if (vein) return [{ x: vein.x, z: vein.z, nome: itemName(vein.kind) }];
  const elsewhere = (deeper: boolean) => [
    ...new Set(wanted.filter((o) => (deeper ? o.a > area : o.a < area)).map(({ kind }) => kind)),
  ];
  const stairs = (id: string) => groundOf(area).spots.find((spot) => spot.id === id);
  for (const [kinds, way, nome] of [
    [elsewhere(true), stairs('descer'), (k: string) => `Descer: ${k} mais fundo`],
    [elsewhere(false), stairs('saida'), (k: string) => `Subir: ${k} lá em cima`],
  ] as const) {
    if (kinds.length && way) return [{ x: way.x, z: way.z, nome: nome(listPt(kinds)) }];
  }
  return [];
}

// --- arrow at the edge of the screen ---

/** Distance in metres below which the arrow is hidden. */
const MIN_ARROW_DISTANCE = 4;
/** Seconds between two updates of the arrow. */
const UPDATE_INTERVAL = 0.25;

STEPS.alvos = everySeconds(UPDATE_INTERVAL, () => {
  const { x, z } = player.pos;
  const far = (t: AreaTarget) => Math.hypot(t.x - x, t.z - z);
  const [next] =
    game.state === 'playing' ? campAreaAlvos().sort((area, b) => far(area) - far(b)) : [];
  const shown = next && far(next) > MIN_ARROW_DISTANCE ? next : null;
  setEdgeArrow('alvo', shown, 'goal', shown ? `${shown.nome} · ${Math.round(far(shown))} m` : '');
});
STEPS.alvos.visit = 'home';
