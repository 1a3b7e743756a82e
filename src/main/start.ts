import { game } from '../engine/core/game';
import { $ } from '../engine/core/page';
import { banner } from '../engine/effects/banner';
import { initDeer } from '../farm/deer/deer';
import { saveGame } from '../farm/page';
import { applyState } from '../farm/saved';
import { requestPersistentStorage } from '../shell/device';
import {
  gameStarted,
  mustWaitForFarm,
  openCharacterCreatorIfNeeded,
  startGame,
} from '../shell/home/begin';
import { homeMsg, renderHome, savedFarmText } from '../shell/home/home';
import { isPageOutdated, updateGameIfOnline } from '../shell/outdated-page';
import { restoreIndoors } from '../shell/position';
import { prepareNewFarm, readCurrentFarm } from '../shell/save-file';

startGame.answer((isNewFarm) => {
  const farmTextBefore = savedFarmText();
  // Tries again once the player's farms are downloaded. If the download has brought a farm, no new farm begins: the
  // start screen then offers the downloaded farm.
  const retryStart = () =>
    (!isNewFarm || savedFarmText() === farmTextBefore) && startGame(isNewFarm);
  if (game.state !== 'menu' || mustWaitForFarm(retryStart, isNewFarm)) return;
  if (isPageOutdated()) return void updateGameIfOnline(homeMsg);
  const farm = isNewFarm ? null : readCurrentFarm().farm;
  if (!farm && openCharacterCreatorIfNeeded()) return;
  try {
    applyState(farm);
  } catch (error) {
    console.error(error);
    homeMsg(
      'Sua fazenda não carregou. Ela continua guardada: recarregue a página para tentar de novo.',
    );
    renderHome();
    return;
  }
  if (!farm) prepareNewFarm(); // the existing farm stays stored under its own key, even if it can't be read
  initDeer();
  game.state = 'playing';
  restoreIndoors();
  const menu = $('menu');
  const hud = $('hud');
  if (menu) menu.hidden = true;
  if (hud) hud.hidden = false;
  banner(
    `Dia ${game.day}`,
    farm ? 'Que bom te ver de novo' : 'Suas galinhas precisam de um galinheiro',
  );
  gameStarted(!farm); // tells other modules that the game has begun, and whether on a new farm
  if (!farm) saveGame(); // claims this farm's storage key: a new game in another tab takes another one
  requestPersistentStorage();
  $('game')?.focus({ preventScroll: true });
});
