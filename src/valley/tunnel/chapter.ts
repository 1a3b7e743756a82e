import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { now } from '../../engine/core/later';
import { every, STEPS } from '../../engine/core/steps';
import { falta, fmtTime } from '../../engine/core/texts';
import { workOn } from '../../farm/building/works';
import { inside, toPlayer } from '../../farm/player';
import { addMission, campOfertaDe, campStep, OFFERS, STEP_KINDS } from '../../missions/chain/chain';
import { campPasso } from '../../missions/chain/course';
import { campOferta } from '../../missions/chain/talk';
import { AREA } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { siteOf, vizAsleep } from '../../places/neighbours/neighbours';
import { openViz } from '../../places/neighbours/panel';
import { falaGuest, tonicoConversa, tonicoTem } from '../../places/neighbours/tonico';
import { falaSay, falaSeq, hearsOut } from '../../places/speech/say';
import { hear, heard } from '../../places/story/heard';
import { missaoMudou } from '../../places/story/mission';
import { npcPos } from '../../places/story/old-door';
import { forHands } from '../../shell/words';
import { VALE_TUNEL } from '../area';
import { tunel, tunelFalta, vvTunFrente } from './tunnel';
import './chapter.words';

// The last mission of the chain: Tonico sends the player to Seu Zé, who knows about the tunnel.

addMission('tunel', {
  title: 'O túnel da montanha',
  giver: 'ze',
  after: 'reparo5',
  reward: { coins: 400, xp: 250 },
  offer: ['tun_of1', 'tun_of2', 'tun_of3'],
  volta: 'tun_volta',
  aceita: 'tun_aceita',
  recusa: 'tchau',
  card: html`O Seu Zé contou que, <b>depois da mina, no fim do mapa</b>, tem uma pedra enorme com um
    túnel. <b>Abra o túnel</b> e descubra o vale do outro lado!`,
  steps: [
    { kind: 'tunel_ir', text: 'Vá até a pedra grande depois da mina, no fim do mapa' },
    { kind: 'tunel_abrir', text: 'Abra o túnel: toque na pedra e comece a obra' },
    { kind: 'tunel_lino', text: 'Atravesse o túnel e fale com o Lino, na vila do vale' },
  ],
});

const toStone = { to: vvTunFrente, label: 'Pedra do túnel' };
STEP_KINDS.tunel_ir = { sign: ({ text }) => ({ text, ...toStone }) };
STEP_KINDS.tunel_abrir = {
  sign: ({ text }) => ({
    text: workOn('tunel')
      ? `Os construtores estão abrindo o túnel · ${falta(fmtTime(tunelFalta()))}`
      : forHands(text),
    ...toStone,
  }),
  done: () => tunel.aberto,
};
STEP_KINDS.tunel_lino = {
  sign: ({ text }) =>
    hereArea() === AREA.vale
      ? { text: `${text} · procure o ! em cima dele` }
      : { text, to: vvTunFrente, label: 'Túnel do vale' },
};

/** True if this mission is next and may be offered to this player. */
const due = () => !falaGuest() && campOfertaDe()?.id === 'tunel';

OFFERS.ze = () =>
  heard('tunelTonico')
    ? { text: 'O Seu Zé tem uma história antiga para contar', to: npcPos('ze'), label: 'Seu Zé' }
    : { text: 'O Tonico quer falar com você no sítio dele', to: npcPos('tonico'), label: 'Tonico' };

// --- Tonico sends the player to Seu Zé ---

tonicoTem.wrap((inner) => () => (due() && !heard('tunelTonico')) || inner());
tonicoConversa.wrap((inner) => (w) => {
  if (!due()) inner(w);
  else if (heard('tunelTonico')) falaSay(w, 'tun_ton_lembra');
  else {
    hear('tunelTonico');
    falaSeq(w, ['tun_ton1', 'tun_ton2']);
    missaoMudou();
  }
});

// --- Seu Zé tells the legend ---

/** Time in seconds of `now()` until which Seu Zé says nothing else, so that he can finish the legend. */
let tells = 0;
/** Duration of the legend, in seconds. */
const LEGEND = 45;

openViz.wrap((inner) => (id) => {
  const w = id === 'ze' && !falaGuest() && !vizAsleep() ? siteOf('ze') : null;
  if (w && now() < tells && hearsOut(w)) return;
  const offer = w && heard('tunelTonico') ? campOfertaDe('ze') : null;
  if (w && offer) {
    tells = now() + LEGEND;
    campOferta(w, offer);
    return;
  }
  if (w && campStep()?.kind === 'tunel_ir') falaSay(w, 'tun_lembra');
  inner(id);
});

falaSay.wrap((inner) => (w, id, ...rest) => {
  const greets = w.voz === 'ze' && (id === 'oi1' || id === 'oi2');
  if (!greets || now() > tells) inner(w, id, ...rest);
});

/** Distance in metres at which the stone counts as found. */
const FOUND = 10;
/** Seconds between two checks whether a step is done. */
const EVERY = 0.7;

STEPS.vale = every(EVERY, () => {
  if (game.state === 'menu') return;
  const kind = campStep()?.kind;
  const near = !inside.indoors && toPlayer(VALE_TUNEL) < FOUND;
  if (kind === 'tunel_ir' ? tunel.aberto || near : kind === 'tunel_abrir' && tunel.aberto) {
    campPasso();
  }
});
STEPS.vale.visit = 'home';
