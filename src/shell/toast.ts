import './toast.css';
import { game } from '../engine/core/game';
import { $ } from '../engine/core/page';
import { speak, stand } from '../engine/page/says';
import { toast } from '../farm/page';
import { touch } from './controls/touch';
import { speakerIsLow } from './free-spot';
import { hudCovered } from './panels';
import { forHands } from './words';

/** Seconds for which a line shows. */
const SHOWS = 2.6;

const pill = $('toast');

/** Over the farm it stands with the others who speak; a window would cover it there. */
export function placeToast(): void {
  if (!pill) return;
  if (game.state === 'menu' || hudCovered()) {
    if (pill.parentElement !== document.body) document.body.append(pill);
  } else if (touch.on || speakerIsLow()) stand(pill, 'saysTop', 'toast');
  else stand(pill, 'saysLow', 'toast');
}

toast.answer((text) => {
  if (!pill) return;
  pill.textContent = forHands(text);
  placeToast();
  speak(pill, SHOWS);
});
