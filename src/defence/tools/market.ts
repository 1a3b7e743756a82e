import { bag } from '../../farm/bag';
import { toast } from '../../farm/page';
import { BUY, type BuyRow } from '../../shell/market/goods';
import { MARKET_SHOP } from './jobs';
import { MERCADO_MULT } from './prices';
import {
  makeWhole,
  TOOLS,
  toolArt,
  toolBroken,
  toolDurOf,
  toolMax,
  toolTier,
  WEAR_TOOLS,
  type WearTool,
} from './wear';
import { openTools } from './workshop-panel';

/** Better tools are only made from one's own. */
const sold = (t: WearTool) => toolTier(t) === 1 && !bag.toolDur.jobs[t];

function newTool(t: WearTool): BuyRow {
  const { label, fem, price } = TOOLS[t];
  return {
    name: `${label} ${fem ? 'nova' : 'novo'}`,
    short: label,
    icon: t,
    cat: 'ferramentas',
    show: () => sold(t) && toolDurOf(t) < toolMax(t),
    sub: () => {
      const yours = toolBroken(t) ? 'quebrou' : `tem ${toolDurOf(t)}`;
      return `Pronta na hora: ${toolMax(t)} usos · a sua ${yours}`;
    },
    price: () => price,
    can: () => sold(t),
    buy: () => {
      makeWhole(t);
      toast(`${toolArt(t)} nova já está na sua mão: ${toolMax(t)} usos.`);
    },
  };
}

BUY.push(
  {
    name: 'Oficina de ferramentas',
    short: 'Oficina',
    icon: 'martelo',
    cat: 'ferramentas',
    sub: `Consertar, refazer e melhorar as ferramentas. Sai ${MERCADO_MULT}× mais caro que na sua Carpintaria`,
    price: () => 0,
    buy: () => {},
    opens: () => openTools(MARKET_SHOP),
  },
  ...WEAR_TOOLS.map(newTool),
);
