import { html } from 'lit-html';
import { ico } from '../../engine/icons/icons';
import type { Worker } from '../../farm/workers/helper';
import { workers } from '../../farm/workers/worker';

/** `jobPickFor`: index in `workers` of the one whose jobs the panel shows, or -1 if there are no workers. */
export const crew = { jobPickFor: 0 };

export const chosenWorker = (): Worker | undefined => workers[crew.jobPickFor];

/** Draws a worker's face. There is one icon for each colour of shirt. */
export const workerFace = ({ shirt }: Worker) => html`<i class="wk-face">${ico(`w${shirt}`)}</i>`;

/** Returns a worker's state, for the light beside their name. */
export function wkSt({ warn, home, status, task, act }: Worker): 'bad' | 'sleep' | 'work' | 'wait' {
  if (warn) return 'bad';
  if (home || /^(Dormindo|Voltando para casa)/.test(status)) return 'sleep';
  return task || act ? 'work' : 'wait';
}

export const wkLight = (w: Worker) => html`<i class="wk-light ${wkSt(w)}"></i>`;
