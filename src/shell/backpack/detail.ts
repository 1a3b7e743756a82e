import { html, nothing, type TemplateResult } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { fmtN, fmtTime, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { isCrop, seedOf } from '../../engine/world/crop-kinds';
import { have } from '../../farm/bag';
import { dishBuff } from '../../farm/buffs';
import { eatFood } from '../../farm/eating';
import { catOf, healOf, type ItemCat, itemUseText } from '../../farm/items';
import { closePanels, toast } from '../../farm/page';
import { player } from '../../farm/player';
import { inSeason, seasonWhen } from '../../farm/seasons';
import { touch } from '../controls/touch';
import { canBar, isBarTool, selectTool, slotName, slotOf } from '../hotbar';
import { heart } from '../hud-art';
import { hotPill, sellPrice } from '../market/trade';
import { textForControls } from '../words';
import { bagOrder, bagSort, barToBag, cellBadge, owns } from './order';

/** State of the backpack's panel. Code that opens the panel may set it first. */
export const bagView = {
  cat: 'tudo' as ItemCat | 'tudo',
  /** the item whose details are shown */
  sel: '',
  /** the item that the next press on a hotbar slot puts there */
  pick: '',
  /** the slot whose item the next press on another slot moves there, or -1 */
  move: -1,
};

/** Draws the details of the selected item, beside the slots. `redraw` draws the whole backpack again. */
export const renderBagDetail = hook((redraw: () => void): TemplateResult => {
  const item = bagView.sel;
  if (!item || !owns(item)) {
    return html`
      <div class="no-item">
        ${ico('mochila')}
        <p>${touch.on ? 'Toque' : 'Clique'} num item para ver os detalhes.</p>
        <small>Segure e arraste (ou use Mover) para mudar de lugar.</small>
      </div>
      ${bagTools('', redraw)}
    `;
  }
  const price = sellPrice(item);
  const buff = dishBuff(item);
  return html`
    <div class="item-top">
      ${ico(item)}
      <h3>${slotName(item)}</h3>
      <span class="amount">${amountOf(item)}</span>
    </div>
    <p class="use">${describeUse(item)}</p>
    ${toolNote(item) ? html`<p class="use">${toolNote(item)}</p>` : nothing}
    ${buff ? html`<p class="item-buff">${buff.name}: ${buff.does} (${fmtTime(buff.seconds)})</p>` : nothing}
    ${
      price > 0
        ? html`<p class="price">${ico('moeda', 's')} Vende por <b>${fmtN(price)}</b> ${hotPill(item)}</p>`
        : nothing
    }
    <div class="item-buttons">
      ${canBar(item) ? barButtons(item, redraw) : nothing} ${healOf(item) ? eatButton(item, redraw) : nothing}
    </div>
    ${bagTools(item, redraw)}
  `;
});

/** Returns how worn a tool is, in words. Answered by the module for worn tools. */
export const toolNote = hook((_k: string): string => '');

function amountOf(item: string): string {
  if (catOf(item) === 'ferramentas') return cellBadge(item) || 'Ferramenta';
  return plural(have(item), 'unidade', 'unidades');
}

function describeUse(item: string) {
  const seed = seedOf(item);
  if (seed) {
    const offSeason = inSeason(seed) ? nothing : html` · <b>fora de época agora</b>`;
    return html`Planta no canteiro arado; regada, cresce sozinha${offSeason}`;
  }
  const heal = healOf(item);
  return [
    textForControls(itemUseText(item) ?? ''),
    heal > 0 && `comer cura ${heal} de vida`,
    isCrop(item) && `planta ${seasonWhen(item)}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

/** Draws the buttons that equip the item or take it off the hotbar. */
function barButtons(item: string, redraw: () => void) {
  const i = slotOf(item);
  const inHand = (take: () => void) => () => {
    take();
    closePanels();
  };
  if (i < 0) {
    const press = touch.on ? 'toque' : 'clique';
    return html`
      ${
        isBarTool(item)
          ? html`<button class="btn" @click=${inHand(() => (player.tool = item))}>Usar agora</button>`
          : nothing
      }
      <small>
        Arraste para a barra (ou ${press} num espaço dela) para
        ${touch.on ? 'usar.' : 'usar com a tecla.'}
      </small>
    `;
  }
  const takeOff = () => {
    barToBag(i);
    bagView.pick = '';
    redraw();
  };
  return html`
    ${
      isBarTool(item)
        ? html`<button class="btn" @click=${inHand(() => selectTool(i))}>Equipar (${i + 1})</button>`
        : nothing
    }
    <button class="btn plain" @click=${takeOff}>Tirar da barra</button>
  `;
}

function eatButton(item: string, redraw: () => void) {
  const heal = Math.round(Math.min(healOf(item), player.maxHp - player.hp));
  const hasEffect = heal > 0 || !!dishBuff(item);
  const eat = () => {
    if (eatFood(item)) redraw();
  };
  return html`
    <button class="btn" ?disabled=${!hasEffect || have(item) < 1} @click=${eat}>
      ${heart} ${hasEffect ? `Comer · ${heal > 0 ? `+${heal}` : 'bônus'}` : 'Vida cheia'}
    </button>
  `;
}

/** Draws the buttons that move the item to another slot and sort the backpack. */
function bagTools(item: string, redraw: () => void) {
  const place = item ? bagOrder.indexOf(item) : -1;
  const moving = place >= 0 && bagView.move === place;
  const move = () => {
    bagView.move = moving ? -1 : place;
    bagView.pick = '';
    redraw();
    if (!moving) toast('Toque no espaço para onde o item vai.');
  };
  const sort = () => {
    bagView.move = -1;
    bagSort();
    redraw();
  };
  return html`
    <div class="bag-tools">
      ${
        place < 0
          ? nothing
          : html`<button class="btn plain" @click=${move}>${moving ? 'Cancelar' : 'Mover'}</button>`
      }
      <button class="btn plain" @click=${sort}>Organizar</button>
    </div>
  `;
}
