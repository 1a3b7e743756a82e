import { deliveryMark, MARKED_PERSON_FINDERS, type Mark } from '../../missions/marks/heads';
import { RING_CONDITIONS } from '../../missions/marks/rings';
import { campAreaAlvos } from '../../missions/marks/targets';
import { AREA } from '../../places/inner/areas';
import { currentAreaIndex } from '../../places/inner/walk';
import { VALE_MORADORES, VV } from './residents';
import { vvLojaItens } from './shops';
import { villageRequest, vvAlvo } from './story';
import { hasHeardLine } from './talk';

// Marks for the villager who has something for the player: over their head, on the minimap and on the ground.

function residentMark(residentIndex: number): Mark | null {
  const request = vvAlvo() === residentIndex ? villageRequest() : null;
  if (!request) return null;
  const { items, order, canFinish, line } = request;
  const isDeliveryKnown = Object.keys(items).length > 0 && (canFinish || hasHeardLine(line));
  return { ...(isDeliveryKnown ? deliveryMark(items) : { kind: '!' }), isOrder: !!order };
}

VALE_MORADORES.forEach((_, i) => {
  MARKED_PERSON_FINDERS[`vila:${i}`] = () => {
    const resident = currentAreaIndex() === AREA.vale ? VV.residents[i] : undefined;
    return resident
      ? { position: resident, speaker: resident.speaker, mark: residentMark(i) }
      : null;
  };
});

campAreaAlvos.wrap((inner) => () => {
  const resident = currentAreaIndex() === AREA.vale ? VV.residents[vvAlvo() ?? -1] : undefined;
  return resident
    ? [...inner(), { x: resident.x, z: resident.z, name: resident.speaker.name }]
    : inner();
});

RING_CONDITIONS.vnpc = (i) => vvAlvo() === Number(i) || vvLojaItens(Number(i)).length > 0;
