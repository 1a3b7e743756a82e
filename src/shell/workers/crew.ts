import { html } from 'lit-html';
import { ico } from '../../engine/icons/icons';
import { wOnDuty } from '../../farm/workers/day';
import { workers } from '../../farm/workers/worker';
import type { Worker } from '../../farm/workers/worker-types';

/** `chosenIndex`: index in `workers` of the worker whose jobs the panel shows, or -1 if there are no workers. */
export const workerSelection = { chosenIndex: 0 };

export const chosenWorker = (): Worker | undefined => workers[workerSelection.chosenIndex];

/** Draws a worker's face. There is one icon for each colour of shirt. */
export const workerFace = ({ shirt }: Worker) => html`<i class="wk-face">${ico(`w${shirt}`)}</i>`;

/** Returns a worker's state, for the light beside their name. */
export function wkSt(worker: Worker): 'bad' | 'sleep' | 'work' | 'wait' {
  if (worker.needsAttention) return 'bad';
  if (worker.isAtHome || !wOnDuty(worker)) return 'sleep';
  return worker.task || worker.action ? 'work' : 'wait';
}

export const renderStatusLight = (worker: Worker) => html`<i class="wk-light ${wkSt(worker)}"></i>`;
