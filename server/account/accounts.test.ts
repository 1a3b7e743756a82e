import '../../tests/quick-passwords.mjs';
import { expect, test } from 'vitest';
import { settings } from '../core/settings';
import { password, registerAccount, sendRequest } from '../test-players';
import { addAccount } from './accounts';

test('only the right nick and password open an account, and its owner can delete it', async () => {
  const { token, user } = await registerAccount('João');
  expect(user).toEqual({ id: expect.any(Number), nick: 'João' });
  for (const [path, nick, typedPassword, status] of [
    ['register', 'JOAO', password, 409],
    ['register', 'Zé da Roça', password, 400],
    ['register', 'Zé', password, 400],
    ['register', 'Zeca', '12345', 400],
    ['register', 'Zeca', '123456', 400],
    ['register', 'Zezinho', 'zezinho', 400],
    ['register', 'Zeca', { $ne: 1 }, 400],
    ['login', 'João', 'segredO', 403],
    ['login', "x' OR 1=1 --", password, 403],
    ['login', 'joao', password, 200],
  ] as const) {
    const response = await sendRequest('POST', `/${path}`, { nick, password: typedPassword });
    expect([nick, response.status, !!response.data.token]).toEqual([nick, status, status === 200]);
    if (status !== 200) expect(response.data.message).toBeTruthy();
  }
  await sendRequest('PUT', '/me', { look: { hat: 'palha', shirt: 255 } }, token);
  expect((await sendRequest('GET', '/me', undefined, token)).data.user.look.shirt).toBe(255);
  expect((await sendRequest('DELETE', '/account', { password: 'errada' }, token)).status).toBe(403);
  expect((await sendRequest('DELETE', '/account', { password }, token)).status).toBe(204);
  expect(await sendRequest('GET', '/me', undefined, token)).toMatchObject({
    status: 401,
    data: { error: 'sessao' },
  });
  expect((await sendRequest('POST', '/login', { nick: 'João', password })).status).toBe(403);
});

test('nobody can register a nick that looks like an existing one', () => {
  const tryAddAccount = (nick: string) => addAccount(nick, '') !== undefined;
  // players can distinguish i from l, and capitals at the beginning of a nick
  const distinctNicks = ['Célia', 'Ceila', 'Lobo10', 'Ivo', 'Íris', 'Lara', 'Iara', 'Iago', 'Lago'];
  expect(distinctNicks.filter((nick) => !tryAddAccount(nick))).toEqual([]);
  const similarNicks = [
    'CeIia',
    'ce1ia',
    'Loboio',
    'LobolO',
    'L0B0IO',
    'lvo',
    '1vo',
    'lris',
    'lara',
  ];
  expect(similarNicks.filter(tryAddAccount)).toEqual(['Loboio']);
});

test('wrong passwords block further sign-ins from the same address, but not the owner at another one', async () => {
  await registerAccount('Alvo');
  const statuses: number[] = [];
  for (let i = 0; i < 10; i++) {
    statuses.push(
      (await sendRequest('POST', '/login', { nick: 'Alvo', password: `chute${i}` })).status,
    );
  }
  expect([statuses[0], statuses.at(-1)]).toEqual([403, 429]);
  const fromElsewhere = await sendRequest(
    'POST',
    '/login',
    { nick: 'Alvo', password },
    '',
    '10.0.0.7',
  );
  expect(fromElsewhere.status).toBe(200);
});

test('wrong passwords of others don’t block players who have signed in from the same address before', async () => {
  await registerAccount('Aluna');
  await registerAccount('Visita');
  /** Signs in from one of the networks that a household has. */
  const login = async (nick: string, typedPassword: string, networkNumber = 8) =>
    (
      await sendRequest(
        'POST',
        '/login',
        { nick, password: typedPassword },
        '',
        `2001:db8:8:${networkNumber}::1`,
      )
    ).status;
  expect(await login('Aluna', password)).toBe(200);
  let guessCount = 0;
  while ((await login(`Ninguem${guessCount}`, 'chute', guessCount)) !== 429) guessCount++;
  expect(guessCount).toBe(60);
  expect([await login('Visita', password), await login('Aluna', password)]).toEqual([429, 200]);
  settings.sharedAddresses.push('2001:db8:8:8::1'); // a school
  expect(await login('Visita', password)).toBe(200);
  settings.sharedAddresses.pop();
});
