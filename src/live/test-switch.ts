import { readText, removeText, writeText } from '../shell/device';

/**
 * What the page's address makes this device show, to try it out: "?natal=teste", until "?natal=nao".
 * `words` are those that it may say, with what is kept for each.
 */
export function testSwitch(name: string, words: Readonly<Record<string, string>>): string | null {
  const key = `trv-${name}-teste`;
  const word = new URLSearchParams(location.search).get(name) ?? '';
  if (word === 'nao') removeText(key);
  else if (Object.hasOwn(words, word)) writeText(key, words[word] ?? '');
  const kept = readText(key);
  return Object.values(words).find((value) => value === kept) ?? null;
}
