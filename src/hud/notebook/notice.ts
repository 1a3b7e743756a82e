import { html, render } from 'lit-html';
import { once } from '../../engine/core/once';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { runLater } from '../../engine/core/timers';
import { ico } from '../../engine/icons/icons';
import {
  hideMessage,
  isMessageAreaFree,
  isMessageShown,
  placeBox,
  showMessage,
} from '../../engine/page/messages';
import { tone } from '../../engine/sound/audio';
import { itemName } from '../../farm/items';
import { isTutorialOn } from '../../farm/page';
import { isAnybodyTalking } from '../../places/speech/say';
import { countProducedItems, unannouncedItems } from './records';

const noticeBox = once(() => {
  const element = document.createElement('div');
  element.id = 'cdAviso';
  element.hidden = true;
  element.setAttribute('role', 'status');
  placeBox(element, 'saysTop', 'cdAviso');
  return element;
});

/** Seconds for which the notice about a newly found item is shown. */
const NOTICE_SECONDS = 2.4;
/** Interval between two checks of the backpack for newly produced items, in seconds. */
const CHECK_INTERVAL = 0.4;
const checkBackpack = everySeconds(CHECK_INTERVAL, countProducedItems);
const notice = {
  /** seconds until the notice on the screen is removed */
  timeLeft: 0,
};

/** True during conversations and the tutorial, because a notice would cover what they show. */
const isPlayerBusy = () => isAnybodyTalking() || isTutorialOn();

/** The item in the notice on the screen. */
let shownItem: string | undefined;

/** Announces items that were found for the first time, one after the other. */
function updateNotice(dt: number) {
  notice.timeLeft -= dt;
  const noticeElement = noticeBox();
  if (notice.timeLeft > 0) {
    if (!shownItem || (isMessageAreaFree('saysTop') && !isPlayerBusy())) return;
    unannouncedItems.unshift(shownItem); // show it again when there is room
    notice.timeLeft = 0;
  }
  const item =
    unannouncedItems.length && isMessageAreaFree('saysTop', noticeElement) && !isPlayerBusy()
      ? unannouncedItems.shift()
      : undefined;
  shownItem = item;
  if (!item) {
    if (isMessageShown(noticeElement)) hideMessage(noticeElement);
    return;
  }
  notice.timeLeft = NOTICE_SECONDS;
  render(
    html`${ico('caderno')}<div><small>Novo no caderno!</small><b>${ico(item, 's')}${itemName(item)}</b></div>`,
    noticeElement,
  );
  showMessage(noticeElement);
  tone(880, 0.08, 'triangle', 0.035, 1320);
  runLater(0.08, () => tone(1320, 0.1, 'triangle', 0.03, 1760));
}

FRAME_STEPS.caderno = (dt) => {
  updateNotice(dt);
  checkBackpack(dt);
};
