// A trap: a net on the ground that holds haunts (creatures that attack at night) when they step on it.

import { add } from '../../engine/core/meshes';
import { pointAbove } from '../../engine/core/points';
import { mulberry32 } from '../../engine/core/random';
import { gBox, gIco } from '../../engine/core/shapes';
import { burst } from '../../engine/effects/particles';
import { tone } from '../../engine/sound/audio';
import { showNewsAt } from '../../farm/news';
import { trapMaterials } from './parts';
import { addTrap, catchingBehaviour, type TrapKind } from './trap';

const buildModel: TrapKind['buildModel'] = (group, wearLevel) => {
  const { rope, stone, leaf } = trapMaterials();
  for (let i = 0; i < 9; i++) {
    const offset = -0.88 + 0.22 * i;
    if (!wearLevel || i < 2 || i > 6) {
      add(group, gBox(1.8, 0.03, 0.035), rope, 0, 0.05, offset, false);
      add(group, gBox(0.035, 0.03, 1.8), rope, offset, 0.065, 0, false);
      continue;
    }
    // a worn net is torn in the middle, with loose ends around the hole
    for (const side of [-1, 1]) {
      const length = 0.34 + 0.09 * ((i * (side + 2)) % 3);
      const middle = 0.9 - length / 2;
      add(group, gBox(length, 0.03, 0.035), rope, side * middle, 0.05, offset, false).rotation.y =
        0.12 * side * (i - 4);
      add(group, gBox(0.035, 0.03, length), rope, offset, 0.065, side * middle, false).rotation.y =
        0.1 * side * (4 - i);
    }
  }
  const random = mulberry32(5);
  for (const x of [-0.9, 0.9]) {
    for (const z of [-0.9, 0.9])
      add(group, gIco(0.15, 0), stone, x, 0.09, z).rotation.y = x + 2 * z;
  }
  for (let i = 0; i < 9; i++) {
    const fallenLeaf = add(
      group,
      gIco(0.09, 0),
      leaf,
      1.5 * (random() - 0.5),
      0.09,
      1.5 * (random() - 0.5),
      false,
    );
    fallenLeaf.scale.set(1.3, 0.2, 0.7);
    fallenLeaf.rotation.y = 6 * random();
  }
};

const affectHaunt: TrapKind['affectHaunt'] = catchingBehaviour(0.95, 4.5, (trap, haunt) => {
  tone(220, 0.14, 'triangle', 0.05, 120);
  burst(pointAbove(trap, 0.3), 0xc4b27a, 10, 2, 2.5, 0.5);
  showNewsAt(pointAbove(haunt.pos, 1.3 * haunt.def.scale), 'Caiu na rede!', 'info');
});

addTrap('arm_rede', {
  name: 'Rede de cipó',
  width: 2,
  depth: 2,
  cost: { madeira: 20, gosma: 8 },
  coins: 80,
  requiredLevel: 5,
  maxPerLand: { onFirstLand: 8, perFurtherLand: 2 },
  buildTime: 8,
  description: 'Prende por uns segundos quem pisar (2 usos). Não pega o que flutua',
  ready: ['Rede armada', 'Prende quem pisar'],
  trap: {
    fullDurability: 2,
    buildModel,
    affectHaunt,
    iconDirection: [0.4, 1.5, 1],
  },
});
