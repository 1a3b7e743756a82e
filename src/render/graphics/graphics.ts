import { game } from '../../engine/core/game';
import { shouldRunFrame } from '../../engine/core/stage';
import { FRAME_STEPS } from '../../engine/core/steps';
import { isTutorialOn, toast } from '../../farm/page';
import { saveSettings } from '../../shell/settings';
import { drawSettings } from '../../shell/settings-panel';
import { gfxAplica } from './apply';
import { createFramePace, createFrameTimes, isFrameDue, isGameTooSlow } from './frame-rate';
import { gfxLuzes } from './lamp-light';
import { gfxMedida } from './meter';
import { gfx, gfxMaisLeve } from './options';

const framePace = createFramePace();
shouldRunFrame.answer((now) => isFrameDue(framePace, now, gfx.fps));
// resizing the window clears the canvas, so the next frame can't be skipped
window.addEventListener('resize', () => {
  framePace.lastDrawnTime = 0;
});

/** State of the automatic reduction of the graphics. */
const graphicsReduction = {
  frameTimes: createFrameTimes(),
  /** true if the graphics were reduced and the player should be told */
  isNoticeDue: false,
  /** true once the player has been told */
  wasNoticeShown: false,
};

/** Reduces the quality of the graphics if the device is too slow. Never raises it again. */
function gfxAuto() {
  if (gfx.autoOff || game.state !== 'playing' || document.hidden) {
    graphicsReduction.frameTimes = createFrameTimes();
    return;
  }
  if (!isGameTooSlow(graphicsReduction.frameTimes, framePace.lastDrawnTime)) return;
  if (gfxMaisLeve()) gfx.autoN++;
  else gfx.autoOff = true;
  saveSettings();
  drawSettings();
  graphicsReduction.isNoticeDue ||= !gfx.autoOff;
}

/** Tells the player once that the graphics were reduced, but not during the tutorial. */
function announceReduction() {
  if (
    !graphicsReduction.isNoticeDue ||
    graphicsReduction.wasNoticeShown ||
    isTutorialOn() ||
    game.state !== 'playing'
  )
    return;
  graphicsReduction.wasNoticeShown = true;
  toast(
    'O jogo estava pesado neste aparelho: deixei os gráficos mais leves. Dá para mudar em Configurações › Gráficos.',
  );
}

FRAME_STEPS.gráficos = (dt) => {
  gfxAuto();
  announceReduction();
  gfxMedida(framePace.lastDrawnTime);
  gfxLuzes(dt);
  gfxAplica();
};
