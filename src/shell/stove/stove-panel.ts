import './stove-panel.css';
import { html, nothing } from 'lit-html';
import { clamp } from '../../engine/core/maths';
import { capitalize, falta, fmtN, fmtTime } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { describeDishBuff } from '../../farm/buffs';
import { cookTime, houseL } from '../../farm/house';
import { countCookablePortions, findRecipe, ingHave, RECIPES } from '../../farm/interior/recipes';
import {
  openCook,
  startCooking,
  stove,
  stoveDone,
  stoveTotal,
  takeDish,
} from '../../farm/interior/stove';
import { healAmountOf, itemName } from '../../farm/items';
import { card, cardBoard, itemDetails } from '../board';
import { hotItem, sellPrice } from '../market/trade';
import { makePanel } from '../panels';
import { stepperHtml } from '../stepper';

/** Portions chosen for each recipe, kept until the page closes. */
const cookQty: Record<string, number> = {};

/** Recipes in the order of their cards. Sorted only when the panel opens, so that no card moves. */
let shownRecipes: string[] = [];
let chosenRecipe = '';

/** Returns how many ingredients are missing for one portion. */
const countMissing = (recipeKey: string) =>
  Object.entries(findRecipe(recipeKey)?.ingredients ?? {}).reduce(
    (sum, [item, neededCount]) => sum + Math.max(0, neededCount - ingHave(item)),
    0,
  );

/** Returns all recipes, those with the fewest missing ingredients first. */
const recipeOrder = () => Object.keys(RECIPES).sort((a, b) => countMissing(a) - countMissing(b));

/** Returns the maximum number of portions that the stove and the ingredients allow. */
const cookMax = (recipeKey: string) => Math.min(houseL().cook, countCookablePortions(recipeKey));

const stovePanel = makePanel({
  id: 'cook',
  title: 'Fogão a lenha',
  icon: 'fogao',
  isWide: true,
  headerContent: () =>
    html`<p class="cook-intro">Escolha a receita e quantas porções. Continua cozinhando mesmo se você sair de casa.</p>`,
  draw: () =>
    cardBoard({
      id: 'cook',
      listId: 'cookList',
      cards: shownRecipes.map(recipeCard),
      footer: renderStoveStatus(),
      details: renderRecipeDetails(chosenRecipe),
    }),
});

openCook.answer(() => {
  shownRecipes = recipeOrder();
  if (!shownRecipes.includes(chosenRecipe) || !cookMax(chosenRecipe))
    chosenRecipe = shownRecipes[0] ?? '';
  stovePanel.open();
});

function recipeCard(recipeKey: string) {
  const maxPortions = cookMax(recipeKey);
  return card({
    key: recipeKey,
    icon: recipeKey,
    name: itemName(recipeKey),
    isSelected: recipeKey === chosenRecipe,
    isDimmed: !maxPortions,
    subtitle: html`${ico('moeda', 's')}${fmtN(sellPrice(recipeKey))}`,
    badge: recipeKey === hotItem() ? 'em alta' : undefined,
    count: maxPortions ? `×${maxPortions}` : undefined,
    onPress: () => (chosenRecipe = recipeKey),
  });
}

// --- what is on the stove ---

function renderStoveStatus() {
  const { recipe, qty, t: time } = stove;
  if (!recipe) {
    return html`
      <div class="cook-now">
        ${ico('fogao')}<p><b>Fogão livre</b> <small>Escolha uma receita e a quantidade.</small></p>
      </div>
    `;
  }
  const totalTime = stoveTotal();
  const isDone = stoveDone();
  const percent = Math.min(100, (100 * time) / totalTime).toFixed(1);
  return html`
    <div class="cook-now ${isDone ? 'done' : 'cooking'}">
      ${ico(recipe)}
      <p>
        <b>${qty} × ${itemName(recipe)}</b>
        <span class="bar"><i style="width:${percent}%"></i></span>
        <small>${isDone ? 'Pronto!' : capitalize(falta(fmtTime(Math.ceil(totalTime - time))))}</small>
      </p>
      ${isDone ? html`<button id="cookTake" class="btn" @click=${() => takeDish({})}>Pegar ${qty}</button>` : nothing}
    </div>
  `;
}

// --- the chosen recipe ---

function renderRecipeDetails(recipeKey: string) {
  const recipe = findRecipe(recipeKey);
  if (!recipe) return nothing;
  const maxPortions = cookMax(recipeKey);
  const portions = clamp(cookQty[recipeKey] ?? 1, 1, Math.max(1, maxPortions));
  const portionTime = cookTime(recipe);
  const changePortions = (change: number) => {
    cookQty[recipeKey] = portions + change;
  };
  const buff = describeDishBuff(recipeKey);
  const needs = html`
    <div class="cook-needs">
      ${Object.entries(recipe.ingredients).map(([item, perPortion]) => {
        const available = ingHave(item);
        const name = item === 'peixe' ? 'Qualquer peixe' : itemName(item);
        return html`
          <span class=${available < perPortion * portions ? 'miss' : ''} title=${name}>
            ${ico(item)}<b>${fmtN(available)}/${perPortion * portions}</b>
          </span>
        `;
      })}
    </div>
    <div class="cook-time">
      ${stepperHtml(`cook:${recipeKey}`, portions, Math.max(1, maxPortions), changePortions)}
      <span>${portions} × ${portionTime} s = <b>${fmtTime(portions * portionTime)}</b></span>
    </div>
  `;
  const isStoveFree = !stove.recipe;
  const button = html`
    <button
      class="btn go"
      data-cook=${recipeKey}
      ?disabled=${!isStoveFree || maxPortions < portions}
      @click=${() => startCooking({ k: recipeKey, n: portions })}
    >
      ${isStoveFree ? `Cozinhar ${portions}` : 'Fogão ocupado'}
    </button>
  `;
  const hotItemText = recipeKey === hotItem() ? ' (em alta hoje)' : '';
  return itemDetails(
    {
      label: 'Receita escolhida',
      icon: recipeKey,
      name: itemName(recipeKey),
      subtitle: `Até ${houseL().cook} por vez · vende por ${fmtN(sellPrice(recipeKey))} cada${hotItemText}`,
      description: html`Comer cura ${healAmountOf(recipeKey)}${buff ? html` · bônus: <b title=${buff.effect}>${buff.name.toLowerCase()}</b>` : nothing}`,
    },
    needs,
    button,
  );
}
