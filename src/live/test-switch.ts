import { readText, removeText, writeText } from '../shell/device';

/**
 * Reads a test switch from the page's address, such as "?natal=teste". The device remembers it until "?natal=nao".
 * `acceptedValues` maps each accepted value to the text that is stored and returned for it.
 */
export function readTestSwitch(
  parameter: string,
  acceptedValues: Readonly<Record<string, string>>,
): string | null {
  const storageKey = `trv-${parameter}-teste`;
  const parameterValue = new URLSearchParams(location.search).get(parameter) ?? '';
  if (parameterValue === 'nao') removeText(storageKey);
  else if (Object.hasOwn(acceptedValues, parameterValue))
    writeText(storageKey, acceptedValues[parameterValue] ?? '');
  const storedText = readText(storageKey);
  return Object.values(acceptedValues).find((value) => value === storedText) ?? null;
}
