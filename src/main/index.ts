import '../engine/page/fonts';
import '../engine/page/tokens.css';
import '../engine/page/base.css';
import '../engine/page/translated';
import { showError } from '../engine/core/page';
import { guardDoublePresses } from '../shell/controls/double-press';
import { applyTouch } from '../shell/controls/touch';
import { bindHome, gate, renderHome } from '../shell/home/home';
import { goOnFromPage } from '../shell/home/next-page';
import '../online/home/ways';
import { answerAppShell } from './app-bridge';
import { arrival } from './arrival';
import { forbidFarms } from './whole';

// Shows the start screen at once and loads the rest of the game behind it. A button that is pressed before the
// game is ready takes effect when it is.

forbidFarms();
gate.shut = true;
applyTouch();
guardDoublePresses();
answerAppShell();
bindHome();
renderHome();
goOnFromPage();
arrival(() => import('./boot'))
  .then(({ boot }) => boot())
  .catch((error) => {
    console.error(error);
    showError('O jogo tropeçou ao abrir. Recarregue a página para tentar de novo.');
  });
