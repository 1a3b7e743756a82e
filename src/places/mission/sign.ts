import './sign.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { whenLeaving } from '../../engine/core/later';
import { $ } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { between } from '../../engine/core/random';
import { STEPS } from '../../engine/core/steps';
import { fmtTime } from '../../engine/core/texts';
import { showWay } from '../../farm/building/placing';
import { doer } from '../../farm/deed';
import { moveTo } from '../../farm/doors';
import { toast } from '../../farm/page';
import { inside } from '../../farm/player';
import '../../shell/hud'; // the sign hangs in its upper left corner
import {
  dicaFalta,
  MISSOES,
  type MissionPlacard,
  missaoAoSair,
  missaoMudou,
  missaoPasso,
  missaoPlaca,
  story,
} from './mission';

/** The sign below the farmer's plate: what the running mission asks for, or who has one to offer. */
export const missaoBox = document.createElement('button');
missaoBox.id = 'missaoBox';
missaoBox.hidden = true;
missaoBox.addEventListener('click', () => {
  missaoBox.blur(); // keys go on to the game
  press();
});

const mark = (to: Pos, label = 'Missão') => showWay(to, label);

/** A hint leads somewhere near the place, so many metres away. */
const HINT = [5, 10] as const;

function press() {
  const placard = missaoPlaca();
  if (!placard?.to || inside.inMine) return;
  const { to, label, secret } = placard;
  if (!secret) {
    mark(to, label);
    toast(`Marquei no mapa: ${label ?? 'destino'}.`);
    return;
  }
  const wait = dicaFalta();
  if (wait > 0) {
    toast(`Procure mais um pouco… a dica libera em ${fmtTime(wait)}.`);
    return;
  }
  const [turn, far] = [between(0, 2 * Math.PI), between(...HINT)];
  mark(
    { x: to.x + far * Math.cos(turn), z: to.z + far * Math.sin(turn) },
    'Por aqui, em algum lugar',
  );
  toast('Dica: é por perto dessa marca. Procure em volta!');
}

function foot({ to, secret }: MissionPlacard): string {
  if (!to || !story.missao) return '';
  if (!secret) return 'toque: marcar no mapa';
  return dicaFalta() > 0 ? 'procure: a dica libera em 1 minuto' : 'toque: pedir uma dica';
}

const shown = (placard: MissionPlacard | null) => placard !== null && game.state !== 'menu';

/** Writes the sign anew. */
export const missaoRender = hook((): void => {
  const placard = missaoPlaca();
  missaoBox.hidden = !shown(placard);
  if (!placard) return;
  if (!missaoBox.isConnected) $('hudTop')?.append(missaoBox);
  const { to, secret, text, title = MISSOES[story.missao?.id ?? '']?.title } = placard;
  const there = !!to;
  missaoBox.classList.toggle('nova', !story.missao);
  missaoBox.classList.toggle('go', there && !secret);
  missaoBox.classList.toggle('dica', there && !!secret);
  missaoBox.classList.toggle('pronta', !!secret && !dicaFalta());
  const below = foot(placard);
  render(
    html`<small>Missão</small><b>${title}</b><span>${text}</span>${below ? html`<i>${below}</i>` : nothing}`,
    missaoBox,
  );
});

// --- the way on the map ---

const stepNow = () => (story.missao ? `${story.missao.id} ${story.missao.step}` : '');

/** The step to which the way was shown last; not known after a farm was loaded. */
let led: string | null = null;
whenLeaving(() => {
  led = null;
  missaoBox.hidden = true;
});

missaoMudou.answer(() => {
  if (doer() !== undefined) return; // it is a guest's: his own device shows it to him
  led = stepNow();
  missaoRender();
  const placard = missaoPasso();
  if (!placard?.to || placard.secret) showWay(null);
  else if (!inside.inMine) mark(placard.to, placard.label);
});

missaoAoSair.answer(() => {
  const placard = missaoPlaca();
  if (placard?.to && !placard.secret) mark(placard.to, placard.label);
  missaoRender();
});

moveTo.wrap((inner) => (to, at) => {
  const wasAway = inside.inMine;
  inner(to, at);
  if (!to && wasAway && game.state === 'playing') missaoAoSair();
});

/** Seconds between two looks at the sign. */
const EVERY = 0.5;
const next = { look: 0, text: '' };

STEPS.missões = (dt) => {
  next.look -= dt;
  if (next.look > 0) return;
  next.look = EVERY;
  led ??= stepNow();
  if (led !== stepNow()) missaoMudou(); // whoever runs the farm has moved it on
  const placard = missaoPlaca();
  const text = placard?.text ?? '';
  if (placard && (!story.missao || placard.secret || text !== next.text)) missaoRender();
  next.text = text;
  missaoBox.hidden = !placard || game.state !== 'playing';
};
