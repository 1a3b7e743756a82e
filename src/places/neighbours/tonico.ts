import { html } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { pick } from '../../engine/core/random';
import { ico } from '../../engine/icons/icons';
import { isBagAwaited } from '../../online/coop/bags';
import { type FalaCardDef, falaCard, falaOpts } from '../speech/answers';
import type { Speaker } from '../speech/lines';
import { FALA_BRAIN, randomGreeting } from '../speech/near';
import { falaSay, falaSeq } from '../speech/say';
import { hasHeard, markHeard } from '../story/heard';

/**
 * Progress of Tonico's story. nada: there are no missions; oferta: he offers the first one; s1, s2, s5: its current
 * step; ocupado: another mission is running; feito: it is finished; ocioso: the offer isn't due yet.
 */
type TonicoState = 'nada' | 'oferta' | 's1' | 's2' | 's5' | 'ocupado' | 'feito' | 'ocioso';
export const tonicoState = hook((): TonicoState => 'nada');

/** The first mission's reward. */
export const firstMissionReward = hook((): FalaCardDef['reward'] => ({}));
/** The player accepts the first mission. */
export const acceptFirstMission = hook((): void => {});
/** The player hands over the letter and gets the reward; works once. */
export const handOverLetter = hook((): void => {});

/** True on a guest's device until the host has sent the guest's missions. Tonico only greets until then. */
export const falaGuest = hook(isBagAwaited);

/** Shows the player's questions about the offer; `asked` if the first one has been asked. */
function showOfferQuestions(speaker: Speaker, asked: boolean) {
  const what = {
    label: 'Que coisa importante?',
    go: () => falaSay(speaker, 'oq', () => showOfferQuestions(speaker, true)),
  };
  const how = {
    label: 'Como eu ajudo?',
    go: () => falaSay(speaker, 'como', () => showOfferCard(speaker, false)),
  };
  falaOpts(speaker, asked ? [how] : [what, how]);
}

/** Shows the mission's card; `again` adds the button that repeats the story. */
function showOfferCard(speaker: Speaker, again: boolean) {
  falaCard(speaker, {
    title: 'O segredo do bosque',
    text: html`Leve <b>5 cenouras</b> ${ico('cenoura', 's')} para a <b>Dona Marta</b> e pegue a chave.`,
    reward: firstMissionReward(),
    yes: () => {
      acceptFirstMission();
      falaSay(speaker, 'aceita');
    },
    no: () => falaSay(speaker, 'recusa'),
    more: again
      ? () => falaSeq(speaker, ['of1', 'of2'], () => showOfferQuestions(speaker, false))
      : undefined,
  });
}

/** Shows the answers when Tonico has nothing more to tell. Later missions put their offers before them. */
export const tonicoDepois = hook((speaker: Speaker): void => {
  const bye = { label: 'Até mais!', go: () => falaSay(speaker, 'tchau') };
  const port = {
    label: 'O que tem no porto?',
    go: () => falaSay(speaker, 'porto', () => falaOpts(speaker, [bye])),
  };
  falaOpts(speaker, [port, bye]);
});

const TALK_BY_STATE: Partial<Record<TonicoState, (speaker: Speaker) => void>> = {
  oferta: (speaker) => {
    if (hasHeard('tonicoOferta')) falaSay(speaker, 'volta', () => showOfferCard(speaker, true));
    else {
      markHeard('tonicoOferta');
      falaSeq(speaker, ['of1', 'of2'], () => showOfferQuestions(speaker, false));
    }
  },
  s1: (speaker) => falaSay(speaker, 's1'),
  s2: (speaker) => falaSay(speaker, 's2'),
  // the reward is paid when his last line ends, or is cut short
  s5: (speaker) =>
    falaSay(speaker, 's5a', () => falaSay(speaker, 's5b', undefined, handOverLetter)),
};

/** True if Tonico has something for the player. Later missions check their own offers first. */
export const hasTonicoNews = hook((): boolean => {
  if (falaGuest()) return false;
  const now = tonicoState();
  return now === 'oferta' || now === 's5' || (now === 'feito' && !hasHeard('tonicoFim'));
});

/** Starts Tonico's conversation with a player who has come to him or tapped him. */
export const talkWithTonico = hook((speaker: Speaker): void => {
  if (falaGuest()) {
    falaSay(speaker, randomGreeting());
    return;
  }
  const now = tonicoState();
  const talk = TALK_BY_STATE[now];
  if (talk) talk(speaker);
  else if (now === 'feito' && !hasHeard('tonicoFim')) {
    markHeard('tonicoFim');
    falaSay(speaker, 'fim', () => tonicoDepois(speaker));
  } else falaSay(speaker, pick(['papo1', 'papo2']), () => tonicoDepois(speaker));
});
FALA_BRAIN.tonico = { temAlgo: hasTonicoNews, conversa: talkWithTonico };
