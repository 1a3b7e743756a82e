import { seu } from '../../engine/core/texts';
import { bag } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { toast } from '../../farm/page';
import { BUY, type BuyRow, onSale } from '../../shell/market/goods';
import { MARKET_SHOP } from './jobs';
import { MERCADO_MULT } from './prices';
import {
  makeWhole,
  toolArt,
  toolBroken,
  toolDurOf,
  toolEnd,
  toolMax,
  toolTier,
  type WearTool,
  wearOf,
  wearTools,
} from './wear';
import { openTools } from './workshop-panel';

/** True if the market sells this tool: only simple ones, and not while the player's own is at a workshop. */
const sold = (t: WearTool) => toolTier(t) === 1 && !bag.toolDur.jobs[t];

function newTool(t: WearTool): BuyRow {
  const label = itemName(t);
  return {
    name: `${label} nov${toolEnd(t)}`,
    short: label,
    icon: t,
    key: `novo_${t}`,
    cat: 'ferramentas',
    show: () => sold(t) && toolDurOf(t) < toolMax(t),
    sub: () => {
      const yours = toolBroken(t) ? 'quebrou' : `tem ${toolDurOf(t)}`;
      return `Na hora: ${toolMax(t)} usos · ${toolEnd(t)} ${seu(label)} ${yours}`;
    },
    price: () => wearOf(t).price,
    can: () => sold(t),
    buy: () => {
      makeWhole(t);
      toast(`${toolArt(t)} nov${toolEnd(t)} já está na sua mão: ${toolMax(t)} usos.`);
    },
  };
}

const repairs: BuyRow = {
  name: 'Oficina de ferramentas',
  short: 'Oficina',
  icon: 'martelo',
  cat: 'ferramentas',
  sub: `Consertar, refazer e melhorar as ferramentas. Sai ${MERCADO_MULT}× mais caro que na sua Carpintaria`,
  price: () => 0,
  buy: () => {},
  opens: () => openTools(MARKET_SHOP),
};
BUY.push(repairs);

/**
 * Adds a row for each tool after the workshop's row. Runs again whenever the market lists its goods, for tools
 * registered later.
 */
function sellTools() {
  const first = BUY.indexOf(repairs) + 1;
  wearTools().forEach((t, i) => {
    if (!BUY.some(({ key }) => key === `novo_${t}`)) BUY.splice(first + i, 0, newTool(t));
  });
}
sellTools();
onSale.after(sellTools);
