import './land-panel.css';
import { html } from 'lit-html';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { capitalize, count, falta, fmtN } from '../engine/core/texts';
import { bannerWhenFree } from '../engine/effects/banner';
import { sfx } from '../engine/sound/sfx';
import { buildFence } from '../engine/world/fence';
import {
  buyable,
  CELL,
  LAND_NAMES,
  landLocked,
  landLvl,
  landPrice,
  owned,
  playerLevel,
} from '../engine/world/land';
import { clearNewOpenings } from '../farm/building/aside';
import { deed, key } from '../farm/deed';
import { XP } from '../farm/experience';
import { addXp, spend } from '../farm/money';
import { closePanels } from '../farm/page';
import { STRUCTURE } from '../farm/shared';
import { openLand } from '../farm/use';
import { makePanel } from './panels';

/** The land cell offered in the panel. */
let offeredCell: string | null = null;

const landName = (cell: string | null) => LAND_NAMES[cell ?? ''] ?? 'Terreno';

/** Returns the panel's text and button: the price of the next land, and what prevents buying it. */
function offerTexts() {
  const price = fmtN(landPrice());
  const lvl = fmtN(landLvl());
  const short = landPrice() - game.coins;
  if (landLocked()) {
    return {
      text: `Este terreno libera no nível ${lvl} (você está no nível ${fmtN(playerLevel())}) e custa ${price} moedas.`,
      button: `Libera no nível ${lvl}`,
    };
  }
  const text = `Custa ${price} moedas; você tem ${fmtN(game.coins)}.`;
  if (short > 0) return { text, button: capitalize(falta(count(short, 'moeda'))) };
  return { text, button: `Comprar por ${price}`, open: true };
}

/** Returns a small map of the farm, with the new land marked. */
const landMap = () => {
  const cell = (key: string) => {
    const cls = key === offeredCell ? 'new' : owned.has(key) ? 'own' : '';
    return html`<i class=${cls}></i>`;
  };
  return html`<div class="land-plan" aria-hidden="true">
    ${['-1,-1', '0,-1', '1,-1', '-1,0', '0,0', '1,0'].map(cell)}
  </div>`;
};

const panel = makePanel({
  id: 'land',
  title: () => landName(offeredCell),
  focus: 'landBuy',
  gone: () => !offeredCell || !buyable(offeredCell), // a friend has bought it
  draw: () => {
    const { text, button, open } = offerTexts();
    return html`<div class="land-offer">
      ${landMap()}
      <p id="landText">
        Mais ${CELL} × ${CELL} metros para plantar e construir. A cerca entre os terrenos sai e a
        nova área fica cercada. ${text}
      </p>
      <button id="landBuy" class="btn sun" ?disabled=${!open} @click=${buyChosen}>${button}</button>
    </div>`;
  },
});

openLand.answer((cell) => {
  if (!buyable(cell) || panel.isOpen()) return;
  offeredCell = cell;
  panel.open();
});

function buyChosen() {
  if (offeredCell && buyLand({ k: offeredCell })) closePanels(); // sent to the host, which buys it
  panel.refresh(); // still open: something has changed since it was drawn
}

/** Called before new land joins the farm, to move what stands on the fence in between. */
export const landJoins = hook((_cell: string): void => {});

/** Buys a land cell, if it is for sale and the player can pay for it. */
export const buyLand = deed('land', { k: key }, ({ k: cell }) => {
  if (!buyable(cell) || landLocked() || game.coins < landPrice()) return;
  spend(landPrice(), 'terrenos');
  addXp(XP.terreno);
  landJoins(cell);
  owned.add(cell);
  buildFence();
  clearNewOpenings(cell);
  sfx.level();
  bannerWhenFree(`${landName(cell)} é seu`, 'A fazenda cresceu');
  closePanels();
});

STRUCTURE.land = () => [...owned].sort();
