import { html, render } from 'lit-html';
import { once } from '../../engine/core/once';
import { everySeconds, STEPS } from '../../engine/core/steps';
import { runLater } from '../../engine/core/timers';
import { ico } from '../../engine/icons/icons';
import {
  hideMessage,
  isAreaFree,
  isMessageShown,
  placeBox,
  showMessage,
} from '../../engine/page/messages';
import { tone } from '../../engine/sound/audio';
import { itemName } from '../../farm/items';
import { isTutorialOn } from '../../farm/page';
import { isAnybodyTalking } from '../../places/speech/say';
import { cadernoConta, newItems } from './records';

const noticeBox = once(() => {
  const element = document.createElement('div');
  element.id = 'cdAviso';
  element.hidden = true;
  element.setAttribute('role', 'status');
  placeBox(element, 'saysTop', 'cdAviso');
  return element;
});

/** Seconds for which a notice is shown. */
const NOTICE_SECONDS = 2.4;
/** Interval between two checks of the backpack, in seconds. */
const CHECK_INTERVAL = 0.4;
const checkBackpack = everySeconds(CHECK_INTERVAL, cadernoConta);
/** Seconds until the notice on the screen is removed. */
const timeLeft = { notice: 0 };

/** True during conversations and the tutorial, because a notice would cover what they show. */
const isPlayerBusy = () => isAnybodyTalking() || isTutorialOn();

/** The item in the notice on the screen. */
let shownItem: string | undefined;

/** Announces items that were found for the first time, one after the other. */
function updateNotice(dt: number) {
  timeLeft.notice -= dt;
  const element = noticeBox();
  if (timeLeft.notice > 0) {
    if (!shownItem || (isAreaFree('saysTop') && !isPlayerBusy())) return;
    newItems.unshift(shownItem); // show it again when there is room
    timeLeft.notice = 0;
  }
  const item =
    newItems.length && isAreaFree('saysTop', element) && !isPlayerBusy()
      ? newItems.shift()
      : undefined;
  shownItem = item;
  if (!item) {
    if (isMessageShown(element)) hideMessage(element);
    return;
  }
  timeLeft.notice = NOTICE_SECONDS;
  render(
    html`${ico('caderno')}<div><small>Novo no caderno!</small><b>${ico(item, 's')}${itemName(item)}</b></div>`,
    element,
  );
  showMessage(element);
  tone(880, 0.08, 'triangle', 0.035, 1320);
  runLater(0.08, () => tone(1320, 0.1, 'triangle', 0.03, 1760));
}

STEPS.caderno = (dt) => {
  updateNotice(dt);
  checkBackpack(dt);
};
STEPS.caderno.visit = 'home'; // pauses while the player visits another farm
