// A lucky horseshoe on a post. Haunts near it are slowed down, and ghosts can't come close.

import { add } from '../../engine/core/meshes';
import { gBox, gCone, gCyl, gIco, gTorus } from '../../engine/core/shapes';
import { M } from './parts';
import { addTrap, isBoss, type Trap } from './trap';

/** Radius in metres within which haunts are slowed down, and the distance at which ghosts are kept. */
const SHOE_R = 5;
const GHOST_DISTANCE = 2.4;

const shape: Trap['shape'] = (g) => {
  const { bark, plank, stone, iron } = M();
  add(g, gCyl(0.09, 0.11, 1.7, 8), bark, 0, 0.85, 0);
  for (let k = 0; k < 6; k++) {
    const a = (k / 6) * Math.PI * 2;
    add(g, gIco(0.15, 0), stone, 0.22 * Math.cos(a), 0.08, 0.22 * Math.sin(a)).rotation.y = k;
  }
  add(g, gBox(0.56, 0.6, 0.07), plank, 0, 1.35, 0.1);
  // the opening points up: a lucky horseshoe would lose its luck the other way round
  const arc = 1.55 * Math.PI;
  const shoe = add(g, gTorus(0.18, 0.045, 18, arc), iron, 0, 1.35, 0.17);
  shoe.rotation.z = -Math.PI / 2 - arc / 2;
  for (const s of [-1, 1]) add(g, gBox(0.1, 0.06, 0.08), iron, 0.13 * s, 1.49, 0.17, false);
  add(g, gCone(0.13, 0.18, 8), bark, 0, 1.78, 0);
};

const act: Trap['act'] = (trap, haunt, distance) => {
  if (distance < SHOE_R) haunt.slow = Math.min(haunt.slow, isBoss(haunt) ? 0.75 : 0.5);
  if (haunt.K.ghost && distance < GHOST_DISTANCE && distance > 0) {
    haunt.pos.x = trap.x + ((haunt.pos.x - trap.x) / distance) * GHOST_DISTANCE;
    haunt.pos.z = trap.z + ((haunt.pos.z - trap.z) / distance) * GHOST_DISTANCE;
  }
  return false;
};

addTrap('arm_ferradura', {
  name: 'Ferradura da sorte',
  w: 1,
  d: 1,
  cost: { madeira: 30, ferro: 4 },
  coins: 400,
  lvl: 10,
  perLand: [4, 1],
  work: 14,
  desc: 'A 5 m as assombrações ficam lentas e as que flutuam não chegam ao poste. Não se gasta',
  ready: ['Ferradura pendurada', 'As assombrações ficam lentas por perto'],
  trap: {
    dur: 0,
    shape,
    act,
    solid: { x0: -0.2, x1: 0.2, z0: -0.2, z1: 0.2 },
    view: [0.6, 0.35, 1.3],
  },
});
