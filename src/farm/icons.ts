import { Group } from 'three';
import { game } from '../engine/core/game';
import { clamp } from '../engine/core/maths';
import { addGroup } from '../engine/core/meshes';
import { gBox } from '../engine/core/shapes';
import { addIcons, isQuietMoment } from '../engine/icons/factory';
import type { IconRecipe } from '../engine/icons/recipe';
import { addPart } from '../engine/icons/shaping';
import { smooth } from '../engine/models/palette';
import { buildAnimalHouse } from '../engine/models/pens';
import { animalOf } from './animals/kinds';
import { BUILDS } from './catalogue';
import { ITEMS } from './items';
import { player } from './player';

// buildings without an icon of their own show their model
addIcons(() =>
  Object.entries(BUILDS).flatMap(([key, { preview }]) => (preview ? [[`b_${key}`, preview]] : [])),
);

// icons of tools with a model of their own: the tool stands upright on its handle, with its head to the right. The last
// three numbers are the direction from which it is seen.
addIcons(() =>
  Object.entries(ITEMS).flatMap(([key, { tool }]): IconRecipe[] => {
    const model = tool?.model;
    if (typeof model !== 'function') return [];
    const buildUprightTool = () => {
      const group = new Group();
      const toolModel = model();
      toolModel.rotation.set(Math.PI, -Math.PI / 2, 0);
      addGroup(group, undefined, [0, 0, -0.6]).add(toolModel);
      return group;
    };
    return [[key, buildUprightTool, [0, 0.1, 1.3]]];
  }),
);

/** Returns the scale of an animal in the icon of its pen: large enough to recognise the animal. */
const animalIconScale = (radius: number) => clamp(2.3 / radius, 3.1, 5.5);

addIcons(() =>
  Object.entries(BUILDS).flatMap(([kind, { animalKind, width, depth }]): IconRecipe[] => {
    if (!animalKind) return [];
    const buildPenIcon = () => {
      const { group } = buildAnimalHouse(kind, width, depth);
      addPart(
        group,
        gBox(1, 0.3, 1),
        smooth(0x83c04f),
        [0, -0.12, 0],
        [width + 0.4, 1, depth + 0.4],
      );
      const { build: buildModel, radius } = animalOf(animalKind);
      const { root } = buildModel();
      root.scale.multiplyScalar(animalIconScale(radius));
      root.position.set(-0.2, 0, -0.3);
      root.rotation.y = 0.2;
      group.add(root);
      return group;
    };
    return [
      [`b_${kind}`, buildPenIcon],
      [animalKind, () => animalOf(animalKind).build().root, [1, 0.5, 1.2]],
    ];
  }),
);

// don't render icons while the player walks or works
isQuietMoment.answer(
  () => game.state !== 'playing' || (!player.act && player.walkAnimationStrength < 0.05),
);
