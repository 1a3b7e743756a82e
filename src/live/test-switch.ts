import { readText, removeText, writeText } from '../shell/device';

/**
 * Reads a test switch from the page's address, such as "?natal=teste". The device remembers it until "?natal=nao".
 * `words` are the accepted values, with what is stored and returned for each.
 */
export function testSwitch(name: string, words: Readonly<Record<string, string>>): string | null {
  const key = `trv-${name}-teste`;
  const word = new URLSearchParams(location.search).get(name) ?? '';
  if (word === 'nao') removeText(key);
  else if (Object.hasOwn(words, word)) writeText(key, words[word] ?? '');
  const kept = readText(key);
  return Object.values(words).find((value) => value === kept) ?? null;
}
