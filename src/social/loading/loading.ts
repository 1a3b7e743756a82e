/** The picture that covers everything while one screen makes way for another. */
export const CARGA = {
  on: false,
  /** how many there have been: whoever waits looks whether his is still the last */
  n: 0,
};

export function cargaMostra(_title: string, _icon: 'casa' | 'mundo'): number {
  CARGA.on = true;
  return ++CARGA.n;
}

export const cargaPasso = (_percent: number, _text = ''): void => {};

export const cargaCorre = (_towards: number, _text: string): void => {};

export const cargaQuadro = () =>
  new Promise<void>((drawn) => requestAnimationFrame(() => requestAnimationFrame(() => drawn())));

export async function cargaFim(_least = 700): Promise<void> {
  CARGA.on = false;
}

export function cargaSai(): void {
  CARGA.on = false;
}
