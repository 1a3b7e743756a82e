import { runLater } from '../../engine/core/later';
import { falta, fmtTime } from '../../engine/core/texts';
import { obraFalta, obraLonga } from '../../farm/building/hurry';
import { startWork, works } from '../../farm/building/works';
import { netMode } from '../../farm/deed';
import { adOferta } from '../ads/card';
import { AD_CD } from '../ads/state';
import { giveVideoReward } from './speed-up';

AD_CD.obra = 90;

/** Seconds between the message that the building job has begun and the offer. */
const OFFER_DELAY = 2.6;

startWork.after((work, _kind, _ref, done) => {
  if (!work || done || netMode() === 'guest') return;
  runLater(OFFER_DELAY, () => {
    if (!works.includes(work)) return;
    const gives = obraLonga(work) ? 'a obra anda 1 hora' : 'ela fica pronta agora';
    adOferta({
      tipo: 'obra',
      ico: 'martelo',
      tit: `${work.name}: obra começou`,
      sub: `Veja um anúncio e ${gives} (${falta(fmtTime(obraFalta(work)))})`,
      premio: () => giveVideoReward(work),
    });
  });
});
