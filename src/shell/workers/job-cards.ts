import { html, nothing } from 'lit-html';
import { ico } from '../../engine/icons/icons';
import { multiplayerRole } from '../../farm/deed';
import { toast } from '../../farm/page';
import { giveJob } from '../../farm/workers/hiring';
import { availableJobs, JOB_INFO, jobLocked } from '../../farm/workers/jobs';
import { workers, workHouse } from '../../farm/workers/worker';
import type { JobKey } from '../../farm/workers/worker-types';
import { adaptTextToControls } from '../words';
import { chosenWorker, renderStatusLight, workerFace, workerSelection } from './crew';

/** Returns the advice that is shown while there are no workers. */
const hireAdvice = () =>
  workHouse()
    ? 'Contrate alguém para escolher o que cada um faz.'
    : 'Construa a casa dos trabalhadores primeiro.';

/** Draws the jobs for the chosen worker. */
export function renderJobPick() {
  const worker = chosenWorker();
  const jobTip =
    worker && html`<b>${JOB_INFO[worker.job].name}</b>: ${JOB_INFO[worker.job].fullDescription}`;
  return html`
    <section class="wk-jobs">
      <header>
        <h3 id="jobPickTitle">${worker ? html`Função de <b>${worker.name}</b>` : 'Funções'}</h3>
        ${worker ? html`<p class="wk-status ${worker.needsAttention ? 'warn' : ''}">${renderStatusLight(worker)}${adaptTextToControls(worker.status)}</p>` : nothing}
      </header>
      <div id="jobGrid" class=${worker ? '' : 'dim'} role="radiogroup" aria-labelledby="jobPickTitle">
        ${availableJobs().map(jobCard)}
      </div>
      <p id="wkTip">${jobTip ?? hireAdvice()}</p>
    </section>
  `;
}

/** Maximum number of faces on a job's card. If more workers have the job, a number takes the place of the last face. */
const MAX_FACES = 3;

function jobCard(job: JobKey) {
  const { name, icon, lvl, fullDescription, caresForAnimals, whyNoWork } = JOB_INFO[job];
  const worker = chosenWorker();
  const isLocked = jobLocked(job);
  const noWorkReason = isLocked ? '' : (whyNoWork?.() ?? '');
  const isChosen = worker?.job === job;
  const badge = isLocked ? `Nv ${lvl}` : isChosen ? '✓' : noWorkReason ? '!' : '';
  const classes = [
    isChosen ? 'on' : '',
    isLocked ? 'locked' : '',
    noWorkReason ? 'lacks' : '',
    caresForAnimals ? 'beast' : '',
  ];
  const otherWorkers = workers.filter(
    (workerWithJob) => workerWithJob !== worker && workerWithJob.job === job,
  );
  const faces = otherWorkers.slice(0, otherWorkers.length > MAX_FACES ? MAX_FACES - 1 : MAX_FACES);
  const hiddenFaceCount = otherWorkers.length - faces.length;
  return html`
    <button
      class="card wk-job ${classes.join(' ')}"
      data-job=${job}
      role="radio"
      aria-checked=${isChosen}
      title="${name}: ${isLocked ? `libera no nível ${lvl}` : noWorkReason || fullDescription}"
      @click=${() => assignJob(job)}
    >
      ${ico(icon)}<b>${name}</b>${badge ? html`<em>${badge}</em>` : nothing}
      <span class="wk-others">
        ${faces.map((workerWithJob) => html`<i title=${workerWithJob.name}>${workerFace(workerWithJob)}</i>`)}${hiddenFaceCount ? html`<small>+${hiddenFaceCount}</small>` : nothing}
      </span>
    </button>
  `;
}

/** Gives the chosen worker a job, or tells the player why that isn't possible. */
function assignJob(job: JobKey) {
  const worker = chosenWorker();
  const { name, lvl, isDayOff } = JOB_INFO[job];
  if (!worker) {
    toast(
      workHouse()
        ? 'Contrate um trabalhador primeiro.'
        : 'Construa a casa dos trabalhadores primeiro.',
    );
  } else if (jobLocked(job)) {
    toast(`${name} libera no nível ${lvl}${multiplayerRole() ? ' da fazenda' : ''}.`);
  } else if (job !== worker.job) {
    giveJob({ i: workerSelection.chosenIndex, v: job });
    toast(
      isDayOff
        ? `${worker.name} vai tirar folga.`
        : `${worker.name} agora cuida de: ${name.toLowerCase()}.`,
    );
  }
}
