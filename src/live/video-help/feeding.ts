import { pointAbove } from '../../engine/core/points';
import { floatText } from '../../engine/effects/floaters';
import { sfx } from '../../engine/sound/sfx';
import { animals } from '../../farm/animals/animals';
import { feedingHelp, needsFeed } from '../../farm/building/pen';
import { findBuilding } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { setFed } from '../../farm/feeding';
import { helped } from '../../farm/help';
import { toast } from '../../farm/page';
import { AJUDA, ajNick } from '../../social/help/help';
import { ajRacaoJan } from '../../social/help/offers';
import { ajJanAbre, ajVideo } from './window';

ajRacaoJan.answer(({ id, type }) => {
  const name = BUILDS[type]?.name ?? 'Abrigo';
  ajJanAbre({
    ico: 'racao',
    tit: 'Dar ração aos bichos?',
    sub: `${name} de ${ajNick()}: os bichos estão sem ração. Assista a um vídeo e o cocho deste abrigo fica cheio.`,
    bt: 'Ver vídeo e dar ração',
    peq: 'Enche o cocho deste abrigo',
    ver: () => ajVideo('racao', () => feed(id)),
  });
});

function feed(id: number) {
  const b = findBuilding(id);
  if (!needsFeed(b)) return;
  // remembers which animals had something ready before: what the others give from now on belongs to the owner
  AJUDA.cochos.set(id, new Set(animals.filter((a) => a.home === id && a.ready)));
  setFed(b, true);
  sfx.plant();
  floatText(pointAbove(b, 1.6), `Ração para os bichos de ${ajNick()}`, 'info', 1.6);
  toast(`Você encheu o cocho para ${ajNick()}!`);
  helped(feedingHelp, id, { b: b.type });
}
