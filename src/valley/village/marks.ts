import { have } from '../../farm/bag';
import { HEADS, type Mark } from '../../missions/marks/heads';
import { RINGS } from '../../missions/marks/rings';
import { campAreaAlvos } from '../../missions/marks/targets';
import { AREA } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { VALE_MORADORES, VV } from './residents';
import { vvLojaItens } from './shops';
import { requestOf, vvAlvo } from './story';
import { hasHeardLine } from './talk';

// Marks for the villager who has something for the player: over their head, on the minimap and on the ground.

function markOf(i: number): Mark | null {
  const ask = vvAlvo() === i ? requestOf(i) : null;
  if (!ask) return null;
  const items = Object.entries(ask.itens);
  const order = !!ask.pedido;
  const [first] = items;
  if (!first || (!ask.ready && !hasHeardLine(ask.line))) return { kind: '!', order };
  if (ask.ready) return { kind: 'ok', order };
  const sum = (of: (k: string, n: number) => number) =>
    items.reduce((all, [k, n]) => all + of(k, n), 0);
  const h = sum((k, n) => Math.min(n, have(k)));
  return { kind: 'espera', k: first[0], h, n: sum((_, n) => n), order };
}

VALE_MORADORES.forEach((_, i) => {
  HEADS[`vila:${i}`] = () => {
    const npc = hereArea() === AREA.vale ? VV.npcs[i] : undefined;
    return npc ? { at: npc, w: npc.talker, mark: markOf(i) } : null;
  };
});

campAreaAlvos.wrap((inner) => () => {
  const npc = hereArea() === AREA.vale ? VV.npcs[vvAlvo() ?? -1] : undefined;
  return npc ? [...inner(), { x: npc.x, z: npc.z, nome: npc.talker.nome }] : inner();
});

RINGS.vnpc = (i) => vvAlvo() === Number(i) || vvLojaItens(Number(i)).length > 0;
