import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { $ } from '../engine/core/page';
import { banner } from '../engine/effects/banner';
import { initAudio } from '../engine/sound/audio';
import { player } from '../farm/player';
import { opened } from '../shell/game-parts';
import { homeMsg, renderHome } from '../shell/home/home';
import { readSave, removeSave } from '../shell/save-file';
import { applyState } from './saved/load';
import { restoreIndoors } from './saved/positions';

/** Waits for a farm that is on its way from elsewhere, then calls again; true while it waits. */
export const waitForFarm = hook((_again: () => void): boolean => false);

/** Lets a new player make the farmer first, who then starts the game; true while he does. */
export const makeFarmer = hook((): boolean => false);

/** What else happens when a farm begins; true for a new one. */
export const gameBegun = hook((_fresh: boolean): void => {});

/** Begins to play alone: goes on with the kept farm, or starts a new one. */
export function startGame(fresh: boolean): void {
  if (game.state !== 'menu' || waitForFarm(() => startGame(fresh))) return;
  initAudio();
  const save = fresh ? null : readSave();
  if (!save && makeFarmer()) return;
  try {
    applyState(save);
  } catch (error) {
    console.error(error);
    homeMsg(
      'Sua fazenda não carregou. Ela continua guardada: recarregue a página para tentar de novo.',
    );
    renderHome();
    return;
  }
  if (fresh) removeSave();
  player.tool = 'machado';
  game.state = 'playing';
  restoreIndoors();
  const [menu, hud] = [$('menu'), $('hud')];
  if (menu) menu.hidden = true;
  if (hud) hud.hidden = false;
  banner(`Dia ${game.day}`, save ? 'Bem-vindo de volta' : firstWish());
  gameBegun(!save);
  $('game')?.focus({ preventScroll: true });
}

/** What a new farm lacks first. */
const firstWish = () => (opened.has('construir') ? 'Suas galinhas precisam de um galinheiro' : '');
