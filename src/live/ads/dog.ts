import { CAO, caoArt, caoEle } from '../../defence/guard/dogs/dogs';
import { caoAnuncioOk, caoMorre, caoOferta } from '../../defence/guard/dogs/falling';
import { adExiste } from '../../defence/tools/ad-fix';
import { netMode } from '../../farm/deed';
import { visita } from '../../social/visit/state';
import { adOferta } from './card';
import { AD_CD, ANUNCIO } from './state';

// A fallen guard dog can be saved.

AD_CD.cao = 1;

caoAnuncioOk.answer(() => adExiste() && netMode() !== 'guest' && !visita.on);

caoOferta.answer((c, premio) =>
  adOferta({
    tipo: 'cao',
    ico: 'cao',
    tit: `Salvar ${caoArt(c)} ${c.nome}?`,
    sub: `Veja um anúncio: ${caoEle(c)} levanta com a vida cheia`,
    urgent: true,
    seconds: CAO.caido - 1, // for as long as he lies there
    premio,
  }),
);

/** Seconds that he holds out for while his video plays. */
const MORE = 2;

caoMorre.wrap((inner) => (c) => {
  if (ANUNCIO.vendo?.tipo === 'cao') c.downT = MORE;
  else inner(c);
});
