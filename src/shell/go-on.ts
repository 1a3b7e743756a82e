import { game } from '../engine/core/game';
import { banner } from '../engine/effects/banner';
import { closeAll, toast } from '../farm/page';
import { applyState } from '../farm/saved';
import { restoreIndoors } from './position';

/** In the middle of the game: the player goes on with another state of his farm; false when it didn't load. */
export function goOnWith(farm: unknown): boolean {
  try {
    if (!farm) throw new Error('Não há fazenda para continuar.');
    applyState(farm);
  } catch (error) {
    console.error(error);
    toast('A outra fazenda não carregou. Recarregue a página para continuar com ela.');
    return false;
  }
  closeAll();
  restoreIndoors();
  banner(`Dia ${game.day}`, 'Que bom te ver de novo');
  return true;
}
