import { game } from '../../engine/core/game';
import { isPlayed } from '../../engine/core/stage';
import { STEPS } from '../../engine/core/steps';
import { toast, tutorialOn } from '../../farm/page';
import { saveSettings } from '../../shell/settings';
import { paint } from '../../shell/settings-panel';
import { gfxAplica } from './apply';
import { gfxLuzes } from './lamp-light';
import { gfxMedida } from './meter';
import { gfx, gfxMaisLeve } from './options';
import { isDue, isTooSlow, newPace, newWatch } from './pace';

const pace = newPace();
isPlayed.answer((now) => isDue(pace, now, gfx.fps));
// a window of another size has lost its picture: the next one can't be left out
window.addEventListener('resize', () => {
  pace.last = 0;
});

const auto = {
  watch: newWatch(),
  /** the player will be told of it; he has been */
  news: false,
  told: false,
};

/** Makes the game lighter when the device can't keep up with it, and never heavier again. */
function gfxAuto() {
  if (gfx.autoOff || game.state !== 'playing' || document.hidden) {
    auto.watch = newWatch();
    return;
  }
  if (!isTooSlow(auto.watch, pace.last)) return;
  if (gfxMaisLeve()) gfx.autoN++;
  else gfx.autoOff = true;
  saveSettings();
  paint();
  auto.news ||= !gfx.autoOff;
}

/** Says so, once; a newcomer has enough to read until his tutorial has ended. */
function tellLighter() {
  if (!auto.news || auto.told || tutorialOn() || game.state !== 'playing') return;
  auto.told = true;
  toast(
    'O jogo estava pesado neste aparelho: deixei os gráficos mais leves. Dá para mudar em Configurações › Gráficos.',
  );
}

STEPS.gráficos = (dt) => {
  gfxAuto();
  tellLighter();
  gfxMedida(pace.last);
  gfxLuzes(dt);
  gfxAplica();
};
