import { pick } from '../../engine/core/random';
import { falaGuest, tonicoConversa, tonicoDepois, tonicoTem } from '../../places/neighbours/tonico';
import { falaCard, falaOpts } from '../../places/speech/answers';
import type { Speaker } from '../../places/speech/lines';
import { falaSay, falaSeq } from '../../places/speech/say';
import { hear, heard } from '../../places/story/heard';
import { missaoFeita, story } from '../../places/story/mission';
import {
  campDef,
  campHas,
  campOfertaDe,
  campSegue,
  campStep,
  type MissionStep,
  type Offer,
} from './chain';
import { campInicia, campPasso, campTake, stepNow, type Which, whenOver } from './course';

// How missions are offered, accepted and delivered in conversations. The mission's data names the voice lines.

/** Offers a mission: with its story the first time, with a short line after that. */
export function campOferta(w: Speaker, d: Offer): void {
  const offer = `of_${d.id}` as const;
  if (heard(offer)) falaSay(w, d.volta ?? 'oi2', () => cardOrGoods(w, d, true));
  else {
    hear(offer);
    falaSeq(w, d.offer, () => cardOrGoods(w, d, false));
  }
}

/** Returns the first step if it asks for goods that the giver receives and the player has them all, else null. */
const hasAll = ({ steps: [first], giver }: Offer) =>
  first?.kind === 'entregar' && first.who === giver && campHas(first.items) ? first : null;

/** The mission's first step. `currentStep` isn't ready yet: a guest's mission starts when the host has answered. */
const firstOf = ({ id }: Offer): Which => ({ id, step: 0 });

function cardOrGoods(w: Speaker, d: Offer, again: boolean) {
  const step = hasAll(d);
  if (!step) {
    card(w, d, again);
    return;
  }
  campInicia({ id: d.id });
  campEntrega(w, step, step.jaTem ?? 'ja_tem', firstOf(d));
}

function card(w: Speaker, d: Offer, again: boolean) {
  falaCard(w, {
    title: d.title,
    text: d.card,
    reward: d.reward,
    yes: () => {
      campInicia({ id: d.id });
      const step = hasAll(d);
      if (step) campEntrega(w, step, step.jaTem ?? 'ja_tem', firstOf(d));
      else falaSay(w, d.aceita ?? 'combinado');
    },
    no: () => falaSay(w, d.recusa ?? 'recusa'),
    more: again ? () => falaSeq(w, d.offer, () => card(w, d, false)) : undefined,
  });
}

/** The giver's key in the missions' data: neighbours have the same key as their voice. */
const giverOf = (w: Speaker & { giver?: string }) => w.giver ?? w.voz;

/** Takes the goods and says thanks. The step ends after the thanks, even if the player cuts them short. */
export function campEntrega(
  w: Speaker,
  step: MissionStep,
  preface?: string,
  which = stepNow(),
): void {
  if (preface) {
    falaSay(w, preface, () => campEntrega(w, step, undefined, which));
    return;
  }
  if (!step.fim) return;
  const next = () => {
    const offer = step.depois ? campSegue(giverOf(w)) : null; // no days of rest within one story
    if (offer) campOferta(w, offer);
  };
  campTake(which);
  falaSay(
    w,
    step.fim,
    () => whenOver(which, next),
    () => campPasso(which),
  );
}

/** Takes the goods of the current step, or says what is missing. Returns true if something is missing. */
export function campRecebe(w: Speaker, step: MissionStep, preface?: string): boolean {
  if (story.missao?.flags.pago) return false; // the receiver is still saying thanks
  const waits = !campHas(step.items);
  if (!waits) campEntrega(w, step, preface);
  else if (step.lembra) falaSay(w, step.lembra);
  return waits;
}

// --- Tonico on the farm ---

const SMALL_TALK = ['papo1', 'papo2', 'ilha_papo'];

/** Lets Tonico talk about the chain of missions. Returns false if he has nothing to say about it. */
function campTonico(w: Speaker): boolean {
  const step = campStep();
  if (step?.kind === 'entregar' && step.who === 'tonico') {
    campRecebe(w, step, step.fim === step.lembra ? undefined : 'ja_tem');
  } else if (step?.tonico) falaSay(w, step.tonico);
  else if (step?.kind === 'barco' || step?.kind === 'bau') falaSay(w, 'ilha_papo');
  else if (step?.kind !== 'seguir') {
    const offer = campDef() ? null : offerHere();
    if (offer) campOferta(w, offer);
    else if (!campDef() && missaoFeita('bosque') && missaoFeita('ilha')) {
      falaSay(w, pick(SMALL_TALK), () => tonicoDepois(w));
    } else return false;
  }
  return true;
}

/** The mission that Tonico offers; none before he has told the end of the forest's story. */
const offerHere = () => (heard('tonicoFim') ? campOfertaDe('tonico') : null);

/** True if Tonico has something to say about missions, so that he calls the player from afar. */
export const campTonicoTem = () => {
  const step = campStep();
  return step?.who === 'tonico' ? campHas(step.items) : !!offerHere();
};

tonicoTem.wrap((inner) => () => (!falaGuest() && campTonicoTem()) || inner());
tonicoConversa.wrap((inner) => (w) => {
  if (falaGuest() || !campTonico(w)) inner(w);
});

tonicoDepois.wrap((inner) => (w) => {
  const offer = falaGuest() ? null : campOfertaDe('tonico');
  if (!offer) {
    inner(w);
    return;
  }
  const bye = { label: 'Até mais!', go: () => falaSay(w, 'tchau') };
  falaOpts(w, [
    { label: 'Tem algum serviço pra mim?', go: () => campOferta(w, offer) },
    { label: 'O que tem no porto?', go: () => falaSay(w, 'porto', () => falaOpts(w, [bye])) },
    bye,
  ]);
});
