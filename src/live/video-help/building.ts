import { adExiste } from '../../defence/tools/ad-fix';
import { obraAvanca, obraChave, obraLonga } from '../../farm/building/speed-up';
import { type Work, works } from '../../farm/building/works';
import { toast } from '../../farm/page';
import { renderWorkButton } from '../../shell/building/site-labels';
import { AJUDA, ajManda, ajNick } from '../../social/help/help';
import { ajTemVideo, offerBuildingWorkHelp } from '../../social/help/offers';
import { visita } from '../../social/visit/state';
import { createSpeedUpOffer, obraJanAbre } from '../works/speed-up';
import { playHelpVideo } from './window';

ajTemVideo.answer(() => adExiste());

offerBuildingWorkHelp.answer((key) => {
  const work = works.find((candidate) => obraChave(candidate) === key);
  if (work) obraJanAbre(work);
});

obraJanAbre.wrap((inner) => (work) => {
  if (!visita.on) inner(work);
  else if (!ajTemVideo()) {
    toast(
      'Para ajudar na obra você assiste a um vídeo, e o vídeo só existe no aplicativo do celular.',
    );
  } else if (AJUDA.helpedBuildingWorks.has(obraChave(work))) {
    toast(
      `Você já ajudou nessa obra. Dá para ajudar de novo depois que ${ajNick()} entrar no jogo.`,
    );
  } else inner(work);
});

// hides the button at the building site from visitors if there is no video: they can help only by watching one
renderWorkButton.wrap((inner) => (work) => (visita.on && !ajTemVideo() ? null : inner(work)));

// visitors can speed a building job up only with a video, not with coins, and needn't wait between two videos
createSpeedUpOffer.wrap(
  (inner) => (work) =>
    visita.on
      ? {
          title: 'Ajudar na obra?',
          textAroundTime: [`${work.name} de ${ajNick()} · faltam `, '. O vídeo é a sua ajuda:'],
          video: {
            text: 'Ver vídeo e ajudar',
            smallText: `Assista até o fim e a obra ${obraLonga(work) ? 'anda 1 hora' : 'fica pronta'}`,
            watch: () => playHelpVideo('obra', () => helpBuilding(work)),
          },
          canPayCoins: false,
        }
      : inner(work),
);

/** Maximum length of the building job's name in the message to the owner. */
const MAX_NAME_LENGTH = 40;

/** Speeds the building job up, and reports the visitor's help to the owner. */
function helpBuilding(work: Work) {
  const key = obraChave(work);
  AJUDA.helpedBuildingWorks.add(key);
  obraAvanca(work);
  ajManda('obra', key, { n: work.name.slice(0, MAX_NAME_LENGTH) });
  toast(`Você ajudou na obra de ${ajNick()}!`);
}
