import { falta, fmtTime } from '../../engine/core/texts';
import { runLater } from '../../engine/core/timers';
import { obraFalta, obraLonga } from '../../farm/building/speed-up';
import { startWork, works } from '../../farm/building/works';
import { multiplayerRole } from '../../farm/deed';
import { adOferta } from '../ads/card';
import { AD_CD } from '../ads/state';
import { giveVideoReward } from './speed-up';

AD_CD.obra = 90;

/** Seconds between the start of a building job and the offer to speed it up with a video. */
const SPEED_UP_OFFER_DELAY = 2.6;

startWork.after((work, _kind, _targetId, elapsed) => {
  if (!work || elapsed || multiplayerRole() === 'guest') return;
  runLater(SPEED_UP_OFFER_DELAY, () => {
    if (!works.includes(work)) return;
    const effectText = obraLonga(work) ? 'a obra anda 1 hora' : 'ela fica pronta agora';
    adOferta({
      kind: 'obra',
      icon: 'martelo',
      title: `${work.name}: obra começou`,
      text: `Veja um anúncio e ${effectText} (${falta(fmtTime(obraFalta(work)))})`,
      giveReward: () => giveVideoReward(work),
    });
  });
});
