import { CAO, caoArt, dogPronoun } from '../../defence/guard/dogs/dogs';
import { caoAnuncioOk, caoMorre, offerDogRescue } from '../../defence/guard/dogs/wounded';
import { adExiste } from '../../defence/tools/ad-fix';
import { isGuestOrVisitor } from '../../social/visit/state';
import { adOferta } from './card';
import { AD_CD, ANUNCIO } from './state';

// Offers a video that rescues a wounded guard dog.

AD_CD.cao = 1;

caoAnuncioOk.answer(() => adExiste() && !isGuestOrVisitor());

offerDogRescue.answer((dog, giveReward) =>
  adOferta({
    kind: 'cao',
    icon: 'cao',
    title: `Salvar ${caoArt(dog)} ${dog.name}?`,
    text: `Veja um anúncio: ${dogPronoun(dog)} levanta com a vida cheia`,
    isUrgent: true,
    cardSeconds: CAO.rescueTime - 1, // the card closes a second before the dog dies
    giveReward,
  }),
);

/** Seconds that the dog gets whenever its rescue time ends while the video plays, so that it doesn't die meanwhile. */
const EXTRA_RESCUE_TIME = 2;

caoMorre.wrap((inner) => (dog) => {
  if (ANUNCIO.video?.offerKind === 'cao') dog.rescueTimeLeft = EXTRA_RESCUE_TIME;
  else inner(dog);
});
