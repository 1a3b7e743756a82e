import { html } from 'lit-html';
import { ico } from '../../engine/icons/icons';
import type { Worker } from '../../farm/workers/helper';
import { workers } from '../../farm/workers/worker';

/** Whose jobs the panel shows: his place among the helpers, -1 without any. */
export const crew = { jobPickFor: 0 };

export const chosen = (): Worker | undefined => workers[crew.jobPickFor];

/** His face, by the shirt in which he came. */
export const workerFace = ({ shirt }: Worker) => html`<i class="wk-face">${ico(`w${shirt}`)}</i>`;

/** How it goes with him, for the light beside his name. */
export function wkSt({ warn, home, status, task, act }: Worker): 'bad' | 'sleep' | 'work' | 'wait' {
  if (warn) return 'bad';
  if (home || /^(Dormindo|Voltando para casa)/.test(status)) return 'sleep';
  return task || act ? 'work' : 'wait';
}

export const wkLight = (w: Worker) => html`<i class="wk-light ${wkSt(w)}"></i>`;
