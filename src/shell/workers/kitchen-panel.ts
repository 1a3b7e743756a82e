import './kitchen.css';
import { html } from 'lit-html';
import { articleOf, fmtN, indefiniteArticleOf, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { SPOT_KINDS } from '../../farm/use';
import {
  depositFood,
  kitchenFoods,
  kitchenPointsOf,
  MEAL_POINTS,
  meals,
} from '../../farm/workers/kitchen';
import { workers } from '../../farm/workers/worker';
import { makePanel } from '../panels';

/** Number of portions for the button that deposits all of them: more than anybody carries. */
const ALL_PORTIONS = 999;

export function renderKitchen(): unknown {
  const readyMeals = meals();
  const eatersText = plural(workers.length, 'trabalhador come', 'trabalhadores comem');
  const hasTooFewMeals = readyMeals < workers.length;
  return html`
    <p class="wk-say">Deposite comida aqui. Cada trabalhador come 1 refeição por dia.</p>
    <div id="kitchenInfo" class="card ${hasTooFewMeals ? 'warn' : ''}">
      ${ico('b_cozinha')}<strong>${fmtN(readyMeals)}</strong>
      <p>
        <b>${readyMeals === 1 ? 'refeição pronta' : 'refeições prontas'}</b>
        <span>${eatersText} 1 por dia${hasTooFewMeals ? ' · falta comida para todos' : ''}</span>
      </p>
    </div>
    <div id="foodList">${kitchenFoods().map(foodCard)}</div>
  `;
}

const panel = makePanel({
  id: 'kitchen',
  title: 'Cozinha dos trabalhadores',
  icon: 'b_cozinha',
  draw: () => renderKitchen(),
});

export const openKitchen = () => void panel.open();
SPOT_KINDS.cozinha = { use: openKitchen, buttonLabel: 'Comida', hasGroundRing: true };

/** Words for fractions of a meal. */
const MEAL_FRACTION_TEXTS: Record<number, string> = {
  0.5: 'meia refeição',
  1.5: 'uma refeição e meia',
};

function foodCard(food: string) {
  const name = itemName(food);
  const ownedCount = have(food);
  const mealCount = kitchenPointsOf(food) / MEAL_POINTS;
  const mealText = MEAL_FRACTION_TEXTS[mealCount] ?? plural(mealCount, 'refeição', 'refeições');
  const deposit = (maxCount: number) => () => depositFood({ k: food, n: maxCount });
  return html`
    <article class="card wk-food ${ownedCount ? '' : 'dim'}">
      <span class="pic">${ico(food)}<i class="count">${fmtN(ownedCount)}</i></span>
      <h3>${name}</h3>
      <p>Cada ${indefiniteArticleOf(name)} vale ${mealText}</p>
      <button class="btn plain" data-food=${food} ?disabled=${!ownedCount} @click=${deposit(1)}>Pôr 1</button>
      <button class="btn" data-food=${food} ?disabled=${!ownedCount} @click=${deposit(ALL_PORTIONS)}>Pôr tod${articleOf(name, 2)}</button>
    </article>
  `;
}
