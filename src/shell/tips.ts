import { hook } from '../engine/core/hook';
import { articleOf } from '../engine/core/texts';
import { placement } from '../farm/building/placing';
import { BUILDS } from '../farm/catalogue';

/** Returns the help text for placing a building; words between <b> and </b> are shown in bold. */
export const nextTip = hook((): string => {
  const row = BUILDS[placement.now?.type ?? ''];
  if (!row) return '';
  if (row.instant)
    return 'Clique nos quadrados para colocar <b>caminho de pedra</b> · <b>Esc</b> termina';
  const thing = `${articleOf(row.name)} <b>${row.name.toLowerCase()}</b>`;
  // once pinned, it stays there, wherever the player goes
  const { pin, ok } = placement.now ?? {};
  const how = !pin
    ? `Ande com ${thing} ou arraste até o lugar e confirme`
    : ok
      ? `Confirme este lugar ou arraste ${thing} para outro`
      : `Aqui não dá: arraste ${thing} para outro lugar`;
  return `${how} · <b>R</b> gira · <b>Esc</b> cancela`;
});
