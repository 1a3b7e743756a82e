import { set } from '../../engine/core/set';
import { count, fmtN } from '../../engine/core/texts';
import { net } from '../../online/net';
import { cashLog } from '../../online/together/ledger';
import { isFresh, type Notice, turmaAviso } from './notices';

/** The farm's ledger at the last check; null before the first one. */
let seen: { last: unknown; lines: string[] } | null = null;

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
let before: Sale | null = null;

export function forgetSales(): void {
  seen = before = null;
}

/**
 * Number of lines at the end of the ledger that are new. Finds the longest run of known lines, and counts those after
 * it: if the host's device failed, the last known lines can be missing, and older ones are back.
 */
function added(old: string[], lines: string[]): number {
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
export function watchSales(): void {
  const last = cashLog.at(-1);
  if (seen && seen.last === last) return;
  const lines = cashLog.map((row) => JSON.stringify(row));
  const fresh = seen ? added(seen.lines, lines) : 0;
  seen = { last, lines };
  if (!fresh) return;
  for (const [, , nick, why, coins, what] of cashLog.slice(-fresh)) {
    if (nick && nick !== net.me?.nick && why === 'vendas' && coins > 0) sold(nick, what, coins);
  }
}

const words = ({ nick, n, name, coins }: Omit<Sale, 'notice'>) => ({
  text: `${nick} vendeu ${n ? count(n, name) : name}`,
  extra: `+${fmtN(coins)}`,
});

function sold(nick: string, what: string, coins: number) {
  const [, many = '0', name = what || 'a colheita'] = /^(\d+)\s+(\S.*)$/.exec(what) ?? [];
  const n = Number(many);
  const same = before?.nick === nick && before.name === name && n > 0;
  if (before && same && isFresh(before.notice)) {
    before.n += n;
    before.coins += coins;
    set(before.notice, words(before));
    return;
  }
  const sale = { nick, name, n, coins };
  const who = [...net.peers.values()].find((p) => p.nick === nick) ?? nick;
  const { text, extra } = words(sale);
  const notice = turmaAviso(who, text, extra);
  before = notice && { ...sale, notice };
}
