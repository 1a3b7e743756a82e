import { over } from '../../engine/core/points';
import { pick } from '../../engine/core/random';
import { burst } from '../../engine/effects/particles';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { AREA, areaAt } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { ilhaBauAberto } from '../../places/island/island';
import { falaGuest } from '../../places/neighbours/tonico';
import type { Speaker } from '../../places/speech/lines';
import { falaSay, falaSeq, hearsOut } from '../../places/speech/say';
import { missaoAviso } from '../../places/story/finished';
import { hear, heard } from '../../places/story/heard';
import { campEvento, missaoFeita, story } from '../../places/story/mission';
import { campDef, campOfertaDe, campStep, STEP_KINDS } from '../chain/chain';
import { campPasso } from '../chain/course';
import { toCove } from '../chain/signs';
import { campOferta, campRecebe } from '../chain/talk';
import { campRedeUsa } from './crab-net';
import { campIlhaSpk, coveTonico, saysSoon } from './tonico-away';

// The story's events in the hidden cove and on grandfather's island.

STEP_KINDS.seguir = {
  sign: ({ text }) => toCove(text),
  done: () => areaAt(player.pos) === AREA.cais,
};
STEP_KINDS.barco = {
  sign: ({ text }) =>
    hereArea() === AREA.cais
      ? { text }
      : toCove('Volte ao cais escondido: a porta de musgo atrás do sítio do Tonico'),
  done: () => areaAt(player.pos) === AREA.ilha,
};
STEP_KINDS.bau = {
  sign: ({ text }) =>
    hereArea() === AREA.ilha
      ? { text }
      : toCove('Volte à ilha: porta de musgo atrás do sítio do Tonico, depois o barco'),
  done: () => areaAt(player.pos) === AREA.ilha,
};

/** The current step of the first journey to the island, or -1. */
const journey = () => (story.missao?.id === 'ilha' ? story.missao.step : -1);

const EVENTS: Record<string, () => boolean> = {
  tonico_ilha: () => {
    campIlhaTalk();
    return true;
  },
  rede_ilha: () => {
    campRedeUsa();
    return true;
  },
  chegou_cais: () => {
    const step = journey();
    if (step === 0) campPasso();
    if (step === 0 || step === 1) saysSoon(0.7, coveTonico, 'ilha_barco');
    return false;
  },
  barco_cais: () => {
    if (journey() >= 1 || missaoFeita('ilha')) return false;
    toast('O barco do vovô… só o Tonico sabe pilotar.');
    return true;
  },
  chegou_ilha: () => {
    if (journey() !== 1) return false;
    campPasso();
    saysSoon(0.9, campIlhaSpk, 'ilha_chegou');
    return false;
  },
  bau_ilha: () => {
    if (journey() === 2) openChest();
    else if (missaoFeita('ilha')) toast('O baú do vovô já está vazio.');
    else toast('Um baú velho e pesado. Melhor abrir com o Tonico por perto.');
    return true;
  },
};
campEvento.answer((event) => (Object.hasOwn(EVENTS, event) ? !!EVENTS[event]?.() : false));

function openChest() {
  ilhaBauAberto(true);
  burst(over(player.pos, 1), 0xffd27a, 30, 3.5, 4.5, 0.9, 1.2);
  missaoAviso('O tesouro do vovô', 'Moedas antigas e pepitas de ouro');
  campPasso();
  saysSoon(1.2, campIlhaSpk, 'ilha_bau');
}

/** Talks with Tonico on the island: he takes goods, offers the next repair, or chats. */
function campIlhaTalk(): void {
  const w = campIlhaSpk();
  if (!w || falaGuest() || hearsOut(w)) return;
  const step = campStep();
  const news = islandNews();
  if (step?.who === 'tonico_ilha') campRecebe(w, step, 'ja_tem');
  else if (step?.kind === 'obra') falaSay(w, 'rep_obra');
  else if (campDef()) falaSay(w, 'ilha_papo2');
  else if (news) news(w);
  else falaSay(w, pick(['ilha_papo2', missaoFeita('reparo5') ? 'rede_vila' : 'ilha_papo']));
}

/** What Tonico tells the player on the island between missions: the next repair, or, once, how the net is used. */
export function islandNews(): ((w: Speaker) => void) | null {
  if (campDef()) return null;
  const offer = campOfertaDe('tonico_ilha');
  if (offer) return (w) => campOferta(w, offer);
  if (!missaoFeita('reparo5') || heard('redeExplica')) return null;
  return (w) => {
    hear('redeExplica');
    falaSeq(w, ['rede_explica', 'rede_vila']);
  };
}
