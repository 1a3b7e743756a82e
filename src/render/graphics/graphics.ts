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
// resizing the window clears the canvas, so the next frame can't be skipped
window.addEventListener('resize', () => {
  pace.last = 0;
});

const auto = {
  watch: newWatch(),
  /** the graphics were reduced, and the player should be told */
  news: false,
  /** the player has been told */
  told: false,
};

/** Reduces the graphics if the device can't keep up. Never raises them again. */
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

/** Tells the player once that the graphics were reduced, but not during the tutorial. */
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
