import { hook } from '../engine/core/hook';
import { oA } from '../engine/core/texts';
import { placement } from '../farm/building/placing';
import { BUILDS } from '../farm/catalogue';

/** What helps while the hands hold what shall be built; words between <b> and </b> stand out. */
export const nextTip = hook((): string => {
  const row = BUILDS[placement.now?.type ?? ''];
  if (!row) return '';
  if (row.instant)
    return 'Clique nos quadrados para colocar <b>caminho de pedra</b> · <b>Esc</b> termina';
  const thing = `${oA(row.name)} <b>${row.name.toLowerCase()}</b>`;
  // once it has found a place it stays there, wherever the farmer goes
  const { pin, ok } = placement.now ?? {};
  const how = !pin
    ? `Ande com ${thing} ou arraste até o lugar e confirme`
    : ok
      ? `Confirme este lugar ou arraste ${thing} para outro`
      : `Aqui não dá: arraste ${thing} para outro lugar`;
  return `${how} · <b>R</b> gira · <b>Esc</b> cancela`;
});
