import type { AccountUser } from '../../online/wire';
import { comesAfter } from '../../shell/turns';

// The game's server as far as one player's farm needs it, quick enough for thousands of lives. A test holds it
// against the real one.

interface Upload {
  data: Record<string, unknown>;
  rev: string;
}

/** What it keeps: set back, it has an older one of these. */
const nothing = () => ({
  accounts: [] as AccountUser[],
  /** accounts by their sign-ins */
  tokens: {} as Record<string, number>,
  /** farms by their accounts */
  farms: {} as Record<number, { upload: Upload }>,
});

type Answer = [status: number, data?: object];

export const newServer = () => ({
  data: nothing(),
  /** ids and sign-ins never come again, even if the data are set back */
  lastId: 0,
  /** the newest version of the game */
  build: 98,
});
export type Server = ReturnType<typeof newServer>;

export function answer(server: Server, request: string, token: string, body: unknown): Answer {
  const { data, build } = server;
  const { accounts, tokens, farms } = data;
  const signIn = (user: AccountUser): Answer => {
    const fresh = `t${++server.lastId}`;
    tokens[fresh] = user.id;
    return [200, { token: fresh, user }];
  };
  const { nick } = (body ?? {}) as { nick?: string };
  const known = accounts.find((user) => user.nick === nick);
  if (request === 'POST /login') return known ? signIn(known) : [403, {}];
  if (request === 'POST /register') {
    if (known || !nick) return [409, {}];
    const user = { id: ++server.lastId, nick, look: {} };
    accounts.push(user);
    return signIn(user);
  }
  if (request === 'GET /versao') return [200, { build }];
  const id = tokens[token];
  if (id === undefined) return [401, { error: 'sessao' }];
  const now = farms[id];
  switch (request) {
    case 'POST /logout':
      delete tokens[token];
      return [204];
    case 'DELETE /account':
      data.accounts = accounts.filter((user) => user.id !== id);
      delete farms[id];
      for (const [one, of] of Object.entries(tokens)) if (of === id) delete tokens[one];
      return [204];
    case 'GET /me':
      return [200, { user: accounts.find((user) => user.id === id) }];
    case 'GET /save/solo/rev':
      return [200, { rev: now?.upload.rev ?? null }];
    case 'GET /save/solo': {
      if (!now) return [404, {}];
      const { data: farm, rev } = now.upload;
      return [200, { data: farm, rev, build }];
    }
    case 'PUT /save/solo': {
      const upload = { data: (body as Upload).data, rev: `r${++server.lastId}` };
      if (now && !comesAfter(upload.data, now.upload.data)) return [409, {}];
      farms[id] = { upload };
      return [200, { rev: upload.rev }];
    }
  }
  return [404, {}];
}
