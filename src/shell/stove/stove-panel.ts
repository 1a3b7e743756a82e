import './stove-panel.css';
import { html, nothing } from 'lit-html';
import { clamp } from '../../engine/core/maths';
import { falta, fmtN, fmtTime, upFirst } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { dishBuff } from '../../farm/buffs';
import { cookTime, houseL } from '../../farm/house';
import { ingHave, portionsOf, RECIPES, recipeOf } from '../../farm/interior/recipes';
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
let order: string[] = [];
let chosen = '';

/** Returns how many ingredients are missing for one portion. */
const lacking = (k: string) =>
  Object.entries(recipeOf(k)?.need ?? {}).reduce(
    (sum, [item, n]) => sum + Math.max(0, n - ingHave(item)),
    0,
  );

/** Returns all recipes, those with the fewest missing ingredients first. */
const recipeOrder = () => Object.keys(RECIPES).sort((a, b) => lacking(a) - lacking(b));

/** Returns the maximum number of portions that the stove and the ingredients allow. */
const cookMax = (k: string) => Math.min(houseL().cook, portionsOf(k));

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
      cards: order.map(recipeCard),
      foot: status(),
      side: details(chosen),
    }),
});

openCook.answer(() => {
  order = recipeOrder();
  if (!order.includes(chosen) || !cookMax(chosen)) chosen = order[0] ?? '';
  panel.open();
});

stoveChanged.after(() => panel.refresh());

function recipeCard(k: string) {
  const most = cookMax(k);
  return card({
    key: k,
    icon: k,
    name: itemName(k),
    on: k === chosen,
    dim: !most,
    line: html`${ico('moeda', 's')}${fmtN(sellPrice(k))}`,
    badge: k === hotItem() ? 'em alta' : undefined,
    count: most ? `×${most}` : undefined,
    press: () => {
      chosen = k;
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
        <small>${done ? 'Pronto!' : upFirst(falta(fmtTime(Math.ceil(total - t))))}</small>
      </p>
      ${done ? html`<button id="cookTake" class="btn" @click=${() => takeDish({})}>Pegar ${qty}</button>` : nothing}
    </div>
  `;
}

// --- the chosen recipe ---

function details(k: string) {
  const recipe = recipeOf(k);
  if (!recipe) return nothing;
  const most = cookMax(k);
  const n = clamp(cookQty[k] ?? 1, 1, Math.max(1, most));
  cookQty[k] = n;
  const each = cookTime(recipe);
  const step = (by: number) => {
    cookQty[k] = n + by;
    panel.refresh();
  };
  const buff = dishBuff(k);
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
      ${stepperHtml(`cook:${k}`, n, Math.max(1, most), step)}
      <span>${n} × ${each} s = <b>${fmtTime(n * each)}</b></span>
    </div>
  `;
  const free = !stove.recipe;
  const button = html`
    <button
      class="btn go"
      data-cook=${k}
      ?disabled=${!free || most < n}
      @click=${() => startCooking({ k, n })}
    >
      ${free ? `Cozinhar ${n}` : 'Fogão ocupado'}
    </button>
  `;
  const hot = k === hotItem() ? ' (em alta hoje)' : '';
  return side(
    {
      label: 'Receita escolhida',
      icon: k,
      name: itemName(k),
      line: `Até ${houseL().cook} por vez · vende por ${fmtN(sellPrice(k))} cada${hot}`,
      text: html`Comer cura ${healOf(k)}${buff ? html` · bônus: <b title=${buff.does}>${buff.name.toLowerCase()}</b>` : nothing}`,
    },
    needs,
    button,
  );
}
