import { acct } from '../../online/account/state';

/** The native app's functions for purchases. Each of them may be missing, and may throw. */
interface NativeApp {
  /** true if the app was installed from the store, so that payments work */
  play?(): unknown;
  /** opens the payment; `buyer` identifies the account to the store */
  comprar?(product: string, buyer: string): void;
  /** reports every purchase that was paid but not consumed, by calling `lojaCompra` */
  pendentes?(): void;
  /** consumes a purchase, so that the product can be bought again */
  consumir?(token: string): void;
  /** asks for the local prices; the store answers by calling `lojaPrecos` */
  precos?(products: string): void;
}

const nativeApp = () => (window as { TralvinaApp?: NativeApp }).TralvinaApp;

/** True if players can buy on this device. */
export function lojaPlay(): boolean {
  const app = nativeApp();
  try {
    return typeof app?.comprar === 'function' && app.play?.() === true;
  } catch {
    return false;
  }
}

/** Calls the native app. False if it isn't there, or fails. */
function callNativeApp(action: (app: NativeApp) => void): boolean {
  const app = nativeApp();
  if (!app) return false;
  try {
    action(app);
    return true;
  } catch {
    return false;
  }
}

export const buyInStore = (product: string) =>
  callNativeApp((app) => app.comprar?.(product, `u${acct.user?.id}`));
export const requestPurchases = () => callNativeApp((app) => app.pendentes?.());
export const consumePurchase = (token: string) => callNativeApp((app) => app.consumir?.(token));
export const requestPrices = (products: readonly string[]) =>
  callNativeApp((app) => app.precos?.(JSON.stringify(products)));
