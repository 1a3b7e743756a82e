import { pointAbove } from '../../engine/core/points';
import { floatText } from '../../engine/effects/floaters';
import { sfx } from '../../engine/sound/sfx';
import { animals } from '../../farm/animals/animals';
import { feedingHelp, needsFeed } from '../../farm/building/pen';
import { findBuilding } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { setFed } from '../../farm/feeding';
import { reportVisitorHelp } from '../../farm/help';
import { toast } from '../../farm/page';
import { AJUDA, ajNick } from '../../social/help/help';
import { ajRacaoJan } from '../../social/help/offers';
import { ajJanAbre, playHelpVideo } from './window';

ajRacaoJan.answer(({ id, type }) => {
  const name = BUILDS[type]?.name ?? 'Abrigo';
  ajJanAbre({
    icon: 'racao',
    title: 'Dar ração aos bichos?',
    text: `${name} de ${ajNick()}: os bichos estão sem ração. Assista a um vídeo e o cocho deste abrigo fica cheio.`,
    buttonText: 'Ver vídeo e dar ração',
    buttonHint: 'Enche o cocho deste abrigo',
    onAccept: () => playHelpVideo('racao', () => fillTrough(id)),
  });
});

/** Fills the trough of an animal house on the visited farm. */
function fillTrough(id: number) {
  const building = findBuilding(id);
  if (!needsFeed(building)) return;
  // remembers which animals already had a product: whatever the others produce from this feed belongs to the owner
  AJUDA.animalsReadyBeforeFeeding.set(
    id,
    new Set(animals.filter((animal) => animal.home === id && animal.ready)),
  );
  setFed(building, true);
  sfx.plant();
  floatText(pointAbove(building, 1.6), `Ração para os bichos de ${ajNick()}`, 'info', 1.6);
  toast(`Você encheu o cocho para ${ajNick()}!`);
  reportVisitorHelp(feedingHelp, id, { b: building.type });
}
