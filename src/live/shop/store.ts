import { acct } from '../../online/account/state';

/** What the phone's shell does for purchases. Any of it may be missing, and may throw. */
interface StoreShell {
  /** the app came from the store, so that its billing works */
  play?(): unknown;
  /** opens the payment; `buyer` is how the store knows the account */
  comprar?(product: string, buyer: string): void;
  /** hands in every purchase that was paid and not used up, through `lojaCompra` */
  pendentes?(): void;
  /** uses a purchase up: it can be made again */
  consumir?(token: string): void;
  /** asks what the products cost here; `lojaPrecos` hears it */
  precos?(products: string): void;
}

const shell = () => (window as { TralvinaApp?: StoreShell }).TralvinaApp;

/** The shop can sell here. */
export function lojaPlay(): boolean {
  const store = shell();
  try {
    return typeof store?.comprar === 'function' && store.play?.() === true;
  } catch {
    return false;
  }
}

/** Asks the shell for something; false when it can't, or fails. */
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
