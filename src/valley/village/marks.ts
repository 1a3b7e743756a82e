import { have } from '../../farm/bag';
import { HEAD_FINDERS, type Mark } from '../../missions/marks/heads';
import { RING_CONDITIONS } from '../../missions/marks/rings';
import { campAreaAlvos } from '../../missions/marks/targets';
import { AREA } from '../../places/inner/areas';
import { currentArea } from '../../places/inner/walk';
import { VALE_MORADORES, VV } from './residents';
import { vvLojaItens } from './shops';
import { requestOf, vvAlvo } from './story';
import { hasHeardLine } from './talk';

// Marks for the villager who has something for the player: over their head, on the minimap and on the ground.

function residentMark(i: number): Mark | null {
  const request = vvAlvo() === i ? requestOf(i) : null;
  if (!request) return null;
  const items = Object.entries(request.items);
  const isOrder = !!request.order;
  const [first] = items;
  if (!first || (!request.isReady && !hasHeardLine(request.line)))
    return { kind: '!', order: isOrder };
  if (request.isReady) return { kind: 'ok', order: isOrder };
  const sumOf = (getCount: (k: string, n: number) => number) =>
    items.reduce((total, [k, n]) => total + getCount(k, n), 0);
  const ownedCount = sumOf((k, n) => Math.min(n, have(k)));
  return {
    kind: 'espera',
    item: first[0],
    ownedCount,
    neededCount: sumOf((_, n) => n),
    order: isOrder,
  };
}

VALE_MORADORES.forEach((_, i) => {
  HEAD_FINDERS[`vila:${i}`] = () => {
    const npc = currentArea() === AREA.vale ? VV.npcs[i] : undefined;
    return npc ? { position: npc, speaker: npc.talker, mark: residentMark(i) } : null;
  };
});

campAreaAlvos.wrap((inner) => () => {
  const npc = currentArea() === AREA.vale ? VV.npcs[vvAlvo() ?? -1] : undefined;
  return npc ? [...inner(), { x: npc.x, z: npc.z, name: npc.talker.name }] : inner();
});

RING_CONDITIONS.vnpc = (i) => vvAlvo() === Number(i) || vvLojaItens(Number(i)).length > 0;
