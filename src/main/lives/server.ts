import { giftDeliveryKey, purchaseDeliveryKey } from '../../live/shop/products';
import type { AccountUser } from '../../online/wire';
import { canReplace } from '../../shell/play-sessions';

// A fast, simplified copy of the game's server for thousands of simulated players: accounts, saved farms and purchases.
// `server.test.ts` compares it with the real server.

interface Upload {
  data: Record<string, unknown>;
  /** revision: changes with each upload */
  rev: string;
}

/** A player's own multiplayer room, as stored on the server. */
interface OwnRoom {
  nick: string;
  name: string;
  /** empty if everybody may enter */
  password: string;
  /** invitation code, as in its links */
  code: string;
  farm: Record<string, unknown> | null;
}

/** Returns an empty database. */
const emptyDatabase = () => ({
  accounts: [] as AccountUser[],
  /** account ids by session token */
  tokens: {} as Record<string, number>,
  /** farms by account id */
  farms: {} as Record<number, { upload: Upload }>,
  /** multiplayer rooms by their owner's account id */
  rooms: {} as Record<number, OwnRoom>,
  /** purchases by the store's token; `isDelivered`: the goods are on a saved farm */
  purchases: {} as Record<string, { account: number; isDelivered: boolean }>,
  gifts: [] as { id: number; account: number; isDelivered: boolean }[],
});

type ServerResponse = [status: number, data?: object];

export const createServer = () => ({
  data: emptyDatabase(),
  /** last number used for an id, token or revision; restoring a backup doesn't reset it, so no number is used twice */
  lastNumber: 0,
  /** the newest version of the game */
  build: 98,
});
export type Server = ReturnType<typeof createServer>;

export function answerRequest(
  server: Server,
  request: string,
  token: string,
  body: unknown,
): ServerResponse {
  const { data, build } = server;
  const { accounts, tokens, farms } = data;
  const signIn = (user: AccountUser): ServerResponse => {
    const newToken = `t${++server.lastNumber}`;
    tokens[newToken] = user.id;
    return [200, { token: newToken, user }];
  };
  const { nick } = (body ?? {}) as { nick?: string };
  const existingAccount = accounts.find((user) => user.nick === nick);
  if (request === 'POST /login') return existingAccount ? signIn(existingAccount) : [403, {}];
  if (request === 'POST /register') {
    if (existingAccount || !nick) return [409, {}];
    const user = { id: ++server.lastNumber, nick, look: {} };
    accounts.push(user);
    return signIn(user);
  }
  if (request === 'GET /versao') return [200, { build }];
  const id = tokens[token];
  if (id === undefined) return [401, { error: 'sessao' }];
  const savedFarm = farms[id];
  /** True if one of the player's saved farms already contains the purchase or gift with this key. */
  const isOnSavedFarm = (key: string) =>
    [savedFarm?.upload.data, data.rooms[id]?.farm].some((farm) =>
      (farm?.profile as { lojaTok?: string[] })?.lojaTok?.includes(key),
    );
  switch (request) {
    case 'POST /logout':
      delete tokens[token];
      return [204];
    case 'DELETE /account':
      data.accounts = accounts.filter((user) => user.id !== id);
      delete farms[id];
      delete data.rooms[id];
      data.gifts = data.gifts.filter(({ account }) => account !== id);
      for (const [tokenOfAccount, accountId] of Object.entries(tokens))
        if (accountId === id) delete tokens[tokenOfAccount];
      return [204];
    case 'GET /me':
      return [200, { user: accounts.find((user) => user.id === id) }];
    case 'GET /farm': {
      const ownRoom = data.rooms[id];
      if (!ownRoom) return [200, { farm: null }];
      const { name, password, farm } = ownRoom;
      const { day = 0 } = farm ?? {};
      const summary = { hasData: !!farm, day, coins: 0, lvl: 1, players: 0 };
      return [200, { farm: { name, private: !!password, ...summary } }];
    }
    case 'GET /save/solo/rev':
      return [200, { rev: savedFarm?.upload.rev ?? null }];
    case 'GET /save/solo': {
      if (!savedFarm) return [404, {}];
      const { data: farm, rev } = savedFarm.upload;
      return [200, { data: farm, rev, build }];
    }
    case 'PUT /save/solo': {
      const upload = { data: (body as Upload).data, rev: `r${++server.lastNumber}` };
      if (savedFarm && !canReplace(upload.data, savedFarm.upload.data)) return [409, {}];
      farms[id] = { upload };
      return [200, { rev: upload.rev }];
    }
    case 'POST /compra': {
      const { token } = body as { token: string };
      const [, buyer = id] = /^u(\d+)/.exec(token) ?? []; // the real server asks the store who has paid
      if (Number(buyer) !== id) return [402, {}];
      data.purchases[token] ??= { account: id, isDelivered: false };
      const { account, isDelivered } = data.purchases[token];
      return account === id
        ? [200, { entregue: isDelivered || isOnSavedFarm(purchaseDeliveryKey(token)) }]
        : [403, {}];
    }
    case 'POST /compra/entregue': {
      const purchase = data.purchases[(body as { token: string }).token];
      if (purchase?.account !== id) return [404, {}];
      purchase.isDelivered = true;
      return [200, {}];
    }
    case 'GET /presentes': {
      const ownGifts = data.gifts.filter(
        ({ account, isDelivered }) => account === id && !isDelivered,
      );
      const presentes = ownGifts.filter((gift) => !isOnSavedFarm(giftDeliveryKey(gift.id)));
      return [200, { presentes: presentes.map((gift) => ({ id: gift.id, produto: 'moedas_1' })) }];
    }
    case 'POST /presentes/entregue':
      for (const gift of data.gifts)
        if (gift.account === id && gift.id === (body as { id: number }).id) gift.isDelivered = true;
      return [200, {}];
  }
  return [404, {}];
}
