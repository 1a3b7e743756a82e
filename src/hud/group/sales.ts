import { setFields } from '../../engine/core/set';
import { countWithName, fmtN } from '../../engine/core/texts';
import { net } from '../../online/net';
import { cashLog } from '../../online/together/ledger';
import { isFullyVisible, type Notice, turmaAviso } from './notices';

/**
 * What the farm's ledger contained when it was last searched for new sales: its last row, and all rows as JSON. Null
 * before the first search.
 */
let checkedLedger: { lastRow: unknown; rowTexts: string[] } | null = null;

interface Sale {
  nick: string;
  itemText: string;
  quantity: number;
  coins: number;
  notice: Notice;
}
/**
 * The last announced sale. If the same friend soon sells more of the same item, this notice shows the new total, and no
 * second one appears.
 */
let lastSale: Sale | null = null;

export function resetSales(): void {
  checkedLedger = lastSale = null;
}

/**
 * Returns how many rows at the end of the ledger are new: those after the longest run of known rows. If the host's
 * device has failed, the ledger can be an older copy, in which all rows are known.
 */
function countNewRows(oldRows: string[], rows: string[]): number {
  const oldText = oldRows.join('\n');
  let runStart = 0;
  let knownEnd = 0;
  for (let runEnd = 1; runEnd <= rows.length; runEnd++) {
    if (oldText.includes(rows.slice(runStart, runEnd).join('\n'))) knownEnd = runEnd;
    else runStart++;
  }
  return rows.length - knownEnd;
}

/** Announces what friends have sold since the last check. */
export function announceSales(): void {
  const lastRow = cashLog.at(-1);
  if (checkedLedger && checkedLedger.lastRow === lastRow) return;
  const rows = cashLog.map((row) => JSON.stringify(row));
  const newRowCount = checkedLedger ? countNewRows(checkedLedger.rowTexts, rows) : 0;
  checkedLedger = { lastRow, rowTexts: rows };
  if (!newRowCount) return;
  for (const [, , nick, reason, coins, soldText] of cashLog.slice(-newRowCount)) {
    if (nick && nick !== net.me?.nick && reason === 'vendas' && coins > 0)
      announceSale(nick, soldText, coins);
  }
}

const saleText = ({ nick, quantity, itemText, coins }: Omit<Sale, 'notice'>) => ({
  text: `${nick} vendeu ${quantity ? countWithName(quantity, itemText) : itemText}`,
  highlightedText: `+${fmtN(coins)}`,
});

function announceSale(nick: string, soldText: string, coins: number) {
  const [, quantityText = '0', itemText = soldText || 'a colheita'] =
    /^(\d+)\s+(\S.*)$/.exec(soldText) ?? [];
  const quantity = Number(quantityText);
  const isSameItem = lastSale?.nick === nick && lastSale.itemText === itemText && quantity > 0;
  if (lastSale && isSameItem && isFullyVisible(lastSale.notice)) {
    lastSale.quantity += quantity;
    lastSale.coins += coins;
    setFields(lastSale.notice, saleText(lastSale));
    return;
  }
  const sale = { nick, itemText, quantity, coins };
  const seller = [...net.peers.values()].find((peer) => peer.nick === nick) ?? nick;
  const { text, highlightedText } = saleText(sale);
  const notice = turmaAviso(seller, text, highlightedText);
  lastSale = notice && { ...sale, notice };
}
