import { game } from '../../engine/core/game';
import { shouldRunFrame } from '../../engine/core/stage';
import { STEPS } from '../../engine/core/steps';
import { toast, tutorialOn } from '../../farm/page';
import { saveSettings } from '../../shell/settings';
import { drawSettings } from '../../shell/settings-panel';
import { gfxAplica } from './apply';
import { gfxLuzes } from './lamp-light';
import { gfxMedida } from './meter';
import { gfx, gfxMaisLeve } from './options';
import { isFrameDue, isTooSlow, newFrameTimes, newPace } from './pace';

const framePace = newPace();
shouldRunFrame.answer((now) => isFrameDue(framePace, now, gfx.fps));
// resizing the window clears the canvas, so the next frame can't be skipped
window.addEventListener('resize', () => {
  framePace.last = 0;
});

const auto = {
  watch: newFrameTimes(),
  /** the graphics were reduced, and the player should be told */
  news: false,
  /** the player has been told */
  told: false,
};

/** Reduces the graphics if the device can't keep up. Never raises them again. */
function gfxAuto() {
  if (gfx.autoOff || game.state !== 'playing' || document.hidden) {
    auto.watch = newFrameTimes();
    return;
  }
  if (!isTooSlow(auto.watch, framePace.last)) return;
  if (gfxMaisLeve()) gfx.autoN++;
  else gfx.autoOff = true;
  saveSettings();
  drawSettings();
  auto.news ||= !gfx.autoOff;
}

/** Tells the player once that the graphics were reduced, but not during the tutorial. */
function announceReduction() {
  if (!auto.news || auto.told || tutorialOn() || game.state !== 'playing') return;
  auto.told = true;
  toast(
    'O jogo estava pesado neste aparelho: deixei os gráficos mais leves. Dá para mudar em Configurações › Gráficos.',
  );
}

STEPS.gráficos = (dt) => {
  gfxAuto();
  announceReduction();
  gfxMedida(framePace.last);
  gfxLuzes(dt);
  gfxAplica();
};
