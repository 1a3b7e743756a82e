import { closePanels, toast } from '../farm/page';
import { homeBack } from '../shell/home/home';

/** Puts the functions on `window` that the phone app around the page calls when its back key is pressed. */
export function answerAppShell(): void {
  Object.assign(window, {
    homeBack: () => homeBack(),
    closePanels: () => closePanels(),
    toast: (text: unknown) => toast(String(text)),
  });
}
