import { expect, test } from 'vitest';
import { censor, hasSwearWord, toOneLine } from './text-filter';

test('swear words are replaced by asterisks in all spellings', () => {
  for (const word of [
    'merda',
    'MERDA!',
    'meeerdaaa',
    'm3rd@',
    'm e r d a',
    'm.e.r.d.a',
    'mer-da',
    'm erda',
    'mer da',
    'cara lho',
    'ca ra lho',
    'мерда',
    'pутa',
    'рutа',
    'μερδα',
    'MEЯDA',
    'ᴘᴜᴛᴀ',
    'cara1ho',
    'caraIho',
    'pørra',
    'ｍｅｒｄａ',
    '𝐦𝐞𝐫𝐝𝐚',
    'mérdä',
    'puta',
    'put4!',
    'p u t a',
    'caralhooo',
    'cuzão',
    'idiotas',
    'estúpido',
    'otária',
    'f.d.p.',
    'foda-se',
  ]) {
    expect(censor(`seu ${word} aí`)).toMatch(/^seu \*\*\*\S* aí$/);
  }
  expect(censor('tomar no cu, vi 2 putas e o viado')).toBe('tomar no ***, vi 2 *** e o ***');
});

test('ordinary words that contain or resemble swear words stay', () => {
  for (const text of [
    'computador deputado disputa reputação Putin',
    'porão poraquê Porangatu porteira por rapaz. Por Rafa',
    'viaduto aviador enviado desviados veado viagem vi a do João',
    'pinto galinha vaca burro jumento piranha pica-pau rola bicho bichinho macacão besta',
    'cuidado cuscuz curral cupim documento discussão Marcus inócuo cuca c/ ovos',
    'cacetinho babaçu corneta a cor no céu vá dia 5 trouxe idioma notário discretinho estupendo',
    'comer da horta, querer dar, o boi olha, a cara lhe diz, no canal há siri rico, vi Adão',
    'um bicho na porta, a via do alto, a cor na parede, que desgraça da chuva, fruta que cai',
    'Привет! Как дела? Καλημέρα, 10 ILHAS e 11 Ilhéus',
    'Nigéria Níger shitake shitzu esmeralda mercado merenda',
    'vendi 100 ovos por R$ 50, 3 a 0! 4 x 4 = 16 a e o',
    '👩‍🌾 oi :) a.b.c',
  ]) {
    expect(censor(text)).toBe(text);
  }
});

test('swear words are found in nicks, where no blanks separate words', () => {
  const nicksWithSwearWords = [
    'ReiDaPorra',
    'puta123',
    'FilhoDaPuta',
    'filhodaputa',
    'SeuMerda',
    'xXcaralhoXx',
    'CaraIho',
  ];
  expect(nicksWithSwearWords.filter((nick) => !hasSwearWord(nick))).toEqual([]);
  const harmlessNicks = [
    'Computador',
    'Deputada7',
    'JoaoPedro',
    'Marcus',
    'Pintinho',
    'VacaLouca',
    'Cuca',
  ];
  expect(harmlessNicks.filter(hasSwearWord)).toEqual([]);
});

test('invisible characters are removed, except those in emoji', () => {
  expect(toOneLine('\u200b\u3164\u2800\u115f\u{e0041}\u034f').trim()).toBe('');
  const emoji = '👩‍🌾 👩🏽‍🌾 ❤️ ❤️‍🔥 🏳️‍🌈';
  expect(toOneLine(`oi\n${emoji} a\u00adb`)).toBe(`oi ${emoji} ab`);
  const letterWithManyAccents = `Z${'\u0301\u034f'.repeat(30)}oe\u0302\u0301`;
  expect(toOneLine(letterWithManyAccents)).toBe('Z\u0301\u0301oe\u0302\u0301');
  // \u202e and \u2067 reverse the text after them
  expect(toOneLine('😀\u202eabc 😀\u200d\u2067x 😀\ufe0f\u200bx')).toBe('😀abc 😀x 😀\ufe0fx');
});
