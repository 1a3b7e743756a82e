import { html, nothing } from 'lit-html';
import { ico } from '../../engine/icons/icons';
import { netMode } from '../../farm/deed';
import { toast } from '../../farm/page';
import type { JobKey } from '../../farm/workers/helper';
import { giveJob } from '../../farm/workers/hiring';
import { availableJobs, JOB_INFO, jobLocked } from '../../farm/workers/jobs';
import { workers, workHouse } from '../../farm/workers/worker';
import { textForControls } from '../words';
import { chosenWorker, crew, wkLight, workerFace } from './crew';

/** Returns the advice that is shown while there are no workers. */
const hireAdvice = () =>
  workHouse()
    ? 'Contrate alguém para escolher o que cada um faz.'
    : 'Construa a casa dos trabalhadores primeiro.';

/** Draws the jobs for the chosen worker. `redraw` draws the whole panel again. */
export function renderJobPick(redraw: () => void) {
  const worker = chosenWorker();
  const tip = worker && html`<b>${JOB_INFO[worker.job].name}</b>: ${JOB_INFO[worker.job].more}`;
  return html`
    <section class="wk-jobs">
      <header>
        <h3 id="jobPickTitle">${worker ? html`Função de <b>${worker.name}</b>` : 'Funções'}</h3>
        ${worker ? html`<p class="wk-status ${worker.warn ? 'warn' : ''}">${wkLight(worker)}${textForControls(worker.status)}</p>` : nothing}
      </header>
      <div id="jobGrid" class=${worker ? '' : 'dim'} role="radiogroup" aria-labelledby="jobPickTitle">
        ${availableJobs().map((job) => jobCard(job, redraw))}
      </div>
      <p id="wkTip">${tip ?? hireAdvice()}</p>
    </section>
  `;
}

/** Maximum number of faces on a job's card. If more workers have the job, a number takes the place of the last face. */
const MAX_FACES = 3;

function jobCard(job: JobKey, redraw: () => void) {
  const { name, icon, lvl, more, animal, need } = JOB_INFO[job];
  const worker = chosenWorker();
  const locked = jobLocked(job);
  const missing = locked ? '' : (need?.() ?? '');
  const on = worker?.job === job;
  const tag = locked ? `Nv ${lvl}` : on ? '✓' : missing ? '!' : '';
  const classes = [
    on ? 'on' : '',
    locked ? 'locked' : '',
    missing ? 'lacks' : '',
    animal ? 'beast' : '',
  ];
  const others = workers.filter((o) => o !== worker && o.job === job);
  const faces = others.slice(0, others.length > MAX_FACES ? MAX_FACES - 1 : MAX_FACES);
  const rest = others.length - faces.length;
  const press = () => {
    assignJob(job);
    redraw();
  };
  return html`
    <button
      class="card wk-job ${classes.join(' ')}"
      data-job=${job}
      role="radio"
      aria-checked=${on}
      title="${name}: ${locked ? `libera no nível ${lvl}` : missing || more}"
      @click=${press}
    >
      ${ico(icon)}<b>${name}</b>${tag ? html`<em>${tag}</em>` : nothing}
      <span class="wk-others">
        ${faces.map((o) => html`<i title=${o.name}>${workerFace(o)}</i>`)}${rest ? html`<small>+${rest}</small>` : nothing}
      </span>
    </button>
  `;
}

/** Gives the chosen worker a job, or tells the player why that isn't possible. */
function assignJob(job: JobKey) {
  const worker = chosenWorker();
  const { name, lvl, off } = JOB_INFO[job];
  if (!worker) {
    toast(
      workHouse()
        ? 'Contrate um trabalhador primeiro.'
        : 'Construa a casa dos trabalhadores primeiro.',
    );
  } else if (jobLocked(job)) {
    toast(`${name} libera no nível ${lvl}${netMode() ? ' da fazenda' : ''}.`);
  } else if (job !== worker.job) {
    giveJob({ i: crew.jobPickFor, v: job });
    toast(
      off
        ? `${worker.name} vai tirar folga.`
        : `${worker.name} agora cuida de: ${name.toLowerCase()}.`,
    );
  }
}
