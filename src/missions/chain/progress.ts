import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { pointAbove } from '../../engine/core/points';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { runLater } from '../../engine/core/timers';
import { floatText } from '../../engine/effects/floaters';
import { have, take } from '../../farm/bag';
import { deed, keySchema, multiplayerRole } from '../../farm/deed';
import { closeAllPanels } from '../../farm/page';
import { player } from '../../farm/player';
import { isAnybodyTalking } from '../../places/speech/say';
import { showMissionBanner } from '../../places/story/finished';
import { campGive } from '../../places/story/items';
import { finishMission, missaoSet, playerMissions, startMission } from '../../places/story/mission';
import {
  campDef,
  campHas,
  campStep,
  findStepMission,
  handedOverText,
  nextMission,
  STEP_KINDS,
} from './chain';

// Starts, advances and ends the missions of the chain. Each action names the mission and step that it is meant for, so
// an action that arrives twice or late changes nothing.

const stepIndexSchema = v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(99));
/** Identifies one step of a mission. */
export interface StepRef {
  id: string;
  step: number;
}
const isCurrentStep = ({ id, step }: StepRef) =>
  playerMissions.missao?.id === id && playerMissions.missao.step === step;
export const currentStepRef = (): StepRef => ({
  id: playerMissions.missao?.id ?? '',
  step: playerMissions.missao?.step ?? 0,
});

/** Starts the mission, if it is the next one, or one outside the chain that can start now. */
export const campInicia = deed('campInicia', { id: keySchema }, ({ id }) => {
  const def = findStepMission(id);
  if (!def || !(def.canStart?.() ?? nextMission()?.id === id)) return;
  if (startMission(id, 0)) showMissionBanner('Nova missão', def.title);
});

/**
 * Takes the goods that the step asks for, and marks them as handed over (`pago`). The step ends later, when the
 * receiver has said thanks.
 */
const handOver = deed('campEntrega', { id: keySchema, step: stepIndexSchema }, (stepRef) => {
  const step = campStep();
  const { missao } = playerMissions;
  if (
    !missao ||
    !isCurrentStep(stepRef) ||
    missao.flags.pago ||
    !step?.items ||
    !campHas(step.items)
  )
    return;
  for (const [item, count] of Object.entries(step.items)) take(item, Math.min(count, have(item)));
  missao.flags.pago = true;
  floatText(pointAbove(player.pos, 2.3), handedOverText(step.items), 'info', 1.8);
});
/** Gives the goods that the current step asks for to their receiver. */
export const campTake = (stepRef = currentStepRef()) => void handOver(stepRef);

/** Ends the step: the next one begins, or the mission ends and its reward is paid. */
const finishStep = deed('campPasso', { id: keySchema, step: stepIndexSchema }, (stepRef) => {
  const def = campDef();
  const step = campStep();
  if (!def || !step || !playerMissions.missao || !isCurrentStep(stepRef)) return;
  if (STEP_KINDS[step.kind]?.isDone?.(step) === false) return;
  if (step.give) campGive(step.give);
  playerMissions.missao.flags = {};
  if (stepRef.step + 1 < def.steps.length) missaoSet(stepRef.step + 1);
  else finishMission();
});
/** Ends the current step ("passo") of the running mission. */
export function campPasso(stepRef = currentStepRef()): void {
  const step = campStep();
  const isLastStep = step === campDef()?.steps.at(-1);
  // The message about a finished mission appears only when no panel is open, so panels are closed here. Not if the step
  // has ended by itself, like a repair: the player may be using a panel at that moment.
  if (isLastStep && !STEP_KINDS[step?.kind ?? '']?.endsByItself) closeAllPanels();
  finishStep(stepRef);
}

/** Seconds that a guest waits for the host's answer. */
const HOST_ANSWER_TIMEOUT = 3;

/** Calls `onConfirmed` once the step is over: at once, or for a guest as soon as the host has confirmed it. */
export function runAfterStep(
  stepRef: StepRef,
  onConfirmed: () => void,
  timeLeft = HOST_ANSWER_TIMEOUT,
): void {
  if (!isCurrentStep(stepRef)) onConfirmed();
  else if (multiplayerRole() === 'guest' && timeLeft > 0)
    runLater(0.1, () => runAfterStep(stepRef, onConfirmed, timeLeft - 0.1));
}

/**
 * Seconds between two checks whether the current step should end. A guest's device asks the host again until the host
 * has ended it.
 */
const STEP_CHECK_INTERVAL = 0.5;
FRAME_STEPS.campanha = everySeconds(STEP_CHECK_INTERVAL, () => {
  const step = campStep();
  if (!step || game.state === 'menu') return;
  const { endsByItself, isDone } = STEP_KINDS[step.kind] ?? {};
  // if the page is closed while a receiver says thanks, the step stays open although its goods were handed over (`pago`)
  const wasThanksCutOff =
    playerMissions.missao?.flags.pago && game.state === 'playing' && !isAnybodyTalking();
  if (wasThanksCutOff || (endsByItself && isDone?.(step))) campPasso();
});
