import { CAO, caoArt, dogPronoun } from '../../defence/guard/dogs/dogs';
import { caoAnuncioOk, caoMorre, offerToSave } from '../../defence/guard/dogs/falling';
import { adExiste } from '../../defence/tools/ad-fix';
import { netMode } from '../../farm/deed';
import { visita } from '../../social/visit/state';
import { adOferta } from './card';
import { AD_CD, ANUNCIO } from './state';

// Offers a video that saves a fallen guard dog.

AD_CD.cao = 1;

caoAnuncioOk.answer(() => adExiste() && netMode() !== 'guest' && !visita.on);

offerToSave.answer((c, premio) =>
  adOferta({
    tipo: 'cao',
    ico: 'cao',
    tit: `Salvar ${caoArt(c)} ${c.nome}?`,
    sub: `Veja um anúncio: ${dogPronoun(c)} levanta com a vida cheia`,
    urgent: true,
    seconds: CAO.caido - 1, // as long as the dog can be saved
    premio,
  }),
);

/** Seconds by which the dog's death is put off, again and again, while its video plays. */
const EXTRA_TIME = 2;

caoMorre.wrap((inner) => (c) => {
  if (ANUNCIO.vendo?.tipo === 'cao') c.downT = EXTRA_TIME;
  else inner(c);
});
