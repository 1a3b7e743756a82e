// What this device keeps from one visit to the next. Storage may be full, or forbidden altogether.

/** The text under a key; null when there is none, nothing when the storage doesn't answer. */
export function tryText(key: string): string | null | undefined {
  try {
    return localStorage.getItem(key);
  } catch {
    return undefined;
  }
}

export const readText = (key: string) => tryText(key) ?? null;

/** False when there is no room for it. */
export function writeText(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}

export function removeText(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // what can't be removed can't be written over either, and saving says so
  }
}
