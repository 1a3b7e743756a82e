import './shop.css';
import './gifts';
import './celebration';
import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { booleanSchema } from '../../engine/core/schemas';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { closePanels, isTutorialOn } from '../../farm/page';
import { acct } from '../../online/account/state';
import { cardBoard, categoryTabs } from '../../shell/board';
import { bindPanelKey } from '../../shell/controls/keys';
import { storedValue } from '../../shell/device';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { isPlayerBusyInWindow, makePanel } from '../../shell/panels';
import { lojaEmblema } from './badge';
import {
  buyConfirmation,
  lojaComprar,
  lojaFesta,
  lojaJa,
  lojaPendentes,
  shopState,
} from './buying';
import { lojaBonus, lojaChips } from './contents';
import { isFarmOwner } from './delivery';
import { LOJA_PROD, type ShopProductDef } from './products';
import { lojaPlay, requestPrices } from './store';

/** Whether the shop has ever been opened on this device. */
const storedWasShopOpened = storedValue('trv-loja-visto', booleanSchema, false);
let wasShopOpened = storedWasShopOpened.read();

const LOJA_TABS = [
  { key: 'moedas', label: 'Moedas', icon: 'moeda' },
  { key: 'kits', label: 'Kits', icon: 'mochila' },
  { key: 'combos', label: 'Combos', icon: 'lj_estrela' },
] as const;
let selectedTab: ShopProductDef['tab'] = 'moedas';

const priceFormat = new Intl.NumberFormat('pt-BR', { minimumFractionDigits: 2 });
/** Returns a product's price as text. */
const lojaPrecoTxt = (productId: string, { priceCents }: ShopProductDef) =>
  shopState.prices[productId] ?? `R$ ${priceFormat.format(priceCents / 100)}`;

function buyButtonText(productId: string, product: ShopProductDef) {
  if (lojaJa(productId)) return 'Já comprado';
  if (shopState.productInPayment === productId) return 'Processando…';
  return buyConfirmation.isPending(productId)
    ? `Confirmar ${lojaPrecoTxt(productId, product)}`
    : lojaPrecoTxt(productId, product);
}

function renderProductCard(productId: string, product: ShopProductDef) {
  const bonus = lojaBonus(product);
  const isOwned = lojaJa(productId);
  return html`
    <article class="card lj-card ${product.ribbonText ? 'best' : ''} ${isOwned ? 'had' : ''}" data-card=${productId}>
      ${product.ribbonText ? html`<em class="lj-tag">${product.ribbonText}</em>` : nothing}
      ${bonus ? html`<span class="lj-extra">+${bonus}%<small>extra</small></span>` : nothing}
      ${lojaEmblema(product)}
      <h3>${product.name}</h3>
      ${
        product.tab === 'moedas'
          ? html`<p class="lj-coins">${ico('moeda', 's')}<b>${fmtN(product.coins ?? 0)}</b></p>`
          : html`
              <p>${product.description}</p>
              <ul>
                ${lojaChips(product).map(
                  ({ icon, amountText, name, hint }) =>
                    html`<li title=${`${amountText} ${hint ?? name}`}>${ico(icon, 's')}<b>${amountText}</b> ${name}</li>`,
                )}
              </ul>
            `
      }
      <button class="btn ${buyConfirmation.isPending(productId) ? '' : whyPlayerCannotBuy() ? 'plain' : 'sun'}" ?disabled=${isOwned || shopState.productInPayment === productId}
        @click=${() => lojaComprar(productId)}>${buyButtonText(productId, product)}</button>
    </article>
  `;
}

/** Returns why the player can't buy anything; an empty text if they can. */
function whyPlayerCannotBuy() {
  if (!isFarmOwner()) {
    return 'Só o dono da fazenda compra. Entre na sua fazenda para usar a loja.';
  }
  if (!lojaPlay()) {
    return 'As compras só funcionam no app da Google Play, com o pagamento confirmado pela loja.';
  }
  return acct.user
    ? ''
    : 'Entre na sua conta para comprar: assim a compra fica guardada e protegida.';
}

const shopPanel = makePanel({
  id: 'lojaPanel',
  title: 'Loja',
  icon: 'loja',
  visitorAccess: true,
  // the warning about real money is in the header, where no message ever covers it
  headerContent: () => html`
    <p class="lj-adult">É dinheiro de verdade: peça a um adulto.</p>
    <span class="pill lj-purse">${ico('moeda', 's')}<b>${fmtN(game.coins)}</b></span>
  `,
  isWide: true,
  draw: () =>
    cardBoard({
      id: `loja:${selectedTab}`,
      categoryColumn: categoryTabs(LOJA_TABS, selectedTab, (newTab) => {
        selectedTab = newTab;
        buyConfirmation.cancel();
      }),
      cards: Object.entries(LOJA_PROD).flatMap(([productId, product]) =>
        product.tab === selectedTab ? renderProductCard(productId, product) : [],
      ),
      footer: html`<p class="lj-note">${whyPlayerCannotBuy() || 'Ofertas especiais para a sua fazenda crescer mais rápido!'}</p>`,
    }),
});
// closes the shop before a celebration, because its panel would cover the coin display, to which icons of coins fly
lojaFesta.wrap((inner) => (...details) => {
  if (shopPanel.isOpen() && !isPlayerBusyInWindow()) closePanels();
  inner(...details);
});

/** Opens the shop. */
function lojaOpen() {
  if (!shopPanel.open()) return;
  wasShopOpened = true;
  storedWasShopOpened.write(true);
  buyConfirmation.cancel();
  lojaPendentes();
  if (lojaPlay() && !Object.keys(shopState.prices).length) requestPrices(Object.keys(LOJA_PROD));
}

bindPanelKey('l', shopPanel.isOpen, lojaOpen);

HUD_BUTTONS.push({
  id: 'lojaBtn',
  label: 'Loja',
  icon: 'loja',
  shortcut: 'L',
  // no badge for players who can't buy anything
  badge: () => (isTutorialOn() || wasShopOpened || whyPlayerCannotBuy() ? 0 : '!'),
  onPress: lojaOpen,
});
