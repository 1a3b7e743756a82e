import { set } from '../../engine/core/set';
import { showCard } from './card';
import { tutPhase, tutStep, updateTutorial } from './course';
import { card, root } from './layers';
import { lock, unlock } from './locks';
import { highlight } from './spotlight';
import { tut } from './tut';
import { markPlaces } from './way';

/** Advances the tutorial and draws it, each frame. */
export function tutFrame(dt: number): void {
  updateTutorial(dt);
  const step = tutStep();
  const phase = step ? tutPhase(step) : 'off';
  const isNew = phase !== tut.phase;
  if (isNew || step !== tut.shown) set(tut, { shown: step, since: performance.now() });
  tut.phase = phase;
  if (isNew) {
    root.hidden = phase === 'off';
    const { classList } = document.body;
    classList.toggle('tut-on', phase !== 'off');
    classList.toggle('tut-asks', phase === 'modal');
    classList.toggle('tut-picks', phase === 'select');
  }
  if (step && phase !== 'off') {
    lock(step);
    showCard(step, highlight(step, dt, isNew), isNew);
    markPlaces(phase === 'world' ? (step.marks?.() ?? []) : [], dt);
  } else if (isNew) {
    unlock();
    card.hidden = true;
    markPlaces([], dt);
  }
}
