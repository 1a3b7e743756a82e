import { closePanels, toast } from '../farm/page';
import { homeBack } from '../shell/home/home';

/** Makes functions global that the phone app around this page calls when the phone's back key is pressed. */
export function exposeBackKeyFunctions(): void {
  Object.assign(window, {
    homeBack: () => homeBack(),
    closePanels: () => closePanels(),
    toast: (text: unknown) => toast(String(text)),
  });
}
