import './stove-panel.css';
import { html, nothing } from 'lit-html';
import { clamp } from '../../engine/core/maths';
import { capitalize, falta, fmtN, fmtTime } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { dishBuff } from '../../farm/buffs';
import { cookTime, houseL } from '../../farm/house';
import { countPortions, findRecipe, ingHave, RECIPES } from '../../farm/interior/recipes';
import {
  openCook,
  startCooking,
  stove,
  stoveChanged,
  stoveDone,
  stoveTotal,
  takeDish,
} from '../../farm/interior/stove';
import { healOf, itemName } from '../../farm/items';
import { board, card, side } from '../board';
import { hotItem, sellPrice } from '../market/trade';
import { makePanel } from '../panels';
import { stepperHtml } from '../stepper';

/** Portions chosen for each recipe, kept until the page closes. */
const cookQty: Record<string, number> = {};

/** Recipes in the order of their cards. Sorted only when the panel opens, so that no card moves. */
let cardOrder: string[] = [];
let chosenRecipe = '';

/** Returns how many ingredients are missing for one portion. */
const countMissing = (recipeKey: string) =>
  Object.entries(findRecipe(recipeKey)?.need ?? {}).reduce(
    (sum, [item, n]) => sum + Math.max(0, n - ingHave(item)),
    0,
  );

/** Returns all recipes, those with the fewest missing ingredients first. */
const recipeOrder = () => Object.keys(RECIPES).sort((a, b) => countMissing(a) - countMissing(b));

/** Returns the maximum number of portions that the stove and the ingredients allow. */
const cookMax = (recipeKey: string) => Math.min(houseL().cook, countPortions(recipeKey));

const panel = makePanel({
  id: 'cook',
  title: 'Fogão a lenha',
  icon: 'fogao',
  wide: true,
  head: () =>
    html`<p class="cook-intro">Escolha a receita e quantas porções. Continua cozinhando mesmo se você sair de casa.</p>`,
  draw: () =>
    board({
      id: 'cook',
      listId: 'cookList',
      cards: cardOrder.map(recipeCard),
      foot: status(),
      side: drawDetails(chosenRecipe),
    }),
});

openCook.answer(() => {
  cardOrder = recipeOrder();
  if (!cardOrder.includes(chosenRecipe) || !cookMax(chosenRecipe))
    chosenRecipe = cardOrder[0] ?? '';
  panel.open();
});

stoveChanged.after(() => panel.refresh());

function recipeCard(recipeKey: string) {
  const maxPortions = cookMax(recipeKey);
  return card({
    key: recipeKey,
    icon: recipeKey,
    name: itemName(recipeKey),
    on: recipeKey === chosenRecipe,
    dim: !maxPortions,
    line: html`${ico('moeda', 's')}${fmtN(sellPrice(recipeKey))}`,
    badge: recipeKey === hotItem() ? 'em alta' : undefined,
    count: maxPortions ? `×${maxPortions}` : undefined,
    press: () => {
      chosenRecipe = recipeKey;
      panel.refresh();
    },
  });
}

// --- what is on the stove ---

function status() {
  const { recipe, qty, t } = stove;
  if (!recipe) {
    return html`
      <div class="cook-now">
        ${ico('fogao')}<p><b>Fogão livre</b> <small>Escolha uma receita e a quantidade.</small></p>
      </div>
    `;
  }
  const total = stoveTotal();
  const done = stoveDone();
  const share = Math.min(100, (100 * t) / total).toFixed(1);
  return html`
    <div class="cook-now ${done ? 'done' : 'cooking'}">
      ${ico(recipe)}
      <p>
        <b>${qty} × ${itemName(recipe)}</b>
        <span class="bar"><i style="width:${share}%"></i></span>
        <small>${done ? 'Pronto!' : capitalize(falta(fmtTime(Math.ceil(total - t))))}</small>
      </p>
      ${done ? html`<button id="cookTake" class="btn" @click=${() => takeDish({})}>Pegar ${qty}</button>` : nothing}
    </div>
  `;
}

// --- the chosen recipe ---

function drawDetails(recipeKey: string) {
  const recipe = findRecipe(recipeKey);
  if (!recipe) return nothing;
  const maxPortions = cookMax(recipeKey);
  const n = clamp(cookQty[recipeKey] ?? 1, 1, Math.max(1, maxPortions));
  cookQty[recipeKey] = n;
  const portionTime = cookTime(recipe);
  const step = (by: number) => {
    cookQty[recipeKey] = n + by;
    panel.refresh();
  };
  const buff = dishBuff(recipeKey);
  const needs = html`
    <div class="cook-needs">
      ${Object.entries(recipe.need).map(([item, one]) => {
        const has = ingHave(item);
        const name = item === 'peixe' ? 'Qualquer peixe' : itemName(item);
        return html`
          <span class=${has < one * n ? 'miss' : ''} title=${name}>
            ${ico(item)}<b>${fmtN(has)}/${one * n}</b>
          </span>
        `;
      })}
    </div>
    <div class="cook-time">
      ${stepperHtml(`cook:${recipeKey}`, n, Math.max(1, maxPortions), step)}
      <span>${n} × ${portionTime} s = <b>${fmtTime(n * portionTime)}</b></span>
    </div>
  `;
  const free = !stove.recipe;
  const button = html`
    <button
      class="btn go"
      data-cook=${recipeKey}
      ?disabled=${!free || maxPortions < n}
      @click=${() => startCooking({ k: recipeKey, n })}
    >
      ${free ? `Cozinhar ${n}` : 'Fogão ocupado'}
    </button>
  `;
  const hot = recipeKey === hotItem() ? ' (em alta hoje)' : '';
  return side(
    {
      label: 'Receita escolhida',
      icon: recipeKey,
      name: itemName(recipeKey),
      line: `Até ${houseL().cook} por vez · vende por ${fmtN(sellPrice(recipeKey))} cada${hot}`,
      text: html`Comer cura ${healOf(recipeKey)}${buff ? html` · bônus: <b title=${buff.does}>${buff.name.toLowerCase()}</b>` : nothing}`,
    },
    needs,
    button,
  );
}
