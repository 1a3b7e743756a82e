import { hook } from '../engine/core/hook';
import { oA } from '../engine/core/texts';
import { placement } from '../farm/building/placing';
import { BUILDS } from '../farm/catalogue';

/** What helps while the hands hold what shall be built; words between <b> and </b> stand out. */
export const nextTip = hook((): string => {
  const row = BUILDS[placement.now?.type ?? ''];
  if (!row) return '';
  return row.instant
    ? 'Clique nos quadrados para colocar <b>caminho de pedra</b> · <b>Esc</b> termina'
    : `Ande com ${oA(row.name)} <b>${row.name.toLowerCase()}</b> ou arraste até o lugar e confirme · <b>R</b> gira · <b>Esc</b> cancela`;
});
