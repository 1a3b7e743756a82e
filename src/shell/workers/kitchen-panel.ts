import './kitchen.css';
import { html } from 'lit-html';
import { fmtN, oA, plural, um } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { SPOT_KINDS } from '../../farm/use';
import { depositFood, kitchenFoods, MEAL, mealPoints, meals } from '../../farm/workers/kitchen';
import { workers } from '../../farm/workers/worker';
import { makePanel } from '../panels';

/** Amount that deposits all the player has, since nobody carries more. */
const ALL = 999;

export function renderKitchen(): unknown {
  const ready = meals();
  const eaters = plural(workers.length, 'trabalhador come', 'trabalhadores comem');
  const short = ready < workers.length;
  return html`
    <p class="wk-say">Deposite comida aqui. Cada trabalhador come 1 refeição por dia.</p>
    <div id="kitchenInfo" class="card ${short ? 'warn' : ''}">
      ${ico('b_cozinha')}<strong>${fmtN(ready)}</strong>
      <p>
        <b>${ready === 1 ? 'refeição pronta' : 'refeições prontas'}</b>
        <span>${eaters} 1 por dia${short ? ' · falta comida para todos' : ''}</span>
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
SPOT_KINDS.cozinha = { use: openKitchen, verb: 'Comida', ring: true };

/** Words for fractions of a meal. */
const MEALS: Record<number, string> = { 0.5: 'meia refeição', 1.5: 'uma refeição e meia' };

function foodCard(k: string) {
  const name = itemName(k);
  const n = have(k);
  const worth = mealPoints(k) / MEAL;
  const meal = MEALS[worth] ?? plural(worth, 'refeição', 'refeições');
  const put = (most: number) => () => {
    depositFood({ k, n: most });
    panel.refresh();
  };
  return html`
    <article class="card wk-food ${n ? '' : 'dim'}">
      <span class="pic">${ico(k)}<i class="count">${fmtN(n)}</i></span>
      <h3>${name}</h3>
      <p>Cada ${um(name)} vale ${meal}</p>
      <button class="btn plain" data-food=${k} ?disabled=${!n} @click=${put(1)}>Pôr 1</button>
      <button class="btn" data-food=${k} ?disabled=${!n} @click=${put(ALL)}>Pôr tod${oA(name, 2)}</button>
    </article>
  `;
}
