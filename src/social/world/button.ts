import { game } from '../../engine/core/game';
import { booleanSchema } from '../../engine/core/schemas';
import { multiplayerRole } from '../../farm/deed';
import { loadModule, showLoadError } from '../../farm/load-module';
import { isTutorialOn, toast } from '../../farm/page';
import { inside } from '../../farm/player';
import { acct } from '../../online/account/state';
import { storedValue } from '../../shell/device';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { H2 } from '../../shell/layout';
import { badgeText, nov } from '../people/news';
import { isAloneOnOwnFarm } from '../visit/state';
import { MUNDO, mundoAbre } from './state';

/** True if the player has ever opened the World map on this device. */
const storedWasWorldOpened = storedValue('trv-mundo-visto', booleanSchema, false);
let wasWorldOpened = storedWasWorldOpened.read();

async function openWorld() {
  if (MUNDO.isOpen || game.state !== 'playing') return;
  if (multiplayerRole()) toast('O Mundo é do jogo solo.');
  else if (inside.isAwayFromFarm) toast('Saia para o lado de fora para abrir o Mundo.');
  else {
    const { mundoMostra: showWorld } = await loadModule(() => import('./screen'));
    if (!showWorld()) return;
    wasWorldOpened = true;
    storedWasWorldOpened.write(true);
  }
}
mundoAbre.answer(() => {
  openWorld().catch(showLoadError);
});

HUD_BUTTONS.push({
  id: 'mwBtn',
  label: 'Mundo',
  icon: 'mundo',
  title: 'Mundo: visitar outras fazendas',
  onPress: mundoAbre,
  isShown: () => H2.on && isAloneOnOwnFarm() && !inside.isAwayFromFarm && !isTutorialOn(),
  // no badge without an account, because the map can't be used then
  badge: () => (acct.user ? badgeText(nov.visitasNovas) || (wasWorldOpened ? 0 : 'novo') : 0),
});
