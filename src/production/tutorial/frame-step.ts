import { setFields } from '../../engine/core/set';
import { showTutorialCard } from './card';
import { currentStep, tutPhase, updateTutorial } from './course';
import { tutorialCard, tutorialRoot } from './layers';
import { lockControls, unlockControls } from './locks';
import { highlightControl } from './spotlight';
import { tut } from './state';
import { markPlaces } from './way';

/** Advances the tutorial and draws it, each frame. */
export function tutFrame(dt: number): void {
  updateTutorial(dt);
  const step = currentStep();
  const phase = step ? tutPhase(step) : 'off';
  const isNewPhase = phase !== tut.phase;
  if (isNewPhase || step !== tut.shownStep)
    setFields(tut, { shownStep: step, readingStartTime: performance.now() });
  tut.phase = phase;
  if (isNewPhase) {
    tutorialRoot.hidden = phase === 'off';
    const { classList } = document.body;
    classList.toggle('tut-on', phase !== 'off');
    classList.toggle('tut-asks', phase === 'modal');
    classList.toggle('tut-picks', phase === 'select');
  }
  if (step && phase !== 'off') {
    lockControls(step);
    showTutorialCard(step, highlightControl(step, dt, isNewPhase), isNewPhase);
    markPlaces(phase === 'world' ? (step.marks?.() ?? []) : [], dt);
  } else if (isNewPhase) {
    unlockControls();
    tutorialCard.hidden = true;
    markPlaces([], dt);
  }
}
