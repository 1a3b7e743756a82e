import { acct } from '../../online/account/state';

/** The native app's functions for purchases. Each of them may be missing, and may throw. */
interface StoreApp {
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

const nativeApp = () => (window as { TralvinaApp?: StoreApp }).TralvinaApp;

/** True if players can buy on this device. */
export function lojaPlay(): boolean {
  const store = nativeApp();
  try {
    return typeof store?.comprar === 'function' && store.play?.() === true;
  } catch {
    return false;
  }
}

/** Calls the native app. False if it isn't there, or fails. */
function callApp(action: (store: StoreApp) => void): boolean {
  const store = nativeApp();
  if (!store) return false;
  try {
    action(store);
    return true;
  } catch {
    return false;
  }
}

export const buyInStore = (product: string) =>
  callApp((store) => store.comprar?.(product, `u${acct.user?.id}`));
export const requestPurchases = () => callApp((store) => store.pendentes?.());
export const consumePurchase = (token: string) => callApp((store) => store.consumir?.(token));
export const requestPrices = (products: readonly string[]) =>
  callApp((store) => store.precos?.(JSON.stringify(products)));
