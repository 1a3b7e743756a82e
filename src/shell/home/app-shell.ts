/** What the phone's and the desktop's shell around the page offer. */
interface AppShell {
  /** the desktop's */
  pc?: boolean;
  /** closes the app */
  sair?: () => void;
}

/** Closes the desktop's window; nothing in a browser. */
export function exitOfShell(): (() => void) | null {
  const { TralvinaApp: shell } = window as { TralvinaApp?: AppShell };
  return shell?.pc && typeof shell.sair === 'function' ? () => shell.sair?.() : null;
}
