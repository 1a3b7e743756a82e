import { have } from '../../farm/bag';
import { AREA, inWorld } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { porto } from '../../places/port/port';
import { campPortoTem } from '../chain/port-people';
import { type Mark, portMark } from '../marks/heads';
import { alsoWanted, campAreaAlvos } from '../marks/targets';
import { pedDeve, pedidoDe, pedKind, pedPronto } from './asks';
import { pedD } from './residents';

// Orders as the port shows them: over heads, on the small map, and on the way to the mine.

function orderMark(i: number): Mark | null {
  const kind = pedKind(i);
  const q = pedidoDe(i);
  if (kind === 'espera' && q?.t === 'trazer') {
    return { kind, order: true, k: q.k, h: Math.min(have(q.k), q.n), n: q.n };
  }
  if (kind === '✓') return { kind: 'ok', order: true };
  if (kind === '✉') return { kind: 'recado', order: true };
  return kind === '!' ? { kind, order: true } : null;
}
portMark.wrap((inner) => (i) => (pedDeve(i) ? orderMark(i) : null) ?? inner(i) ?? orderMark(i));

/** Those who can get now what was asked for. */
campAreaAlvos.wrap((inner) => () => {
  if (hereArea() !== AREA.porto) return inner();
  const ready = porto.ped.list.flatMap((q) => {
    const to = q.t === 'recado' ? q.to : q.i;
    const npc = porto.npcs[to];
    const waits = npc && q.st === 1 && pedPronto(q) && !campPortoTem(to);
    return waits ? [{ ...inWorld(AREA.porto, npc.x, npc.z), nome: pedD(to).nome }] : [];
  });
  return [...inner(), ...ready];
});

alsoWanted.wrap((inner) => () => [
  ...inner(),
  ...porto.ped.list.flatMap((q) => (q.st === 1 && q.t === 'trazer' ? [{ [q.k]: q.n }] : [])),
]);
