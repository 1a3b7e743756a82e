import { addIcons } from '../../engine/icons/factory';
import type { IconRecipe } from '../../engine/icons/recipe';
import { buildBeast } from './kinds';

/** [icon, kind of haunt]. `javali` and `lobo` are second keys of two pictures. */
const ICON_KINDS = [
  ['assombracao', 'comum'],
  ['alma', 'rapida'],
  ['corposeco', 'grande'],
  ['fogofatuo', 'mini'],
  ['lobisomem', 'rainha'],
  ['javali', 'comum'],
  ['lobo', 'rapida'],
] as const;

addIcons(() =>
  ICON_KINDS.map(([key, kind]): IconRecipe => [key, () => buildBeast(kind).root, [0.9, 0.55, 1.3]]),
);
