import { set } from '../../engine/core/set';
import { count, fmtN } from '../../engine/core/texts';
import { net } from '../../online/net';
import { cashLog } from '../../online/together/ledger';
import { isReadable, type Notice, turmaAviso } from './notices';

/** The farm's ledger at the last check; null before the first one. */
let lastCheck: { last: unknown; lines: string[] } | null = null;

interface Sale {
  nick: string;
  name: string;
  n: number;
  coins: number;
  notice: Notice;
}
/**
 * The last sale that was announced. If the same friend sells more of the item, the notice is updated while it can be
 * read.
 */
let lastSale: Sale | null = null;

export function resetSales(): void {
  lastCheck = lastSale = null;
}

/**
 * Number of lines at the end of the ledger that are new. Finds the longest run of known lines, and counts those after
 * it: if the host's device failed, the last known lines can be missing, and older ones are back.
 */
function countNewLines(old: string[], lines: string[]): number {
  const known = old.join('\n');
  let from = 0;
  let end = 0;
  for (let to = 1; to <= lines.length; to++) {
    if (known.includes(lines.slice(from, to).join('\n'))) end = to;
    else from++;
  }
  return lines.length - end;
}

/** Announces what friends have sold since the last check. */
export function announceSales(): void {
  const last = cashLog.at(-1);
  if (lastCheck && lastCheck.last === last) return;
  const lines = cashLog.map((row) => JSON.stringify(row));
  const newCount = lastCheck ? countNewLines(lastCheck.lines, lines) : 0;
  lastCheck = { last, lines };
  if (!newCount) return;
  for (const [, , nick, why, coins, what] of cashLog.slice(-newCount)) {
    if (nick && nick !== net.me?.nick && why === 'vendas' && coins > 0)
      announceSale(nick, what, coins);
  }
}

const saleText = ({ nick, n, name, coins }: Omit<Sale, 'notice'>) => ({
  text: `${nick} vendeu ${n ? count(n, name) : name}`,
  extra: `+${fmtN(coins)}`,
});

function announceSale(nick: string, what: string, coins: number) {
  const [, many = '0', name = what || 'a colheita'] = /^(\d+)\s+(\S.*)$/.exec(what) ?? [];
  const n = Number(many);
  const isSameItem = lastSale?.nick === nick && lastSale.name === name && n > 0;
  if (lastSale && isSameItem && isReadable(lastSale.notice)) {
    lastSale.n += n;
    lastSale.coins += coins;
    set(lastSale.notice, saleText(lastSale));
    return;
  }
  const sale = { nick, name, n, coins };
  const who = [...net.peers.values()].find((p) => p.nick === nick) ?? nick;
  const { text, extra } = saleText(sale);
  const notice = turmaAviso(who, text, extra);
  lastSale = notice && { ...sale, notice };
}
