import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { later } from '../../engine/core/later';
import { once } from '../../engine/core/once';
import { $, restartAnim } from '../../engine/core/page';
import { every, STEPS } from '../../engine/core/steps';
import { ico } from '../../engine/icons/icons';
import { tone } from '../../engine/sound/audio';
import { inTalk } from '../../places/speech/say';
import { sealShows } from '../level/seal';
import { nameOf } from './pages';
import { cadernoConta, news } from './records';

const box = once(() => {
  const element = document.createElement('div');
  element.id = 'cdAviso';
  element.hidden = true;
  element.setAttribute('role', 'status');
  $('hud')?.append(element);
  return element;
});

/** Seconds for which one notice shows, and in which the last slides away. */
const SHOWS = 2.4;
const AWAY = 0.4;
/** Seconds between two looks at what the farmer carries. */
const EVERY = 0.4;
const look = every(EVERY, cadernoConta);
const wait = { notice: 0 };

/** Something is read where the notice would lie. */
const busy = () => sealShows() || inTalk() || game.state === 'panel';

/** What the notice that shows is about. */
let shown: string | undefined;

/** Tells of what is written down for the first time, one thing after the other. */
function notices(dt: number) {
  wait.notice -= dt;
  const waits = busy();
  if (wait.notice > 0) {
    if (!waits || !shown) return;
    news.unshift(shown); // it comes again when there is room
    wait.notice = 0;
  }
  const k = waits ? undefined : news.shift();
  shown = k;
  const element = box();
  if (!k) {
    element.classList.remove('in');
    if (wait.notice < -AWAY) element.hidden = true;
    return;
  }
  wait.notice = SHOWS;
  render(
    html`${ico('caderno')}<div><small>Novo no caderno!</small><b>${ico(k, 's')}${nameOf(k)}</b></div>`,
    element,
  );
  element.hidden = false;
  restartAnim(element, 'in');
  tone(880, 0.08, 'triangle', 0.035, 1320);
  later(0.08, () => tone(1320, 0.1, 'triangle', 0.03, 1760));
}

STEPS.caderno = (dt) => {
  notices(dt);
  look(dt);
};
