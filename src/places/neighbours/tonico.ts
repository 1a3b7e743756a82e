import { html } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { pick } from '../../engine/core/random';
import { ico } from '../../engine/icons/icons';
import { isBagAwaited } from '../../online/coop/bags';
import { type FalaCardDef, falaCard, falaOpts } from '../speech/answers';
import type { Speaker } from '../speech/lines';
import { falaSay, falaSeq } from '../speech/say';
import { FALA_BRAIN, randomGreeting } from '../speech/talking';
import { hasHeardStory, markStoryHeard } from '../story/heard-stories';
import { isMissionDone } from '../story/mission';

/**
 * Progress of the first mission, which Tonico gives:
 * - `nada`: there are no missions
 * - `ocioso`: Tonico doesn't offer the first mission yet
 * - `oferta`: Tonico offers it
 * - `s1`: the player needs carrots, to swap them for the key
 * - `s2`: the player looks for the letter behind the old door
 * - `s5`: the player has the letter for Tonico
 * - `feito`: the first mission is finished
 * - `ocupado`: the player has accepted another mission
 */
type FirstMissionState = 'nada' | 'oferta' | 's1' | 's2' | 's5' | 'ocupado' | 'feito' | 'ocioso';
export const firstMissionState = hook((): FirstMissionState => 'nada');

// The first mission's module (`story/old-door.ts`) answers the next three hooks.

/** Returns the first mission's reward. */
export const firstMissionReward = hook((): FalaCardDef['reward'] => ({}));
/** Starts the first mission, when the player accepts it. */
export const acceptFirstMission = hook((): void => {});
/** Takes the letter from the player and pays the reward, once. */
export const handOverLetter = hook((): void => {});

/**
 * True on a guest's device until the host has sent the guest's backpack, with their missions. Until then, Tonico only
 * greets the guest.
 */
export const falaGuest = hook(isBagAwaited);

/**
 * True if Tonico takes the player to the port: after the first mission, "bosque". Older saved games had another first
 * mission, "rede", which counts, too.
 */
export const canSailToPort = () => isMissionDone('bosque') || isMissionDone('rede');

/** Shows what the player can ask about Tonico's offer. `hasAskedFirst`: they have already asked the first question. */
function showOfferQuestions(speaker: Speaker, hasAskedFirst: boolean) {
  const firstQuestion = {
    label: 'Que coisa importante?',
    onChoose: () => falaSay(speaker, 'oq', () => showOfferQuestions(speaker, true)),
  };
  const secondQuestion = {
    label: 'Como eu ajudo?',
    onChoose: () => falaSay(speaker, 'como', () => showOfferCard(speaker, false)),
  };
  falaOpts(speaker, hasAskedFirst ? [secondQuestion] : [firstQuestion, secondQuestion]);
}

/** Shows the mission's card. `canRepeatStory` adds a button that repeats the story. */
function showOfferCard(speaker: Speaker, canRepeatStory: boolean) {
  falaCard(speaker, {
    title: 'O segredo do bosque',
    text: html`Leve <b>5 cenouras</b> ${ico('cenoura', 's')} para a <b>Dona Marta</b> e pegue a chave.`,
    reward: firstMissionReward(),
    onAccept: () => {
      acceptFirstMission();
      falaSay(speaker, 'aceita');
    },
    onDecline: () => falaSay(speaker, 'recusa'),
    onRepeat: canRepeatStory
      ? () => falaSeq(speaker, ['of1', 'of2'], () => showOfferQuestions(speaker, false))
      : undefined,
  });
}

/**
 * Ends a conversation with Tonico: the player can say goodbye and, if Tonico takes them to the port, ask about it.
 * While Tonico has another mission to offer, `missions/chain/talk.ts` adds a question about it.
 */
export const tonicoDepois = hook((speaker: Speaker): void => {
  const sayGoodbye = { label: 'Até mais!', onChoose: () => falaSay(speaker, 'tchau') };
  const askAboutPort = {
    label: 'O que tem no porto?',
    onChoose: () => falaSay(speaker, 'porto', () => falaOpts(speaker, [sayGoodbye])),
  };
  falaOpts(speaker, canSailToPort() ? [askAboutPort, sayGoodbye] : [sayGoodbye]);
});

const TALK_BY_STATE: Partial<Record<FirstMissionState, (speaker: Speaker) => void>> = {
  oferta: (speaker) => {
    if (hasHeardStory('tonicoOferta'))
      falaSay(speaker, 'volta', () => showOfferCard(speaker, true));
    else {
      markStoryHeard('tonicoOferta');
      falaSeq(speaker, ['of1', 'of2'], () => showOfferQuestions(speaker, false));
    }
  },
  s1: (speaker) => falaSay(speaker, 's1'),
  s2: (speaker) => falaSay(speaker, 's2'),
  // the player gets the reward for the letter when Tonico's last line ends or is interrupted
  s5: (speaker) =>
    falaSay(speaker, 's5a', () => falaSay(speaker, 's5b', undefined, handOverLetter)),
};

/** True if Tonico has something for the player. Later missions check their own offers first. */
export const hasTonicoNews = hook((): boolean => {
  if (falaGuest()) return false;
  const state = firstMissionState();
  return state === 'oferta' || state === 's5' || (state === 'feito' && !hasHeardStory('tonicoFim'));
});

/** Starts Tonico's conversation with a player who has come to him or tapped him. */
export const talkWithTonico = hook((speaker: Speaker): void => {
  if (falaGuest()) {
    falaSay(speaker, randomGreeting());
    return;
  }
  const state = firstMissionState();
  const talk = TALK_BY_STATE[state];
  if (talk) talk(speaker);
  else if (state === 'feito' && !hasHeardStory('tonicoFim')) {
    markStoryHeard('tonicoFim');
    falaSay(speaker, 'fim', () => tonicoDepois(speaker));
  } else falaSay(speaker, pick(['papo1', 'papo2']), () => tonicoDepois(speaker));
});
FALA_BRAIN.tonico = { hasNews: hasTonicoNews, startConversation: talkWithTonico };
