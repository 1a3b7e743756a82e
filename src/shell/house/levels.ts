import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtTime } from '../../engine/core/texts';
import { growTime, HOUSE_LVLS, type HouseLevelDef, lvlOk, nextHouseLevel } from '../../farm/house';
import { RECIPES } from '../../farm/interior/recipes';
import { costChips } from '../building/costs';
import { houseUnlocks } from '../profile/profile';

houseUnlocks.answer((lvl) => nextHouseLevel()?.req === lvl);

const levelOf = (lvl: number) => HOUSE_LVLS[lvl] as HouseLevelDef;

const cakeTime = ({ cookSpd }: HouseLevelDef) =>
  Math.max(1, Math.round((RECIPES.bolo?.time ?? 0) / cookSpd));

/** Returns what a level offers, for the house's panel: [icon, label, value]. */
export function houseRows(lvl: number): [icon: string, label: string, value: string][] {
  const row = levelOf(lvl);
  return [
    ['fogao', 'Fogão', `${row.cook} porções por vez`],
    ['bolo', 'Cozinhar um bolo', `${cakeTime(row)} s`],
    ['cenoura', 'Cenoura crescer', `${growTime('cenoura', lvl)} s`],
    ['ovo', 'Ovo e leite', `${fmtTime(row.feedT)} após a ração`],
  ];
}

/** Returns what a level offers, in three short lines. */
export function houseGains(lvl: number): string[] {
  const { cook, cookSpd, feedT } = levelOf(lvl);
  const faster = cookSpd > 1 ? `, ${Math.round(100 * (cookSpd - 1))}% mais rápido` : '';
  return [
    `Fogão: até ${cook} porções por vez${faster}`,
    `Cenoura cresce em ${growTime('cenoura', lvl)} s`,
    `Ovo e leite ${fmtTime(feedT)} depois da ração`,
  ];
}

/** Draws what the next renovation requires: the player's level, materials and coins. */
export function priceChips(next: HouseLevelDef) {
  const { req = 1, cost = {}, coins = 0 } = next;
  return [
    html`<span class="cost lvl ${lvlOk(next) ? '' : 'miss'}" title="Nível do jogador">Nv ${req}</span>`,
    ...costChips(cost, coins),
  ];
}

/** Returns the first requirement that the player doesn't meet, or null if the renovation can start. */
export function missingForReforma(): { level: number } | { coins: number } | null {
  const next = nextHouseLevel();
  if (next && !lvlOk(next)) return { level: next.req ?? 1 };
  const missingCoins = (next?.coins ?? 0) - game.coins;
  return missingCoins > 0 ? { coins: missingCoins } : null;
}
