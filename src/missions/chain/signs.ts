import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { listPt } from '../../engine/core/texts';
import { inside } from '../../farm/player';
import { AREA } from '../../places/inner/areas';
import { currentAreaIndex } from '../../places/inner/walk';
import { MINE } from '../../places/mine/entrance';
import { firstMissionState } from '../../places/neighbours/tonico';
import { PORTO_LOOKS, porto } from '../../places/port/port';
import {
  campPendente,
  type MissionPlacard,
  missaoPasso,
  playerMissions,
} from '../../places/story/mission';
import { npcPos } from '../../places/story/old-door';
import { campFaltaMinerio } from '../marks/targets';
import {
  campConta,
  campHas,
  campOfertaDe,
  campStep,
  type MissionStep,
  OFFER_SIGNS,
  RECEIVER_SIGNS,
  STEP_KINDS,
} from './chain';

/** Position in front of the moss door, which leads to the hidden cove. */
export const campDoorPos = hook((): Pos | null => null);

const SEEK_MARK_TEXT = ' · procure o ! em cima dele';

const signToTonico = (text: string): MissionPlacard => ({
  text,
  destination: npcPos('tonico'),
  label: 'Tonico',
});
export const signToCove = (text: string): MissionPlacard => ({
  text,
  destination: campDoorPos(),
  label: 'Porta do cais',
});
/** In the port the player looks for the mark over the person's head; elsewhere the sign leads to Tonico's boat. */
const signToPort = (text: string): MissionPlacard =>
  currentAreaIndex() === AREA.porto
    ? { text: text + SEEK_MARK_TEXT }
    : { text, destination: porto.boatPos ?? npcPos('tonico'), label: 'Barco para o porto' };
/** On the island itself the sign needs no destination. */
const signToIsland = (text: string): MissionPlacard =>
  currentAreaIndex() === AREA.ilha ? { text } : signToCove(text);

RECEIVER_SIGNS.tonico = signToTonico;
RECEIVER_SIGNS.tonico_ilha = signToIsland;
for (const personIndex of PORTO_LOOKS.keys()) RECEIVER_SIGNS[`porto:${personIndex}`] = signToPort;

const textWithCounts = ({ text, items }: MissionStep) =>
  items ? `${text} (${campConta(items)})` : text;

// "entregar": the player brings goods to somebody
STEP_KINDS.entregar = {
  createSign: (step) => {
    const text = textWithCounts(step);
    // without the goods there is no point in walking to the receiver yet
    return {
      ...(RECEIVER_SIGNS[step.recipient ?? '']?.(text) ?? { text }),
      areItemsMissing: !campHas(step.items),
    };
  },
  // the step ends only after the goods have been handed over, which sets `pago`
  isDone: (step) => !step.items || !!playerMissions.missao?.flags.pago,
};

/** If ore is missing, returns a sign to the mine instead. Inside the mine, the veins themselves are marked. */
function addMineDetour(placard: MissionPlacard): MissionPlacard {
  const missingOreNames = listPt(Object.keys(campFaltaMinerio()));
  if (!missingOreNames || inside.inMine) return placard;
  return {
    text: `${placard.text} · falta ${missingOreNames}: busque na mina`,
    destination: { x: MINE.x, z: MINE.z + 1.6 },
    label: `Mina · ${missingOreNames}`,
  };
}

missaoPasso.wrap((inner) => () => {
  const step = campStep();
  return step
    ? addMineDetour(STEP_KINDS[step.kind]?.createSign(step) ?? { text: step.text })
    : inner();
});

OFFER_SIGNS.tonico = () => signToTonico('O Tonico tem um serviço para você');
OFFER_SIGNS.tonico_ilha = () => signToIsland('O Tonico tem um serviço na ilha');
OFFER_SIGNS['porto:0'] = () => signToPort('O Capitão Bento quer falar com você, no porto');

campPendente.answer(() => {
  const giver = firstMissionState() === 'oferta' ? 'tonico' : campOfertaDe()?.giver;
  return OFFER_SIGNS[giver ?? '']?.() ?? null;
});
