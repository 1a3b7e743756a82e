import '../../tests/quick-passwords.mjs';
import { expect, test } from 'vitest';
import { call, password } from '../playing';
import { addAccount } from './accounts';
import { hashPassword } from './passwords';

const kept = await hashPassword(password);

test('what somebody mistypes at home lets nobody guess more at others from there', async () => {
  const login = async (nick: string, given: string, place: number) =>
    (await call('POST', '/login', { nick, password: given }, '', `2001:db8:11:${place}::1`)).status;
  for (const nick of ['Morador', ...Array.from({ length: 10 }, (_, i) => `Longe${i}x`)]) {
    addAccount(nick, kept);
  }
  let heard = 0;
  const guess = async (times: number) => {
    for (let i = 0; i < times; i++)
      if ((await login(`Longe${i % 10}x`, 'chute', 9)) === 403) heard++;
  };
  expect(await login('Morador', password, 1)).toBe(200);
  await guess(55);
  for (let i = 0; i < 7; i++) await login('Morador', 'chute', 1);
  expect(await login('Morador', password, 2)).toBe(200);
  await guess(20);
  expect(heard).toBeLessThan(64);
});

test('a class that mistypes its passwords gets in, though one child never stops', async () => {
  const login = async (nick: string, given: string) =>
    (await call('POST', '/login', { nick, password: given }, '', '10.0.0.11')).status;
  const school = Array.from({ length: 150 }, (_, i) => `Escola${i}x`);
  for (const nick of school) addAccount(nick, kept);
  const all = await Promise.all(school.map((nick) => login(nick, password))); // who waits has tried nothing
  expect(new Set(all)).toEqual(new Set([200]));
  for (let i = 0; i < 15; i++) addAccount(`Turma${i}`, kept);
  for (let i = 0; i < 70; i++) await login('Teimoso', 'chute');
  for (let i = 0; i < 15; i++) {
    for (let n = 0; n < 4; n++) await login(`Turma${i}`, 'chute');
    expect(await login(`Turma${i}`, password)).toBe(200);
  }
});
