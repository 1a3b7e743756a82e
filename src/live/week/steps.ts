import { game } from '../../engine/core/game';
import { falta } from '../../engine/core/texts';
import { bannerWhenFree } from '../../engine/effects/banner';
import { sfx } from '../../engine/sound/sfx';
import { have, take } from '../../farm/bag';
import { actingGuest, multiplayerRole } from '../../farm/deed';
import { itemCountText } from '../../farm/items';
import { reward } from '../../farm/money';
import { isTutorialOn, saveGame, toast } from '../../farm/page';
import { RESERVED_AMOUNT_GETTERS } from '../../shell/market/trade';
import { profile } from '../../shell/profile/profile';
import { visita } from '../../social/visit/state';
import { MUNDO } from '../../social/world/state';
import { givePrize, type Prize, prizeCoins, prizeText } from '../prizes';
import { semDegraus, semEstado } from './record';
import { themeOf } from './themes';

/** Medals for the week's three goals. */
export const SEM_MEDALHA = ['🥉', '🥈', '🥇'] as const;
/** Names of the three goals. */
export const SEM_DEGRAU = ['Bronze', 'Prata', 'Ouro'] as const;

/** Returns the prizes for the three goals. They depend on the player's level. */
export const semPremios = (): readonly Prize[] => [
  [
    ['moedas', prizeCoins(250)],
    ['racao', 10],
  ],
  [
    ['moedas', prizeCoins(700)],
    ['adubo', 8],
    ['ferro', 5],
  ],
  [
    ['moedas', prizeCoins(1800)],
    ['ouro', 4],
    ['diamante', 1],
  ],
];

/**
 * True if prizes can be given and orders delivered now. On a shared farm, only the host can do that, even if the farm
 * belongs to another player.
 */
const semPodeDar = () =>
  (game.state === 'playing' || game.state === 'panel') &&
  multiplayerRole() !== 'guest' &&
  !MUNDO.isOpen;

/** Gives the prizes for all goals that were reached, but not paid yet. `pg`: number of goals whose prize was given. */
export function semPaga(): void {
  const week = semEstado();
  const reachedGoalCount = semDegraus(week);
  if (week.pg >= reachedGoalCount || !semPodeDar()) return;
  for (const [i, prize] of semPremios().entries()) {
    if (i < week.pg || i >= reachedGoalCount) continue;
    week.pg = i + 1;
    givePrize(prize, 'Evento da semana');
    if (i === 2) profile.semOuros = (profile.semOuros ?? 0) + 1;
    bannerWhenFree(
      `${SEM_MEDALHA[i]} ${SEM_DEGRAU[i]} na ${themeOf(week.ev).name}!`,
      `Você ganhou ${prizeText(prize)}`,
    );
    sfx.level();
  }
  saveGame();
}

reward.after((_, counter, _xp, count = 1) => {
  if (game.state === 'menu' || isTutorialOn() || visita.on) return; // work on a visited farm counts for its owner
  const week = semEstado();
  if (themeOf(week.ev).counters.includes(counter)) week.p += count;
});

// When the player sells everything, this keeps the items that the city's orders still need. It keeps none for guests,
// who can't deliver. `actingGuest` returns an id while the host's device runs a guest's action.
RESERVED_AMOUNT_GETTERS.semana = (item) => {
  const canDeliverHere = multiplayerRole() !== 'guest' && actingGuest() === undefined;
  const orders = (canDeliverHere && semEstado().enc) || [];
  return orders.reduce((sum, order) => sum + (order.k === item && !order.ok ? order.n : 0), 0);
};

/** Delivers one of the city's orders: `n` pieces of the item `k`. `ok` marks it as delivered. */
export function semEntrega(orderIndex: number): void {
  const week = semEstado();
  const order = week.enc?.[orderIndex];
  if (!order || order.ok) return;
  const missingCount = order.n - have(order.k);
  if (!semPodeDar()) toast('Só quem cuida da fazenda entrega para a cidade.');
  else if (missingCount > 0) toast(`Ainda ${falta(itemCountText(missingCount, order.k))}.`);
  else {
    take(order.k, order.n);
    order.ok = true;
    week.p = week.enc?.filter(({ ok: isDelivered }) => isDelivered).length ?? 0;
    sfx.coin();
    semPaga();
    saveGame();
  }
}
