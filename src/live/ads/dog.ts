import { CAO, caoArt, dogPronoun } from '../../defence/guard/dogs/dogs';
import { caoAnuncioOk, caoMorre, offerToSave } from '../../defence/guard/dogs/wounded';
import { adExiste } from '../../defence/tools/ad-fix';
import { netMode } from '../../farm/deed';
import { visita } from '../../social/visit/state';
import { adOferta } from './card';
import { AD_CD, ANUNCIO } from './state';

// Offers a video that saves a fallen guard dog.

AD_CD.cao = 1;

caoAnuncioOk.answer(() => adExiste() && netMode() !== 'guest' && !visita.on);

offerToSave.answer((dog, giveReward) =>
  adOferta({
    kind: 'cao',
    icon: 'cao',
    title: `Salvar ${caoArt(dog)} ${dog.name}?`,
    text: `Veja um anúncio: ${dogPronoun(dog)} levanta com a vida cheia`,
    urgent: true,
    seconds: CAO.rescueTime - 1, // as long as the dog can be saved
    giveReward,
  }),
);

/** Seconds that the dog gets whenever its rescue time ends while the video plays, so that it doesn't die meanwhile. */
const EXTRA_RESCUE_TIME = 2;

caoMorre.wrap((inner) => (dog) => {
  if (ANUNCIO.video?.kind === 'cao') dog.rescueTimeLeft = EXTRA_RESCUE_TIME;
  else inner(dog);
});
