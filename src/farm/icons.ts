import { game } from '../engine/core/game';
import { gBox } from '../engine/core/shapes';
import { addIcons, type IconRecipe, quietMoment, renewIcon } from '../engine/icons/factory';
import { put } from '../engine/icons/shaping';
import { buildCow } from '../engine/models/cow';
import { buildFarmHouse } from '../engine/models/farm-house';
import { buildChicken } from '../engine/models/hen';
import { smooth } from '../engine/models/palette';
import { buildAnimalHouse } from '../engine/models/pens';
import { BUILDS } from './catalogue';
import { HOUSE_MAX, house, houseChanged } from './house';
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
addIcons(() => [['b_reforma', () => buildFarmHouse(Math.min(house.lvl + 1, HOUSE_MAX))]]);
houseChanged.wrap((inner) => () => {
  inner();
  renewIcon('b_reforma');
});

// no picture is taken while the farmer walks or works
quietMoment.answer(() => game.state !== 'playing' || (!player.act && player.moveAmt < 0.05));
