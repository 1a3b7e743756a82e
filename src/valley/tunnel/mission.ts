import { html } from 'lit-html';
import { falta, fmtTime } from '../../engine/core/texts';
import { workOn } from '../../farm/building/works';
import { distanceToPlayer } from '../../farm/player';
import {
  addMission,
  campOfertaDe,
  campStep,
  OFFER_SIGNS,
  STEP_KINDS,
} from '../../missions/chain/chain';
import { campOferta } from '../../missions/chain/talk';
import { AREA } from '../../places/inner/areas';
import { currentAreaIndex } from '../../places/inner/walk';
import { findNeighbour, vizAsleep } from '../../places/neighbours/neighbours';
import { openViz } from '../../places/neighbours/panel';
import { falaGuest, hasTonicoNews, talkWithTonico } from '../../places/neighbours/tonico';
import { falaSay, falaSeq, refuseTalkIfBusy } from '../../places/speech/say';
import { hasHeardStory, markStoryHeard } from '../../places/story/heard-stories';
import { missionChanged } from '../../places/story/mission';
import { npcPos } from '../../places/story/old-door';
import { adaptTextToControls } from '../../shell/words';
import { VALE_TUNEL } from '../area';
import { tunel, tunnelTimeLeft, vvTunFrente } from './tunnel';
import './mission.words';

// The last mission in the chain of missions (see `missions/chain/chain.ts`). Tonico sends the player to Seu Zé, who
// knows about the tunnel.

addMission('tunel', {
  title: 'O túnel da montanha',
  giver: 'ze',
  after: 'reparo5',
  reward: { coins: 400, xp: 250 },
  offer: ['tun_of1', 'tun_of2', 'tun_of3'],
  repeatLine: 'tun_volta',
  acceptLine: 'tun_aceita',
  declineLine: 'tchau',
  offerText: html`O Seu Zé contou que, <b>depois da mina, no fim do mapa</b>, tem uma pedra enorme com um
    túnel. <b>Abra o túnel</b> e descubra o vale do outro lado!`,
  steps: [
    { kind: 'tunel_ir', text: 'Vá até a pedra grande depois da mina, no fim do mapa' },
    { kind: 'tunel_abrir', text: 'Abra o túnel: toque na pedra e comece a obra' },
    { kind: 'tunel_lino', text: 'Atravesse o túnel e fale com o Lino, na vila do vale' },
  ],
});

const signDestination = { destination: vvTunFrente, label: 'Pedra do túnel' };
/** Distance in metres at which the tunnel counts as found. */
const TUNNEL_FOUND_DISTANCE = 10;
STEP_KINDS.tunel_ir = {
  createSign: ({ text }) => ({ text, ...signDestination }),
  isDone: () => tunel.isOpen || distanceToPlayer(VALE_TUNEL) < TUNNEL_FOUND_DISTANCE,
  endsByItself: true,
};
STEP_KINDS.tunel_abrir = {
  createSign: ({ text }) => ({
    text: workOn('tunel')
      ? `Os construtores estão abrindo o túnel · ${falta(fmtTime(tunnelTimeLeft()))}`
      : adaptTextToControls(text),
    ...signDestination,
  }),
  isDone: () => tunel.isOpen,
  endsByItself: true,
};
STEP_KINDS.tunel_lino = {
  createSign: ({ text }) =>
    currentAreaIndex() === AREA.vale
      ? { text: `${text} · procure o ! em cima dele` }
      : { text, destination: vvTunFrente, label: 'Túnel do vale' },
};

/** True if the tunnel's mission may be offered to the player now. */
const isTunnelMissionNext = () => campOfertaDe()?.id === 'tunel';

// the mission sign first leads to Tonico, who sends the player to Seu Zé
OFFER_SIGNS.ze = () =>
  hasHeardStory('tunelTonico')
    ? {
        text: 'O Seu Zé tem uma história antiga para contar',
        destination: npcPos('ze'),
        label: 'Seu Zé',
      }
    : {
        text: 'O Tonico quer falar com você no sítio dele',
        destination: npcPos('tonico'),
        label: 'Tonico',
      };

// --- Tonico sends the player to Seu Zé ---

hasTonicoNews.wrap(
  (inner) => () => (isTunnelMissionNext() && !hasHeardStory('tunelTonico')) || inner(),
);
talkWithTonico.wrap((inner) => (speaker) => {
  if (!isTunnelMissionNext()) inner(speaker);
  else if (hasHeardStory('tunelTonico')) falaSay(speaker, 'tun_ton_lembra');
  else {
    markStoryHeard('tunelTonico');
    falaSeq(speaker, ['tun_ton1', 'tun_ton2']);
    missionChanged();
  }
});

// --- Seu Zé tells the legend ---

openViz.wrap((inner) => (id) => {
  const speaker = id === 'ze' && !falaGuest() && !vizAsleep() ? findNeighbour('ze') : null;
  if (speaker && refuseTalkIfBusy(speaker)) return;
  const offer = speaker && hasHeardStory('tunelTonico') ? campOfertaDe('ze') : null;
  if (speaker && offer) {
    campOferta(speaker, offer);
    return;
  }
  inner(id);
  // only now: his panel doesn't open while he speaks, and its greeting would interrupt him
  if (speaker && campStep()?.kind === 'tunel_ir')
    falaSay(speaker, 'tun_lembra', undefined, undefined, { bubble: false });
});
