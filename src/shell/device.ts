// What this device keeps from one visit to the next. Its storage may be full, or forbidden altogether.

/** Where the browser forbids storage it all lies here, for as long as the page is open. */
const inMemory = new Map<string, string>();

/** None where the browser forbids it: then there is no such thing, or whatever is asked of it throws. */
function storage(): Storage | null {
  try {
    localStorage.getItem('');
    return localStorage;
  } catch {
    return null;
  }
}

/** What is kept here ends with the page, because the browser wants it so. A full device is something else. */
export const storageForbidden = () => storage() === null;

/** The text under a key; null when there is none. */
export function readText(key: string): string | null {
  const store = storage();
  return store ? store.getItem(key) : (inMemory.get(key) ?? null);
}

/** False when there is no room for it. */
export function writeText(key: string, text: string): boolean {
  const store = storage();
  if (!store) {
    inMemory.set(key, text);
    return true;
  }
  try {
    store.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}

export function removeText(key: string): void {
  const store = storage();
  if (store) store.removeItem(key);
  else inMemory.delete(key);
}
