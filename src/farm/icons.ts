import { game } from '../engine/core/game';
import { gBox } from '../engine/core/shapes';
import { addIcons, type IconRecipe, quietMoment } from '../engine/icons/factory';
import { ICONS } from '../engine/icons/icons';
import { put } from '../engine/icons/shaping';
import { buildCow } from '../engine/models/cow';
import { buildChicken } from '../engine/models/hen';
import { smooth } from '../engine/models/palette';
import { buildAnimalHouse } from '../engine/models/pens';
import { BUILDS } from './catalogue';
import { HOUSE_MAX, house } from './house';
import { player } from './player';

// In a small picture a pen is known by who lives in it, so the animal is larger than life.
const PENS = [
  ['galinheiro', buildChicken, 4],
  ['estabulo', buildCow, 3.1],
] as const;

addIcons(() =>
  PENS.map(
    ([kind, animal, size]): IconRecipe => [
      `b_${kind}`,
      () => {
        const { w, d } = BUILDS[kind];
        const { group } = buildAnimalHouse(kind, w, d);
        put(group, gBox(1, 0.3, 1), smooth(0x83c04f), [0, -0.12, 0], [w + 0.4, 1, d + 0.4]);
        const { root } = animal();
        root.scale.multiplyScalar(size);
        root.position.set(-0.2, 0, -0.3);
        root.rotation.y = 0.2;
        group.add(root);
        return group;
      },
    ],
  ),
);

/** The renovation is pictured by the house that it leads to. */
Object.defineProperty(ICONS, 'b_reforma', {
  configurable: true,
  enumerable: true,
  get: () => ICONS[`b_casa${Math.min(house.lvl + 1, HOUSE_MAX)}`],
});

// no picture is taken while the farmer walks or works
quietMoment.answer(() => game.state !== 'playing' || (!player.act && player.moveAmt < 0.05));
