import '../../tests/quick-passwords.mjs';
import { expect, test } from 'vitest';
import { settings } from '../core/settings';
import { call, password, register } from '../playing';
import { addAccount } from './accounts';

test('an account is its owner’s alone, until he ends it', async () => {
  const { token, user } = await register('João');
  expect(user).toEqual({ id: expect.any(Number), nick: 'João' });
  for (const [path, nick, given, status] of [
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
    const reply = await call('POST', `/${path}`, { nick, password: given });
    expect([nick, reply.status, !!reply.data.token]).toEqual([nick, status, status === 200]);
    if (status !== 200) expect(reply.data.message).toBeTruthy();
  }
  await call('PUT', '/me', { look: { hat: 'palha', shirt: 255 } }, token);
  expect((await call('GET', '/me', undefined, token)).data.user.look.shirt).toBe(255);
  expect((await call('DELETE', '/account', { password: 'errada' }, token)).status).toBe(403);
  expect((await call('DELETE', '/account', { password }, token)).status).toBe(204);
  expect(await call('GET', '/me', undefined, token)).toMatchObject({
    status: 401,
    data: { error: 'sessao' },
  });
  expect((await call('POST', '/login', { nick: 'João', password })).status).toBe(403);
});

test('nobody takes a nick that looks like another’s', () => {
  const made = (nick: string) => addAccount(nick, '') !== undefined;
  // i and l are easily told apart, and so are capitals that begin a name
  const apart = ['Célia', 'Ceila', 'Lobo10', 'Ivo', 'Íris', 'Lara', 'Iara', 'Iago', 'Lago'];
  expect(apart.filter((nick) => !made(nick))).toEqual([]);
  const forged = ['CeIia', 'ce1ia', 'Loboio', 'LobolO', 'L0B0IO', 'lvo', '1vo', 'lris', 'lara'];
  expect(forged.filter(made)).toEqual(['Loboio']);
});

test('whoever guesses at a password is stopped, and the owner elsewhere is not', async () => {
  await register('Alvo');
  const statuses: number[] = [];
  for (let i = 0; i < 10; i++) {
    statuses.push((await call('POST', '/login', { nick: 'Alvo', password: `chute${i}` })).status);
  }
  expect([statuses[0], statuses.at(-1)]).toEqual([403, 429]);
  const fromElsewhere = await call('POST', '/login', { nick: 'Alvo', password }, '', '10.0.0.7');
  expect(fromElsewhere.status).toBe(200);
});

test('whoever has signed in from an address can do so whatever others try there', async () => {
  await register('Aluna');
  await register('Visita');
  /** From one of the places that a line has. */
  const login = async (nick: string, given: string, place = 8) =>
    (await call('POST', '/login', { nick, password: given }, '', `2001:db8:8:${place}::1`)).status;
  expect(await login('Aluna', password)).toBe(200);
  let guesses = 0;
  while ((await login(`Ninguem${guesses}`, 'chute', guesses)) !== 429) guesses++;
  expect(guesses).toBe(60);
  expect([await login('Visita', password), await login('Aluna', password)]).toEqual([429, 200]);
  settings.shared.push('2001:db8:8:8::1'); // a school
  expect(await login('Visita', password)).toBe(200);
  settings.shared.pop();
});
