import { game } from '../../engine/core/game';
import { falta } from '../../engine/core/texts';
import { bannerWhenFree } from '../../engine/effects/banner';
import { sfx } from '../../engine/sound/sfx';
import { have, take } from '../../farm/bag';
import { actingGuest, netMode } from '../../farm/deed';
import { itemCountText } from '../../farm/items';
import { reward } from '../../farm/money';
import { saveGame, toast, tutorialOn } from '../../farm/page';
import { updateHUD } from '../../shell/hud';
import { RESERVES } from '../../shell/market/trade';
import { MONEY_IN, profile } from '../../shell/profile/profile';
import { visita } from '../../social/visit/state';
import { MUNDO } from '../../social/world/state';
import { type Goods, givePrize, prizeCoins, prizeText } from '../goods';
import { semDegraus, semEstado } from './record';
import { themeOf } from './themes';

const INCOME_KIND = 'Evento da semana';
MONEY_IN[INCOME_KIND] = INCOME_KIND;

export const SEM_MEDALHA = ['🥉', '🥈', '🥇'] as const;
export const SEM_DEGRAU = ['Bronze', 'Prata', 'Ouro'] as const;

export const semPremios = (): readonly Goods[] => [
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

/** True if prizes can be given now: the player is on a farm that is saved with them. */
const semPodeDar = () =>
  (game.state === 'playing' || game.state === 'panel') && netMode() !== 'guest' && !MUNDO.aberto;

/** Gives the prizes of all steps that were reached since the last time. */
export function semPaga(): void {
  const week = semEstado();
  const reached = semDegraus(week);
  if (week.pg >= reached || !semPodeDar()) return;
  for (const [i, prize] of semPremios().entries()) {
    if (i < week.pg || i >= reached) continue;
    week.pg = i + 1;
    givePrize(prize, INCOME_KIND);
    if (i === 2) profile.semOuros = (profile.semOuros ?? 0) + 1;
    bannerWhenFree(
      `${SEM_MEDALHA[i]} ${SEM_DEGRAU[i]} na ${themeOf(week.ev).nome}!`,
      `Você ganhou ${prizeText(prize)}`,
    );
    sfx.level();
  }
  updateHUD();
  saveGame();
}

reward.after((_, stat, _xp, n = 1) => {
  if (game.state === 'menu' || tutorialOn() || visita.on) return; // work on a visited farm counts for its owner
  const week = semEstado();
  if (themeOf(week.ev).stats.includes(stat)) week.p += n;
});

// not for guests: they deliver what they have on their own farm
RESERVES.semana = (k) => {
  const own = netMode() !== 'guest' && actingGuest() === undefined;
  const orders = (own && semEstado().enc) || [];
  return orders.reduce((sum, o) => sum + (o.k === k && !o.ok ? o.n : 0), 0);
};

/** Delivers one of the city's orders. */
export function semEntrega(i: number): void {
  const week = semEstado();
  const order = week.enc?.[i];
  if (!order || order.ok) return;
  const missing = order.n - have(order.k);
  if (!semPodeDar()) toast('Entregue quando estiver na sua fazenda.');
  else if (missing > 0) toast(`Ainda ${falta(itemCountText(missing, order.k))}.`);
  else {
    take(order.k, order.n);
    order.ok = true;
    week.p = week.enc?.filter(({ ok }) => ok).length ?? 0;
    sfx.coin();
    semPaga();
    saveGame();
  }
}
