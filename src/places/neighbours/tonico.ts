import { html } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { pick } from '../../engine/core/random';
import { ico } from '../../engine/icons/icons';
import { bagAwaited } from '../../online/coop/bags';
import { type FalaCardDef, falaCard, falaOpts } from '../speech/answers';
import type { Speaker } from '../speech/lines';
import { FALA_BRAIN, greeting } from '../speech/near';
import { falaSay, falaSeq } from '../speech/say';
import { hear, heard } from '../story/heard';

/**
 * Progress of Tonico's story. nada: there are no missions; oferta: he offers the first one; s1, s2, s5: its current
 * step; ocupado: another mission is running; feito: it is finished; ocioso: the offer isn't due yet.
 */
type Estado = 'nada' | 'oferta' | 's1' | 's2' | 's5' | 'ocupado' | 'feito' | 'ocioso';
export const tonicoEstado = hook((): Estado => 'nada');

/** The first mission's reward. */
export const bosqueReward = hook((): FalaCardDef['reward'] => ({}));
/** The player accepts the first mission. */
export const bosqueAceita = hook((): void => {});
/** The player hands over the letter and gets the reward; works once. */
export const bosqueEntrega = hook((): void => {});

/** True on a guest's device until the host has sent the guest's missions. Tonico only greets until then. */
export const falaGuest = hook(bagAwaited);

/** Shows the player's questions about the offer; `asked` if the first one has been asked. */
function perguntas(w: Speaker, asked: boolean) {
  const what = {
    label: 'Que coisa importante?',
    go: () => falaSay(w, 'oq', () => perguntas(w, true)),
  };
  const how = { label: 'Como eu ajudo?', go: () => falaSay(w, 'como', () => cartao(w, false)) };
  falaOpts(w, asked ? [how] : [what, how]);
}

/** Shows the mission's card; `again` adds the button that repeats the story. */
function cartao(w: Speaker, again: boolean) {
  falaCard(w, {
    title: 'O segredo do bosque',
    text: html`Leve <b>5 cenouras</b> ${ico('cenoura', 's')} para a <b>Dona Marta</b> e pegue a chave.`,
    reward: bosqueReward(),
    yes: () => {
      bosqueAceita();
      falaSay(w, 'aceita');
    },
    no: () => falaSay(w, 'recusa'),
    more: again ? () => falaSeq(w, ['of1', 'of2'], () => perguntas(w, false)) : undefined,
  });
}

/** Shows the answers when Tonico has nothing more to tell. Later missions put their offers before them. */
export const tonicoDepois = hook((w: Speaker): void => {
  const bye = { label: 'Até mais!', go: () => falaSay(w, 'tchau') };
  const port = {
    label: 'O que tem no porto?',
    go: () => falaSay(w, 'porto', () => falaOpts(w, [bye])),
  };
  falaOpts(w, [port, bye]);
});

const TALK: Partial<Record<Estado, (w: Speaker) => void>> = {
  oferta: (w) => {
    if (heard('tonicoOferta')) falaSay(w, 'volta', () => cartao(w, true));
    else {
      hear('tonicoOferta');
      falaSeq(w, ['of1', 'of2'], () => perguntas(w, false));
    }
  },
  s1: (w) => falaSay(w, 's1'),
  s2: (w) => falaSay(w, 's2'),
  // the reward is paid when his last line ends, or is cut short
  s5: (w) => falaSay(w, 's5a', () => falaSay(w, 's5b', undefined, bosqueEntrega)),
};

/** True if Tonico has something for the player. Later missions check their own offers first. */
export const tonicoTem = hook((): boolean => {
  if (falaGuest()) return false;
  const now = tonicoEstado();
  return now === 'oferta' || now === 's5' || (now === 'feito' && !heard('tonicoFim'));
});

/** Starts Tonico's conversation with a player who has come to him or tapped him. */
export const tonicoConversa = hook((w: Speaker): void => {
  if (falaGuest()) {
    falaSay(w, greeting());
    return;
  }
  const now = tonicoEstado();
  const talk = TALK[now];
  if (talk) talk(w);
  else if (now === 'feito' && !heard('tonicoFim')) {
    hear('tonicoFim');
    falaSay(w, 'fim', () => tonicoDepois(w));
  } else falaSay(w, pick(['papo1', 'papo2']), () => tonicoDepois(w));
});
FALA_BRAIN.tonico = { temAlgo: tonicoTem, conversa: tonicoConversa };
