import { html, nothing, type TemplateResult } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { fmtN, fmtTime, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { cropOfSeeds, isCrop } from '../../engine/world/crop-kinds';
import { have } from '../../farm/bag';
import { describeDishBuff } from '../../farm/buffs';
import { eatFood } from '../../farm/eating';
import { type BackpackTab, backpackTabOf, healAmountOf, itemDescription } from '../../farm/items';
import { closePanels, toast } from '../../farm/page';
import { player } from '../../farm/player';
import { inSeason, seasonWhen } from '../../farm/seasons';
import { touch } from '../controls/touch';
import { canBar, isBarTool, selectTool, slotName, slotOf } from '../hotbar';
import { heartArt } from '../hud-art';
import { hotPill, sellPrice } from '../market/trade';
import { adaptTextToControls } from '../words';
import { bagOrder, bagSort, barToBag, cellBadge, owns } from './slots';

/** State of the backpack's panel. Code that opens the panel may set it first. */
export const bagView = {
  category: 'tudo' as BackpackTab | 'tudo',
  /** the item whose details are shown */
  selectedItem: '',
  /** the item that the player is putting on the hotbar, or '': the next hotbar slot they press receives it */
  itemToPlace: '',
  /** index of the backpack slot whose item the player is moving, or -1: the next slot they press receives it */
  slotToMove: -1,
};

/** Draws the details of the selected item, beside the slots. */
export const renderBagDetail = hook((): TemplateResult => {
  const item = bagView.selectedItem;
  if (!item || !owns(item)) {
    return html`
      <div class="no-item">
        ${ico('mochila')}
        <p>${touch.on ? 'Toque' : 'Clique'} num item para ver os detalhes.</p>
        <small>Segure e arraste (ou use Mover) para mudar de lugar.</small>
      </div>
      ${bagTools('')}
    `;
  }
  const price = sellPrice(item);
  const buff = describeDishBuff(item);
  return html`
    <div class="item-top">
      ${ico(item)}
      <h3>${slotName(item)}</h3>
      <span class="amount">${amountText(item)}</span>
    </div>
    <p class="use">${describeItemUse(item)}</p>
    ${toolWearText(item) ? html`<p class="use">${toolWearText(item)}</p>` : nothing}
    ${buff ? html`<p class="item-buff">${buff.name}: ${buff.effect} (${fmtTime(buff.seconds)})</p>` : nothing}
    ${
      price > 0
        ? html`<p class="price">${ico('moeda', 's')} Vende por <b>${fmtN(price)}</b> ${hotPill(item)}</p>`
        : nothing
    }
    <div class="item-buttons">
      ${canBar(item) ? barButtons(item) : nothing} ${healAmountOf(item) ? renderEatButton(item) : nothing}
    </div>
    ${bagTools(item)}
  `;
});

/** Returns how worn a tool is, in words. Implemented by the module for tool wear. */
export const toolWearText = hook((_item: string): string => '');

function amountText(item: string): string {
  if (backpackTabOf(item) === 'ferramentas') return cellBadge(item) || 'Ferramenta';
  return plural(have(item), 'unidade', 'unidades');
}

function describeItemUse(item: string) {
  const seed = cropOfSeeds(item);
  if (seed) {
    const offSeason = inSeason(seed) ? nothing : html` · <b>fora de época agora</b>`;
    return html`Planta no canteiro arado; regada, cresce sozinha${offSeason}`;
  }
  const heal = healAmountOf(item);
  return [
    adaptTextToControls(itemDescription(item) ?? ''),
    heal > 0 && `comer cura ${heal} de vida`,
    isCrop(item) && `planta ${seasonWhen(item)}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

/** Draws the buttons that equip the item or take it off the hotbar. */
function barButtons(item: string) {
  const barSlot = slotOf(item);
  const closePanelsAfter = (equip: () => void) => () => {
    equip();
    closePanels();
  };
  if (barSlot < 0) {
    const pressVerb = touch.on ? 'toque' : 'clique';
    return html`
      ${
        isBarTool(item)
          ? html`<button class="btn" @click=${closePanelsAfter(() => (player.tool = item))}>Usar agora</button>`
          : nothing
      }
      <small>
        Arraste para a barra (ou ${pressVerb} num espaço dela) para
        ${touch.on ? 'usar.' : 'usar com a tecla.'}
      </small>
    `;
  }
  const takeOff = () => {
    barToBag(barSlot);
    bagView.itemToPlace = '';
  };
  return html`
    ${
      isBarTool(item)
        ? html`<button class="btn" @click=${closePanelsAfter(() => selectTool(barSlot))}>Equipar (${barSlot + 1})</button>`
        : nothing
    }
    <button class="btn plain" @click=${takeOff}>Tirar da barra</button>
  `;
}

function renderEatButton(item: string) {
  const heal = Math.round(Math.min(healAmountOf(item), player.maxHp - player.hp));
  const hasEffect = heal > 0 || !!describeDishBuff(item);
  return html`
    <button class="btn" ?disabled=${!hasEffect || have(item) < 1} @click=${() => eatFood(item)}>
      ${heartArt} ${hasEffect ? `Comer · ${heal > 0 ? `+${heal}` : 'bônus'}` : 'Vida cheia'}
    </button>
  `;
}

/** Draws the buttons that move the item to another slot and sort the backpack. */
function bagTools(item: string) {
  const bagSlot = item ? bagOrder.indexOf(item) : -1;
  const isMoving = bagSlot >= 0 && bagView.slotToMove === bagSlot;
  const toggleMoving = () => {
    bagView.slotToMove = isMoving ? -1 : bagSlot;
    bagView.itemToPlace = '';
    if (!isMoving) toast('Toque no espaço para onde o item vai.');
  };
  const sort = () => {
    bagView.slotToMove = -1;
    bagSort();
  };
  return html`
    <div class="bag-tools">
      ${
        bagSlot < 0
          ? nothing
          : html`<button class="btn plain" @click=${toggleMoving}>${isMoving ? 'Cancelar' : 'Mover'}</button>`
      }
      <button class="btn plain" @click=${sort}>Organizar</button>
    </div>
  `;
}
