import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtTime } from '../../engine/core/texts';
import { growTime, HOUSE_LVLS, type HouseLevelDef, lvlOk, nextHouseLevel } from '../../farm/house';
import { RECIPES } from '../../farm/interior/recipes';
import { costChips } from '../building/costs';
import { houseUnlocks } from '../profile/profile';

houseUnlocks.answer((lvl) => nextHouseLevel()?.requiredLevel === lvl);

const houseLevelOf = (lvl: number) => HOUSE_LVLS[lvl] as HouseLevelDef;

const cakeTime = ({ cookingSpeed }: HouseLevelDef) =>
  Math.max(1, Math.round((RECIPES.bolo?.cookingTime ?? 0) / cookingSpeed));

/** Returns what the house offers at this level, for its panel: [icon, label, value]. */
export function houseRows(lvl: number): [icon: string, label: string, value: string][] {
  const level = houseLevelOf(lvl);
  return [
    ['fogao', 'Fogão', `${level.cook} porções por vez`],
    ['bolo', 'Cozinhar um bolo', `${cakeTime(level)} s`],
    ['cenoura', 'Cenoura crescer', `${growTime('cenoura', lvl)} s`],
    ['ovo', 'Ovo e leite', `${fmtTime(level.productionTime)} após a ração`],
  ];
}

/** Returns what the house offers at this level, in three short lines. */
export function houseGains(lvl: number): string[] {
  const { cook: maxPortions, cookingSpeed, productionTime } = houseLevelOf(lvl);
  const speedText =
    cookingSpeed > 1 ? `, ${Math.round(100 * (cookingSpeed - 1))}% mais rápido` : '';
  return [
    `Fogão: até ${maxPortions} porções por vez${speedText}`,
    `Cenoura cresce em ${growTime('cenoura', lvl)} s`,
    `Ovo e leite ${fmtTime(productionTime)} depois da ração`,
  ];
}

/** Draws what the next renovation requires: the player's level, materials and coins. */
export function requirementChips(nextLevel: HouseLevelDef) {
  const { requiredLevel = 1, cost = {}, coins = 0 } = nextLevel;
  return [
    html`<span class="cost lvl ${lvlOk(nextLevel) ? '' : 'miss'}" title="Nível do jogador">Nv ${requiredLevel}</span>`,
    ...costChips(cost, coins),
  ];
}

/** Returns the first requirement that the player doesn't meet, or null if the renovation can start. */
export function missingForRenovation(): { level: number } | { coins: number } | null {
  const nextLevel = nextHouseLevel();
  if (nextLevel && !lvlOk(nextLevel)) return { level: nextLevel.requiredLevel ?? 1 };
  const missingCoins = (nextLevel?.coins ?? 0) - game.coins;
  return missingCoins > 0 ? { coins: missingCoins } : null;
}
