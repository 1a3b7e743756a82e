import { html, nothing } from 'lit-html';
import { ico } from '../../engine/icons/icons';
import { netMode } from '../../farm/deed';
import { toast } from '../../farm/page';
import type { JobKey } from '../../farm/workers/helper';
import { giveJob } from '../../farm/workers/hiring';
import { JOB_INFO, jobLocked, jobsThere } from '../../farm/workers/jobs';
import { workers, workHouse } from '../../farm/workers/worker';
import { forHands } from '../words';
import { chosen, crew, wkLight, workerFace } from './crew';

/** Returns the advice that is shown while there are no workers. */
const hireFirst = () =>
  workHouse()
    ? 'Contrate alguém para escolher o que cada um faz.'
    : 'Construa a casa dos trabalhadores primeiro.';

/** Draws the jobs for the chosen worker. `redraw` draws the whole panel again. */
export function renderJobPick(redraw: () => void) {
  const w = chosen();
  const tip = w && html`<b>${JOB_INFO[w.job].name}</b>: ${JOB_INFO[w.job].more}`;
  return html`
    <section class="wk-jobs">
      <header>
        <h3 id="jobPickTitle">${w ? html`Função de <b>${w.name}</b>` : 'Funções'}</h3>
        ${w ? html`<p class="wk-status ${w.warn ? 'warn' : ''}">${wkLight(w)}${forHands(w.status)}</p>` : nothing}
      </header>
      <div id="jobGrid" class=${w ? '' : 'dim'} role="radiogroup" aria-labelledby="jobPickTitle">
        ${jobsThere().map((job) => jobCard(job, redraw))}
      </div>
      <p id="wkTip">${tip ?? hireFirst()}</p>
    </section>
  `;
}

/** Maximum number of faces on a job's card. If more workers have the job, a number takes the place of the last face. */
const FACES = 3;

function jobCard(job: JobKey, redraw: () => void) {
  const { name, icon, lvl, more, animal, need } = JOB_INFO[job];
  const w = chosen();
  const locked = jobLocked(job);
  const missing = locked ? '' : (need?.() ?? '');
  const on = w?.job === job;
  const tag = locked ? `Nv ${lvl}` : on ? '✓' : missing ? '!' : '';
  const looks = [
    on ? 'on' : '',
    locked ? 'locked' : '',
    missing ? 'lacks' : '',
    animal ? 'beast' : '',
  ];
  const others = workers.filter((o) => o !== w && o.job === job);
  const faces = others.slice(0, others.length > FACES ? FACES - 1 : FACES);
  const rest = others.length - faces.length;
  const press = () => {
    tell(job);
    redraw();
  };
  return html`
    <button
      class="card wk-job ${looks.join(' ')}"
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
function tell(job: JobKey) {
  const w = chosen();
  const { name, lvl, off } = JOB_INFO[job];
  if (!w) {
    toast(
      workHouse()
        ? 'Contrate um trabalhador primeiro.'
        : 'Construa a casa dos trabalhadores primeiro.',
    );
  } else if (jobLocked(job)) {
    toast(`${name} libera no nível ${lvl}${netMode() ? ' da fazenda' : ''}.`);
  } else if (job !== w.job) {
    giveJob({ i: crew.jobPickFor, v: job });
    toast(off ? `${w.name} vai tirar folga.` : `${w.name} agora cuida de: ${name.toLowerCase()}.`);
  }
}
