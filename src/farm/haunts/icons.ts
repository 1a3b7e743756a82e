import { addIcons } from '../../engine/icons/factory';
import type { IconRecipe } from '../../engine/icons/recipe';
import { buildBeast } from './kinds';

/** Each row: [key of the icon, kind of haunt that it shows]. The last two icons look like the first two. */
const HAUNT_ICONS = [
  ['assombracao', 'comum'],
  ['alma', 'rapida'],
  ['corposeco', 'grande'],
  ['fogofatuo', 'mini'],
  ['lobisomem', 'rainha'],
  ['javali', 'comum'],
  ['lobo', 'rapida'],
] as const;

// the three numbers are the direction from which the icon shows the model
addIcons(() =>
  HAUNT_ICONS.map(
    ([key, kind]): IconRecipe => [key, () => buildBeast(kind).root, [0.9, 0.55, 1.3]],
  ),
);
