import { html } from 'lit-html';
import { pick } from '../../engine/core/random';
import { vizPanelOpen } from '../../places/neighbours/panel';
import { falaGuest } from '../../places/neighbours/tonico';
import { type FalaReply, falaOpts } from '../../places/speech/answers';
import type { Speaker } from '../../places/speech/lines';
import { falaSay, falaSeq } from '../../places/speech/say';
import { FALA_BRAIN, randomGreeting } from '../../places/speech/talking';
import { hasHeardStory, markStoryHeard } from '../../places/story/heard-stories';
import { isMissionDone, playerMissions } from '../../places/story/mission';
import { npcPos } from '../../places/story/old-door';
import { hasRod } from '../../production/fishing/rod';
import { addMission, campHas, campStep, findStepMission, RECEIVER_SIGNS } from '../chain/chain';
import { campOferta, receiveGoods } from '../chain/talk';

// Conversations with Saturnino, and his only mission. It doesn't belong to the chain, in which each mission follows
// another: he offers it whenever no mission is running.

const SATURNINO_MISSION_ID = 'peixaria';

addMission(SATURNINO_MISSION_ID, {
  title: 'Peixe para os mineiros',
  giver: 'saturnino',
  after: '',
  canStart: hasRod,
  reward: { coins: 180, xp: 100, items: { peixefrito: 1 } },
  offer: ['px_of1', 'px_of2'],
  repeatLine: 'px_volta',
  offerText: html`Leve <b>5 lambaris</b> e <b>3 tilápias</b> para o <b>Saturnino</b>, na banca de peixe
      ao lado da mina. Os dois dão no píer do lago.`,
  steps: [
    {
      kind: 'entregar',
      recipient: 'saturnino',
      items: { lambari: 5, tilapia: 3 },
      text: 'Leve 5 lambaris e 3 tilápias para o Saturnino, ao lado da mina',
      reminderLine: 'px_lembra',
      thanksLine: 'px_fim',
    },
  ],
});

RECEIVER_SIGNS.saturnino = (text) => ({
  text,
  destination: npcPos('saturnino'),
  label: 'Saturnino',
});

/** Returns Saturnino's mission if it can start now. It needs a fishing rod. */
const satOferta = () =>
  !playerMissions.missao && !isMissionDone(SATURNINO_MISSION_ID) && hasRod()
    ? findStepMission(SATURNINO_MISSION_ID)
    : null;

/** Lets the player choose what to say to Saturnino: sell fish, ask for a job, or say goodbye. */
function satOpts(speaker: Speaker): void {
  const jobAnswers: FalaReply[] =
    isMissionDone(SATURNINO_MISSION_ID) || playerMissions.missao?.id === SATURNINO_MISSION_ID
      ? []
      : [{ label: 'Tem algum serviço pra mim?', onChoose: () => satServico(speaker) }];
  falaOpts(speaker, [
    { label: 'Vender peixe', onChoose: () => vizPanelOpen('saturnino', 'sell') },
    ...jobAnswers,
    { label: 'Até mais!', onChoose: () => falaSay(speaker, 'tchau') },
  ]);
}

/** Lets Saturnino offer his mission, or say why he can't ("serviço" is a job). */
function satServico(speaker: Speaker): void {
  const offer = satOferta();
  if (offer) campOferta(speaker, offer);
  else falaSay(speaker, playerMissions.missao ? 'ocupado' : 'sem_vara', () => satOpts(speaker));
}

/** Returns Saturnino's mission if it can start now and the player hasn't heard its offer yet. */
const unheardOffer = () => (hasHeardStory(`of_${SATURNINO_MISSION_ID}`) ? null : satOferta());

/** Lets Saturnino talk with the player. Not called for a guest until their missions have arrived from the host. */
function talkWithSaturnino(speaker: Speaker): void {
  const step = campStep();
  const offer = unheardOffer();
  if (!hasHeardStory('of_saturnino')) {
    markStoryHeard('of_saturnino');
    falaSeq(speaker, ['apres1', 'apres2'], () => satOpts(speaker));
  } else if (step?.recipient === 'saturnino') {
    if (receiveGoods(speaker, step, 'ja_tem')) satOpts(speaker);
  } else if (offer) campOferta(speaker, offer);
  else {
    falaSay(
      speaker,
      pick(['papo1', 'papo2', ...(isMissionDone(SATURNINO_MISSION_ID) ? ['papo3'] : [])]),
    );
    satOpts(speaker);
  }
}

FALA_BRAIN.saturnino = {
  hasNews: () => {
    if (falaGuest()) return false;
    const step = campStep();
    if (step?.recipient === 'saturnino') return campHas(step.items);
    return !hasHeardStory('of_saturnino') || unheardOffer() !== null;
  },
  startConversation: (speaker) =>
    falaGuest() ? falaSay(speaker, randomGreeting()) : talkWithSaturnino(speaker),
};
