import { closePanels, toast } from '../farm/page';
import { homeBack } from '../shell/home/home';

/** What the phone's shell around the page calls, from its back key: always the newest form. */
export function answerAppShell(): void {
  Object.assign(window, {
    homeBack: () => homeBack(),
    closePanels: () => closePanels(),
    toast: (text: unknown) => toast(String(text)),
  });
}
