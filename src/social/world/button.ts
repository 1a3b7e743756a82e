import { game } from '../../engine/core/game';
import { flag } from '../../engine/core/outside';
import { netMode } from '../../farm/deed';
import { fetched, tellMissing } from '../../farm/fetched';
import { toast, tutorialOn } from '../../farm/page';
import { inside } from '../../farm/player';
import { acct } from '../../online/account/state';
import { remembered } from '../../shell/device';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { H2 } from '../../shell/layout';
import { nov, upTo9 } from '../people/news';
import { visita } from '../visit/state';
import { MUNDO, mundoAbre } from './state';

/** Whether the World has been opened on this device. */
const opened = remembered('trv-mundo-visto', flag, false);
let seen = opened.read();

async function open() {
  if (MUNDO.aberto || game.state !== 'playing') return;
  if (netMode()) toast('O Mundo é do jogo solo.');
  else if (inside.indoors) toast('Saia para o lado de fora para abrir o Mundo.');
  else {
    const { mundoMostra } = await fetched(() => import('./screen'));
    if (!mundoMostra()) return;
    seen = true;
    opened.keep(true);
  }
}
mundoAbre.answer(() => {
  open().catch(tellMissing);
});

HUD_BUTTONS.push({
  id: 'mwBtn',
  label: 'Mundo',
  icon: 'mundo',
  title: 'Mundo: visitar outras fazendas',
  press: mundoAbre,
  shown: () => H2.on && !netMode() && !inside.indoors && !visita.on && !tutorialOn(),
  news: () => (acct.user ? upTo9(nov.visitasNovas) || (seen ? 0 : 'novo') : 0), // the World needs an account
});
