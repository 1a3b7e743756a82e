import './shop.css';
import './gifts';
import './party';
import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { flag } from '../../engine/core/outside';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { closePanels, tutorialOn } from '../../farm/page';
import { acct } from '../../online/account/state';
import { board, catTabs } from '../../shell/board';
import { panelKey } from '../../shell/controls/keys';
import { storedValue } from '../../shell/device';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { isWindowOpen, makePanel } from '../../shell/panels';
import { LOJA, lojaComprar, lojaFesta, lojaJa, lojaPendentes, shopChanged } from './buying';
import { lojaBonus, lojaChips } from './contents';
import { isFarmOwner } from './delivery';
import { lojaEmblema } from './emblem';
import { LOJA_PROD, type ShopProductDef } from './products';
import { lojaPlay, requestPrices } from './store';

/** True if the shop has been opened on this device before. */
const shopOpened = storedValue('trv-loja-visto', flag, false);
let wasOpened = shopOpened.read();

const LOJA_TABS = [
  { key: 'moedas', label: 'Moedas', icon: 'moeda' },
  { key: 'kits', label: 'Kits', icon: 'mochila' },
  { key: 'combos', label: 'Combos', icon: 'lj_estrela' },
] as const;
let tab: ShopProductDef['tab'] = 'moedas';

const reais = new Intl.NumberFormat('pt-BR', { minimumFractionDigits: 2 });
const lojaPrecoTxt = (id: string, { preco }: ShopProductDef) =>
  LOJA.precos[id] ?? `R$ ${reais.format(preco / 100)}`;

function buttonText(id: string, p: ShopProductDef) {
  if (lojaJa(id)) return 'Já comprado';
  if (LOJA.busy === id) return 'Processando…';
  return LOJA.arm === id ? `Confirmar ${lojaPrecoTxt(id, p)}` : lojaPrecoTxt(id, p);
}

function productCard(id: string, p: ShopProductDef) {
  const bonus = lojaBonus(p);
  const had = lojaJa(id);
  return html`
    <article class="card lj-card ${p.tag ? 'best' : ''} ${had ? 'had' : ''}" data-card=${id}>
      ${p.tag ? html`<em class="lj-tag">${p.tag}</em>` : nothing}
      ${bonus ? html`<span class="lj-extra">+${bonus}%<small>extra</small></span>` : nothing}
      ${lojaEmblema(p)}
      <h3>${p.nome}</h3>
      ${
        p.tab === 'moedas'
          ? html`<p class="lj-coins">${ico('moeda', 's')}<b>${fmtN(p.moedas ?? 0)}</b></p>`
          : html`
              <p>${p.desc}</p>
              <ul>
                ${lojaChips(p).map(
                  ({ icon, n, name, hint }) =>
                    html`<li title=${`${n} ${hint ?? name}`}>${ico(icon, 's')}<b>${n}</b> ${name}</li>`,
                )}
              </ul>
            `
      }
      <button class="btn ${LOJA.arm === id ? '' : whyNoPurchase() ? 'plain' : 'sun'}" ?disabled=${had || LOJA.busy === id}
        @click=${() => lojaComprar(id)}>${buttonText(id, p)}</button>
    </article>
  `;
}

function whyNoPurchase() {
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

const panel = makePanel({
  id: 'lojaPanel',
  title: 'Loja',
  icon: 'loja',
  visit: true,
  // in the header, where no message ever covers it
  head: () => html`
    <p class="lj-adult">É dinheiro de verdade: peça a um adulto.</p>
    <span class="pill lj-purse">${ico('moeda', 's')}<b>${fmtN(game.coins)}</b></span>
  `,
  wide: true,
  draw: () =>
    board({
      id: `loja:${tab}`,
      cats: catTabs(LOJA_TABS, tab, (to) => {
        tab = to;
        LOJA.arm = '';
        panel.refresh();
      }),
      cards: Object.entries(LOJA_PROD).flatMap(([id, p]) =>
        p.tab === tab ? productCard(id, p) : [],
      ),
      foot: html`<p class="lj-note">${whyNoPurchase() || 'Ofertas especiais para a sua fazenda crescer mais rápido!'}</p>`,
    }),
});
shopChanged.after(() => panel.refresh());
// close the panel, since it covers the coins and the backpack, to which the bought goods fly
lojaFesta.wrap((inner) => (...given) => {
  if (panel.isOpen() && !isWindowOpen()) closePanels();
  inner(...given);
});

function lojaOpen() {
  if (!panel.open()) return;
  wasOpened = true;
  shopOpened.keep(true);
  LOJA.arm = '';
  lojaPendentes();
  if (lojaPlay() && !Object.keys(LOJA.precos).length) requestPrices(Object.keys(LOJA_PROD));
}

panelKey('l', panel.isOpen, lojaOpen);

HUD_BUTTONS.push({
  id: 'lojaBtn',
  label: 'Loja',
  icon: 'loja',
  key: 'L',
  news: () => (tutorialOn() || wasOpened || whyNoPurchase() ? 0 : '!'), // no badge for players who can't buy anything
  press: lojaOpen,
});
