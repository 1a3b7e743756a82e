// A net on the ground that holds haunts that step on it.

import { add } from '../../engine/core/meshes';
import { pointAbove } from '../../engine/core/points';
import { mulberry32 } from '../../engine/core/random';
import { gBox, gIco } from '../../engine/core/shapes';
import { burst } from '../../engine/effects/particles';
import { tone } from '../../engine/sound/audio';
import { newsOver } from '../../farm/news';
import { M } from './parts';
import { addTrap, catchAndHold, type Trap } from './trap';

const shape: Trap['shape'] = (g, worn) => {
  const { rope, stone, leaf } = M();
  for (let k = 0; k < 9; k++) {
    const at = -0.88 + 0.22 * k;
    if (!worn || k < 2 || k > 6) {
      add(g, gBox(1.8, 0.03, 0.035), rope, 0, 0.05, at, false);
      add(g, gBox(0.035, 0.03, 1.8), rope, at, 0.065, 0, false);
      continue;
    }
    // a worn net is torn in the middle, with loose ends around the hole
    for (const side of [-1, 1]) {
      const long = 0.34 + 0.09 * ((k * (side + 2)) % 3);
      const from = 0.9 - long / 2;
      add(g, gBox(long, 0.03, 0.035), rope, side * from, 0.05, at, false).rotation.y =
        0.12 * side * (k - 4);
      add(g, gBox(0.035, 0.03, long), rope, at, 0.065, side * from, false).rotation.y =
        0.1 * side * (4 - k);
    }
  }
  const next = mulberry32(5);
  for (const x of [-0.9, 0.9]) {
    for (const z of [-0.9, 0.9]) add(g, gIco(0.15, 0), stone, x, 0.09, z).rotation.y = x + 2 * z;
  }
  for (let k = 0; k < 9; k++) {
    const one = add(
      g,
      gIco(0.09, 0),
      leaf,
      1.5 * (next() - 0.5),
      0.09,
      1.5 * (next() - 0.5),
      false,
    );
    one.scale.set(1.3, 0.2, 0.7);
    one.rotation.y = 6 * next();
  }
};

const act: Trap['act'] = catchAndHold(0.95, 4.5, (trap, haunt) => {
  tone(220, 0.14, 'triangle', 0.05, 120);
  burst(pointAbove(trap, 0.3), 0xc4b27a, 10, 2, 2.5, 0.5);
  newsOver(pointAbove(haunt.pos, 1.3 * haunt.K.scale), 'Caiu na rede!', 'info');
});

addTrap('arm_rede', {
  name: 'Rede de cipó',
  w: 2,
  d: 2,
  cost: { madeira: 20, gosma: 8 },
  coins: 80,
  lvl: 5,
  perLand: [8, 2],
  work: 8,
  desc: 'Prende por uns segundos quem pisar (2 usos). Não pega o que flutua',
  ready: ['Rede armada', 'Prende quem pisar'],
  trap: {
    dur: 2,
    shape,
    act,
    view: [0.4, 1.5, 1],
  },
});
