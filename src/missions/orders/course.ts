import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { over } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { floatText } from '../../engine/effects/floaters';
import { take } from '../../farm/bag';
import { deed, index } from '../../farm/deed';
import { countOf } from '../../farm/items';
import { earn, reward } from '../../farm/money';
import { closeAll, saveGame, toast } from '../../farm/page';
import { player } from '../../farm/player';
import type { PortOrder } from '../../places/port/orders';
import { porto } from '../../places/port/port';
import { missaoConcluida } from '../../places/story/finished';
import { pedPronto } from './asks';
import { pedCheio } from './draw';
import { pedNome, pedQuem } from './residents';

// Moves orders on: offered, accepted, delivered, paid. Each action names the person whose order it is and only does the
// next step, so an action that arrives twice or late changes nothing.

const withState = (i: number, st: PortOrder['st']) =>
  porto.ped.list.find((q) => q.i === i && q.st === st);

/** Accepts the order that the person has offered on that day. */
export const pedAceita = deed('pedAceita', { i: index, day: index }, ({ i, day }) => {
  const q = withState(i, 0);
  if (!q || day !== porto.ped.day || pedCheio()) return;
  q.st = 1;
  toast(
    q.t === 'trazer'
      ? `Pedido aceito: ${countOf(q.n, q.k)} para ${pedQuem(i)}.`
      : `Recado aceito: fale com ${pedQuem(q.to)}.`,
  );
  saveGame();
});

/** Hands over the goods or the message. The reward follows after the person's thanks. */
export const pedEntrega = deed('pedEntrega', { i: index }, ({ i }) => {
  const q = withState(i, 1);
  if (!q || !pedPronto(q)) return;
  q.st = 2;
  if (q.t === 'trazer') {
    take(q.k, q.n);
    const given = `−${countOf(q.n, q.k)}`;
    floatText(over(player.pos, 2.3), given, 'info', 1.8);
  }
  saveGame();
});

const finish = deed('pedConcluir', { i: index }, ({ i }) => {
  const q = withState(i, 2);
  if (!q) return;
  const { ped } = porto;
  ped.list = ped.list.filter((one) => one !== q);
  set(ped, { livre: game.day + 1, ult: i });
  earn(q.R.coins, 'missões');
  reward('pedidos', q.R.xp);
  missaoConcluida(`${q.t === 'trazer' ? 'Pedido' : 'Recado'} de ${pedNome(i)}`, q.R);
  toast('Amanhã tem outro pedido no porto.');
  saveGame();
});

/** Pays for this person's delivered order. */
export const pedConcluir = hook((i: number): void => {
  closeAll(); // so that the player sees the celebration
  finish({ i });
});

/** Pays for an order that was delivered but not paid: the thanks were interrupted, or the page was closed. */
export function pedAcerta(): void {
  const q = porto.ped.list.find(({ st }) => st === 2);
  if (q) pedConcluir(q.i);
}
