import '../../tests/quick-passwords.mjs';
import { expect, test } from 'vitest';
import { password, sendRequest } from '../test-players';
import { addAccount } from './accounts';
import { hashPassword } from './passwords';

const passwordHash = await hashPassword(password);

test('a player’s mistyped passwords don’t give others in the household more guesses at other accounts', async () => {
  const login = async (nick: string, typedPassword: string, networkNumber: number) =>
    (
      await sendRequest(
        'POST',
        '/login',
        { nick, password: typedPassword },
        '',
        `2001:db8:11:${networkNumber}::1`,
      )
    ).status;
  for (const nick of ['Morador', ...Array.from({ length: 10 }, (_, i) => `Longe${i}x`)]) {
    addAccount(nick, passwordHash);
  }
  let checkedGuesses = 0;
  const guessPasswords = async (count: number) => {
    for (let i = 0; i < count; i++)
      if ((await login(`Longe${i % 10}x`, 'chute', 9)) === 403) checkedGuesses++;
  };
  expect(await login('Morador', password, 1)).toBe(200);
  await guessPasswords(55);
  for (let i = 0; i < 7; i++) await login('Morador', 'chute', 1);
  expect(await login('Morador', password, 2)).toBe(200);
  await guessPasswords(20);
  expect(checkedGuesses).toBeLessThan(64);
});

test('a school class can sign in after mistyping, even if one pupil keeps sending wrong passwords', async () => {
  const login = async (nick: string, typedPassword: string) =>
    (await sendRequest('POST', '/login', { nick, password: typedPassword }, '', '10.0.0.11'))
      .status;
  const pupilNicks = Array.from({ length: 150 }, (_, i) => `Escola${i}x`);
  for (const nick of pupilNicks) addAccount(nick, passwordHash);
  const statuses = await Promise.all(pupilNicks.map((nick) => login(nick, password))); // waiting sign-ins don't count as attempts
  expect(new Set(statuses)).toEqual(new Set([200]));
  for (let i = 0; i < 15; i++) addAccount(`Turma${i}`, passwordHash);
  for (let i = 0; i < 70; i++) await login('Teimoso', 'chute');
  for (let i = 0; i < 15; i++) {
    for (let guessNumber = 0; guessNumber < 4; guessNumber++) await login(`Turma${i}`, 'chute');
    expect(await login(`Turma${i}`, password)).toBe(200);
  }
});
