import { nearest } from '../../../engine/core/maths';
import { rockAt } from '../../../engine/world/rocks';
import { type Spot, spots } from '../../../engine/world/spots';
import { treeAt } from '../../../engine/world/trees';
import type { Building } from '../../../farm/buildings';
import { footprint } from '../../../farm/catalogue';
import { player } from '../../../farm/player';
import { seemsOn, spotKind } from '../../../farm/use';
import { spotDist, toRect } from '../targets';

// Where the farmer stands, and what there is to do there.

/** So near, in metres, he stands at a thing. */
export const A_STEP = 1;

/** He stands at a building, on whichever side. */
export const isAt = (b: Building) =>
  toRect(player.pos, footprint(b.type, b.x, b.z, b.rot)) < A_STEP;

/** There is nothing to do there now. */
export function rests({ id }: Spot): boolean {
  const { kind, ref } = spotKind(id);
  return kind?.idle?.(ref) ?? false;
}

/** The thing on whose mark he seems to stand: best one at which there is something to do. */
export function atMark() {
  const far = (s: Spot) => (s.u && !s.semPerto && seemsOn(s.u) ? spotDist(s) : Infinity);
  return nearest(spots, (s) => (rests(s) ? Infinity : far(s))) ?? nearest(spots, far);
}

/** He stands at his own door: there he may flee from whoever haunts the farm. */
export const atDoor = () => atMark()?.id === 'casa';

/** What the tool in hand is for, within so many metres. */
export function workAt(within: number): string {
  const { tool, pos } = player;
  if (tool === 'machado' && treeAt(pos.x, pos.z, within)) return 'árvore';
  return tool === 'picareta' && rockAt(pos.x, pos.z, within) ? 'pedra' : '';
}
