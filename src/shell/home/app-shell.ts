/** What the mobile or desktop app around the page offers to the game. */
interface AppShell {
  /** true in the desktop app */
  pc?: boolean;
  /** closes the app */
  sair?: () => void;
}

/** Returns a function that closes the desktop app's window; null if the page runs elsewhere. */
export function findDesktopExit(): (() => void) | null {
  const { TralvinaApp: shell } = window as { TralvinaApp?: AppShell };
  return shell?.pc && typeof shell.sair === 'function' ? () => shell.sair?.() : null;
}
