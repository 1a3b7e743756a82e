import { adExiste } from '../../defence/tools/ad-fix';
import { obraAvanca, obraChave, obraLonga } from '../../farm/building/hurry';
import { type Work, works } from '../../farm/building/works';
import { toast } from '../../farm/page';
import { workButton } from '../../shell/building/site-labels';
import { AJUDA, ajManda, ajNick } from '../../social/help/help';
import { ajTemVideo, offerWorkHelp } from '../../social/help/offers';
import { visita } from '../../social/visit/state';
import { obraJanAbre, obraOferta } from '../works/speed-up';
import { ajVideo } from './window';

ajTemVideo.answer(() => adExiste());

offerWorkHelp.answer((key) => {
  const work = works.find((w) => obraChave(w) === key);
  if (work) obraJanAbre(work);
});

obraJanAbre.wrap((inner) => (work) => {
  if (!visita.on) inner(work);
  else if (!ajTemVideo()) {
    toast(
      'Para ajudar na obra você assiste a um vídeo, e o vídeo só existe no aplicativo do celular.',
    );
  } else if (AJUDA.obras.has(obraChave(work))) {
    toast(
      `Você já ajudou nessa obra. Dá para ajudar de novo depois que ${ajNick()} entrar no jogo.`,
    );
  } else inner(work);
});

// without videos, the label of a building site has no help button
workButton.wrap((inner) => (work) => (visita.on && !ajTemVideo() ? null : inner(work)));

/**
 * Visitors help with a building job by watching a video. They can't pay with coins, and needn't wait between videos.
 */
obraOferta.wrap(
  (inner) => (work) =>
    visita.on
      ? {
          title: 'Ajudar na obra?',
          says: [`${work.name} de ${ajNick()} · faltam `, '. O vídeo é a sua ajuda:'],
          video: {
            text: 'Ver vídeo e ajudar',
            small: `Assista até o fim e a obra ${obraLonga(work) ? 'anda 1 hora' : 'fica pronta'}`,
            watch: () => ajVideo('obra', () => helpBuilding(work)),
          },
          coins: false,
        }
      : inner(work),
);

/** Maximum length of the building job's name in the message to the owner. */
const MAX_NAME_LENGTH = 40;

function helpBuilding(work: Work) {
  const key = obraChave(work);
  AJUDA.obras.add(key);
  obraAvanca(work);
  ajManda('obra', key, { n: work.name.slice(0, MAX_NAME_LENGTH) });
  toast(`Você ajudou na obra de ${ajNick()}!`);
}
