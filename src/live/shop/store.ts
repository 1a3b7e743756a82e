import { acct } from '../../online/account/state';

/** The native app's functions for purchases. Each of them may be missing, and may throw. */
interface StoreShell {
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

const shell = () => (window as { TralvinaApp?: StoreShell }).TralvinaApp;

/** True if players can buy on this device. */
export function lojaPlay(): boolean {
  const store = shell();
  try {
    return typeof store?.comprar === 'function' && store.play?.() === true;
  } catch {
    return false;
  }
}

/** Calls the native app. False if it isn't there, or fails. */
function asked(ask: (store: StoreShell) => void): boolean {
  const store = shell();
  if (!store) return false;
  try {
    ask(store);
    return true;
  } catch {
    return false;
  }
}

export const storeBuy = (product: string) =>
  asked((store) => store.comprar?.(product, `u${acct.user?.id}`));
export const storePending = () => asked((store) => store.pendentes?.());
export const storeConsume = (token: string) => asked((store) => store.consumir?.(token));
export const storePrices = (products: readonly string[]) =>
  asked((store) => store.precos?.(JSON.stringify(products)));
