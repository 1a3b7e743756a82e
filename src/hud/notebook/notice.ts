import { html, render } from 'lit-html';
import { later } from '../../engine/core/later';
import { once } from '../../engine/core/once';
import { every, STEPS } from '../../engine/core/steps';
import { ico } from '../../engine/icons/icons';
import { hush, placeFree, speak, speaks, stand } from '../../engine/page/says';
import { tone } from '../../engine/sound/audio';
import { itemName } from '../../farm/items';
import { tutorialOn } from '../../farm/page';
import { inTalk } from '../../places/speech/say';
import { cadernoConta, news } from './records';

const box = once(() => {
  const element = document.createElement('div');
  element.id = 'cdAviso';
  element.hidden = true;
  element.setAttribute('role', 'status');
  stand(element, 'saysTop', 'cdAviso');
  return element;
});

/** Seconds for which a notice is shown. */
const SHOWS = 2.4;
/** Interval between two checks of the backpack, in seconds. */
const EVERY = 0.4;
const look = every(EVERY, cadernoConta);
const wait = { notice: 0 };

/** True during conversations and the tutorial: a notice would cover what they point at. */
const listens = () => inTalk() || tutorialOn();

/** The item in the notice on the screen. */
let shown: string | undefined;

/** Announces items that were found for the first time, one after the other. */
function notices(dt: number) {
  wait.notice -= dt;
  const element = box();
  if (wait.notice > 0) {
    if (!shown || (placeFree('saysTop') && !listens())) return;
    news.unshift(shown); // show it again when there is room
    wait.notice = 0;
  }
  const k = news.length && placeFree('saysTop', element) && !listens() ? news.shift() : undefined;
  shown = k;
  if (!k) {
    if (speaks(element)) hush(element);
    return;
  }
  wait.notice = SHOWS;
  render(
    html`${ico('caderno')}<div><small>Novo no caderno!</small><b>${ico(k, 's')}${itemName(k)}</b></div>`,
    element,
  );
  speak(element);
  tone(880, 0.08, 'triangle', 0.035, 1320);
  later(0.08, () => tone(1320, 0.1, 'triangle', 0.03, 1760));
}

STEPS.caderno = (dt) => {
  notices(dt);
  look(dt);
};
STEPS.caderno.visit = 'home';
