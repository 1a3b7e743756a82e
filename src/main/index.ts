import '../engine/page/fonts';
import '../engine/page/tokens.css';
import '../engine/page/base.css';
import '../engine/effects/fade.css'; // with the first styles: if they came later, the screen would fade in from black
import '../engine/page/translated';
import { showError } from '../engine/core/page';
import { ignoreDoublePresses } from '../shell/controls/double-press';
import { applyTouch } from '../shell/controls/touch';
import { bindHome, gameLoading, renderHome } from '../shell/home/home';
import { resumePendingGame } from '../shell/home/next-page';
import '../online/home/home-buttons';
import { exposeBackKeyFunctions } from './app-bridge';
import { loadGamePart } from './download-part';
import { forbidLoadAndSave } from './startup-lock';

// Shows the start screen at once and loads the rest of the game behind it. A button that is pressed before the
// game is ready takes effect when it is.

forbidLoadAndSave();
gameLoading.isInProgress = true; // the start screen's buttons wait until the game is loaded
applyTouch();
ignoreDoublePresses();
exposeBackKeyFunctions();
bindHome();
renderHome();
resumePendingGame();
loadGamePart(() => import('./boot'))
  .then(({ boot }) => boot())
  .catch((error) => {
    console.error(error);
    showError('O jogo tropeçou ao abrir. Recarregue a página para tentar de novo.');
  });
