import { game } from '../engine/core/game';
import { runLater } from '../engine/core/later';
import { $ } from '../engine/core/page';
import { banner } from '../engine/effects/banner';
import { initDeer } from '../farm/deer/deer';
import { saveGame, toast } from '../farm/page';
import { applyState } from '../farm/saved';
import { requestPersistentStorage } from '../shell/device';
import { createCharacterFirst, gameStarted, startGame, waitForFarm } from '../shell/home/begin';
import { homeMsg, renderHome, savedFarmText } from '../shell/home/home';
import { leftOpen, updateIfOnline } from '../shell/left-open';
import { restoreIndoors } from '../shell/position';
import { backUpCurrentFarm, prepareNewFarm, readCurrentFarm } from '../shell/save-file';
import { readFarm } from './saved/load';

startGame.answer((fresh) => {
  const before = savedFarmText();
  // if one of the player's farms has arrived in the meantime, the start screen shows it, and no new one begins
  const again = () => (!fresh || savedFarmText() === before) && startGame(fresh);
  if (game.state !== 'menu' || waitForFarm(again, fresh)) return;
  if (leftOpen()) return void updateIfOnline(homeMsg);
  const farm = fresh ? null : readCurrentFarm().farm;
  if (!farm && createCharacterFirst()) return;
  try {
    // a damaged farm is copied before the first save overwrites it
    const damage = farm && readFarm(farm).damaged ? createDamageMessage(backUpCurrentFarm()) : null;
    applyState(farm);
    if (damage) runLater(4, damage);
  } catch (error) {
    console.error(error);
    homeMsg(
      'Sua fazenda não carregou. Ela continua guardada: recarregue a página para tentar de novo.',
    );
    renderHome();
    return;
  }
  if (!farm) prepareNewFarm(); // keeps the existing farm, even if it can't be read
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
  gameStarted(!farm);
  if (!farm) saveGame(); // claims this farm's storage key: a new game in another tab takes another one
  requestPersistentStorage();
  $('game')?.focus({ preventScroll: true });
});

const createDamageMessage = (copied: boolean) => () =>
  toast(
    `Uma parte da fazenda não abriu. ${copied ? 'Uma cópia dela ficou guardada' : 'Não havia espaço para uma cópia'}. Se faltar alguma coisa, escreva para nós em Suporte.`,
  );
