import { hook } from '../engine/core/hook';
import { articleOf } from '../engine/core/texts';
import { placingMode } from '../farm/building/placing';
import { BUILDS } from '../farm/catalogue';

/** Returns the help text for placing a building; words between <b> and </b> are shown in bold. */
export const nextTip = hook((): string => {
  const building = BUILDS[placingMode.current?.type ?? ''];
  if (!building) return '';
  if (building.isBuiltInstantly)
    return 'Clique nos quadrados para colocar <b>caminho de pedra</b> · <b>Esc</b> termina';
  const buildingText = `${articleOf(building.name)} <b>${building.name.toLowerCase()}</b>`;
  // without a fixed position, the preview of the building stays in front of the player
  const { fixedPosition, isValid } = placingMode.current ?? {};
  const instruction = !fixedPosition
    ? `Ande com ${buildingText} ou arraste até o lugar e confirme`
    : isValid
      ? `Confirme este lugar ou arraste ${buildingText} para outro`
      : `Aqui não dá: arraste ${buildingText} para outro lugar`;
  return `${instruction} · <b>R</b> gira · <b>Esc</b> cancela`;
});
