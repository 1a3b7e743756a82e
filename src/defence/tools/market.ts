import { possessiveOf } from '../../engine/core/texts';
import { bag } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { toast } from '../../farm/page';
import { BUY, type BuyRow, marketRows } from '../../shell/market/goods';
import { MARKET_WORKSHOP } from './jobs';
import { MERCADO_MULT } from './prices';
import {
  type BreakableTool,
  breakableTools,
  genderEnding,
  resetToolWear,
  toolArt,
  toolBroken,
  toolDurOf,
  toolMax,
  toolTier,
  wearDefOf,
} from './wear';
import { openTools } from './workshop-panel';

/** True if the market sells this tool: only simple ones, and not while the player's own is at a workshop. */
const isForSale = (tool: BreakableTool) => toolTier(tool) === 1 && !bag.toolDur.jobs[tool];

function newToolRow(tool: BreakableTool): BuyRow {
  const toolName = itemName(tool);
  return {
    name: `${toolName} nov${genderEnding(tool)}`,
    shortName: toolName,
    icon: tool,
    key: `novo_${tool}`,
    category: 'ferramentas',
    show: () => isForSale(tool) && toolDurOf(tool) < toolMax(tool),
    description: () => {
      const ownToolText = toolBroken(tool) ? 'quebrou' : `tem ${toolDurOf(tool)}`;
      return `Na hora: ${toolMax(tool)} usos · ${genderEnding(tool)} ${possessiveOf(toolName)} ${ownToolText}`;
    },
    price: () => wearDefOf(tool).price,
    canHaveMore: () => isForSale(tool),
    buy: () => {
      resetToolWear(tool);
      toast(`${toolArt(tool)} nov${genderEnding(tool)} já está na sua mão: ${toolMax(tool)} usos.`);
    },
  };
}

const workshopRow: BuyRow = {
  name: 'Oficina de ferramentas',
  shortName: 'Oficina',
  icon: 'martelo',
  category: 'ferramentas',
  description: `Consertar, refazer e melhorar as ferramentas. Sai ${MERCADO_MULT}× mais caro que na sua Carpintaria`,
  price: () => 0,
  buy: () => {},
  openPanel: () => openTools(MARKET_WORKSHOP),
};
BUY.push(workshopRow);

/**
 * Adds a row for each tool that the market sells, below the row of the market's workshop. Runs again whenever the
 * market lists its goods, because other modules may have added tools.
 */
function addToolRows() {
  const firstIndex = BUY.indexOf(workshopRow) + 1;
  breakableTools().forEach((tool, index) => {
    if (!BUY.some(({ key }) => key === `novo_${tool}`))
      BUY.splice(firstIndex + index, 0, newToolRow(tool));
  });
}
addToolRows();
marketRows.after(addToolRows);
