import { pointAbove } from '../../engine/core/points';
import { pick } from '../../engine/core/random';
import { burst } from '../../engine/effects/particles';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { AREA, areaIndexAt } from '../../places/inner/areas';
import { currentAreaIndex } from '../../places/inner/walk';
import { ilhaBauAberto } from '../../places/island/island';
import { falaGuest } from '../../places/neighbours/tonico';
import type { Speaker } from '../../places/speech/lines';
import { falaSay, falaSeq, refuseTalkIfBusy } from '../../places/speech/say';
import { showMissionBanner } from '../../places/story/finished';
import { hasHeardStory, markStoryHeard } from '../../places/story/heard-stories';
import { campEvento, isMissionDone, playerMissions } from '../../places/story/mission';
import { campDef, campOfertaDe, campStep, STEP_KINDS } from '../chain/chain';
import { campPasso } from '../chain/progress';
import { signToCove } from '../chain/signs';
import { campOferta, receiveGoods } from '../chain/talk';
import { campRedeUsa } from './crab-net';
import { campIlhaSpk, coveTonicoSpeaker, sayLater } from './tonico-away';

// The story's events in the hidden cove and on the island of Tonico's grandfather.

// the steps of the first journey: follow Tonico to the cove ("seguir"), sail to the island, open the chest ("bau")
STEP_KINDS.seguir = {
  createSign: ({ text }) => signToCove(text),
  isDone: () => areaIndexAt(player.pos) === AREA.cais,
  endsByItself: true,
};
STEP_KINDS.barco = {
  createSign: ({ text }) =>
    currentAreaIndex() === AREA.cais
      ? { text }
      : signToCove('Volte ao cais escondido: a porta de musgo atrás do sítio do Tonico'),
  isDone: () => areaIndexAt(player.pos) === AREA.ilha,
  endsByItself: true,
};
STEP_KINDS.bau = {
  createSign: ({ text }) =>
    currentAreaIndex() === AREA.ilha
      ? { text }
      : signToCove('Volte à ilha: porta de musgo atrás do sítio do Tonico, depois o barco'),
  isDone: () => areaIndexAt(player.pos) === AREA.ilha,
};

/** Index of the current step in the mission "ilha", the first journey to the island; -1 outside that mission. */
const journeyStepIndex = () =>
  playerMissions.missao?.id === 'ilha' ? playerMissions.missao.step : -1;

/**
 * What the story does when the player arrives in the cove or on the island ("chegou"), or uses something there. A
 * handler returns true to prevent what usually happens then: for example, the boat doesn't leave.
 */
const STORY_EVENT_HANDLERS: Record<string, () => boolean> = {
  tonico_ilha: () => {
    campIlhaTalk();
    return true;
  },
  rede_ilha: () => {
    campRedeUsa();
    return true;
  },
  chegou_cais: () => {
    if ([0, 1].includes(journeyStepIndex())) sayLater(0.7, coveTonicoSpeaker, 'ilha_barco');
    return false;
  },
  barco_cais: () => {
    if (journeyStepIndex() >= 1 || isMissionDone('ilha')) return false;
    toast('O barco do vovô… só o Tonico sabe pilotar.');
    return true;
  },
  chegou_ilha: () => {
    if (journeyStepIndex() === 1) sayLater(0.9, campIlhaSpk, 'ilha_chegou');
    return false;
  },
  bau_ilha: () => {
    if (journeyStepIndex() === 2) openChest();
    else if (isMissionDone('ilha')) toast('O baú do vovô já está vazio.');
    else toast('Um baú velho e pesado. Melhor abrir com o Tonico por perto.');
    return true;
  },
};
campEvento.answer((event) =>
  Object.hasOwn(STORY_EVENT_HANDLERS, event) ? !!STORY_EVENT_HANDLERS[event]?.() : false,
);

function openChest() {
  ilhaBauAberto(true);
  burst(pointAbove(player.pos, 1), 0xffd27a, 30, 3.5, 4.5, 0.9, 1.2);
  showMissionBanner('O tesouro do vovô', 'Moedas antigas e pepitas de ouro');
  campPasso();
  sayLater(1.2, campIlhaSpk, 'ilha_bau');
}

/** Talks with Tonico on the island: he takes goods, offers the next repair, or chats. */
function campIlhaTalk(): void {
  const speaker = campIlhaSpk();
  if (!speaker || falaGuest() || refuseTalkIfBusy(speaker)) return;
  const step = campStep();
  const tellNews = findIslandNews();
  if (step?.recipient === 'tonico_ilha') receiveGoods(speaker, step, 'ja_tem');
  else if (step?.kind === 'obra') falaSay(speaker, 'rep_obra');
  else if (campDef()) falaSay(speaker, 'ilha_papo2');
  else if (tellNews) tellNews(speaker);
  else falaSay(speaker, pick(['ilha_papo2', isMissionDone('reparo5') ? 'rede_vila' : 'ilha_papo']));
}

/**
 * Returns a function that lets Tonico tell his news on the island. He offers the next repair. After the last one, he
 * explains once how the fishing net is used. Returns null if he has no news, or while a mission is running.
 */
export function findIslandNews(): ((speaker: Speaker) => void) | null {
  if (campDef()) return null;
  const offer = campOfertaDe('tonico_ilha');
  if (offer) return (speaker) => campOferta(speaker, offer);
  if (!isMissionDone('reparo5') || hasHeardStory('redeExplica')) return null;
  return (speaker) => {
    markStoryHeard('redeExplica');
    falaSeq(speaker, ['rede_explica', 'rede_vila']);
  };
}
