import { closePanels, toast } from '../farm/page';
import { homeBack } from '../shell/home/home';

/** Defines the global functions that the phone app around this page calls when the back key is pressed. */
export function exposeBackKeyFunctions(): void {
  Object.assign(window, {
    homeBack: () => homeBack(),
    closePanels: () => closePanels(),
    toast: (text: unknown) => toast(String(text)),
  });
}
