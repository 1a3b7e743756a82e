// Sharpened stakes that hurt haunts that touch them.

import { add, addGroup } from '../../engine/core/meshes';
import { gCone, gCyl, gTorus } from '../../engine/core/shapes';
import { w2l } from '../../farm/building/space';
import { slimeDefeated } from '../../farm/haunts/defeat';
import { addStake, M } from './parts';
import { addTrap, isBoss, showHauntText, type Trap, wearDown } from './trap';

/** Indices of the snapped stakes in the front and back rows, by wear. */
const SNAPPED_STAKES = [
  { front: [], back: [] },
  { front: [2, 5], back: [0, 3] },
  { front: [0, 2, 3, 5], back: [0, 1, 3, 4, 6] },
] as const;

const shape: Trap['shape'] = (g, worn) => {
  const { bark, rope, tip, wood } = M();
  const front: readonly number[] = SNAPPED_STAKES[worn].front;
  const back: readonly number[] = SNAPPED_STAKES[worn].back;
  add(g, gCyl(0.11, 0.12, 3, 8), bark, 0, 0.12, 0).rotation.z = Math.PI / 2;
  // the bar that ties the stakes sinks at one end as they wear out
  add(g, gCyl(0.05, 0.05, 3, 6), bark, 0, 0.5 - 0.06 * worn, 0).rotation.z =
    Math.PI / 2 + 0.05 * worn;
  for (let k = 0; k < 7; k++) {
    const x = -1.35 + 0.45 * k;
    addStake(g, x, 0, -0.1, 0.78 + 0.06 * (k % 3), 0.62, 0, back.includes(k));
    addStake(g, x + 0.16, 0, 0.1, 0.72 + 0.07 * ((k + 1) % 3), -0.62, 0, front.includes(k));
    if (front.includes(k)) {
      const fallen = addGroup(g, [x + 0.2, 0.07, 0.42], [Math.PI / 2, 0, 0.7 * k]);
      add(fallen, gCyl(0.07, 0.07, 0.2, 7), wood, 0, 0, 0);
      add(fallen, gCone(0.075, 0.24, 7), tip, 0, 0.21, 0);
    }
    add(g, gTorus(0.09, 0.03, 10), rope, x + 0.08, 0.5, 0, false).rotation.y = Math.PI / 2;
  }
};

const act: Trap['act'] = (trap, haunt, _d, dt) => {
  if (haunt.K.ghost) return false;
  const { x, z } = w2l(trap, haunt.pos.x, haunt.pos.z);
  const off = Math.hypot(Math.max(Math.abs(x) - 1.6, 0), Math.max(Math.abs(z) - 0.45, 0));
  if (off > 0.55 * haunt.K.scale + 0.2) return false;
  const dmg = (isBoss(haunt) ? 5 : 9) * dt;
  haunt.hp -= dmg;
  haunt.flash = 0.06;
  showHauntText(haunt, 'Furou!', 1.3 * haunt.K.scale, 0xa9773f, 0.9);
  if (haunt.hp <= 0) slimeDefeated(haunt);
  return wearDown(trap, dmg);
};

addTrap('arm_estacas', {
  name: 'Estacas afiadas',
  w: 3.2,
  d: 0.9,
  cost: { madeira: 40 },
  coins: 60,
  lvl: 4,
  perLand: [12, 4],
  work: 8,
  desc: 'Fileira de estacas pontudas: quem encosta se fura. Barreira sólida; vai se gastando',
  ready: ['Estacas prontas', 'Quem encostar vai se furar'],
  trap: {
    dur: 220,
    shape,
    act,
    solid: { x0: -1.6, x1: 1.6, z0: -0.4, z1: 0.4 },
    view: [0.7, 0.8, 1.3],
  },
});
