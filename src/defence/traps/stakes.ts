// A trap: sharpened stakes that hurt the haunts (creatures that attack at night) that touch them.

import { add, addGroup } from '../../engine/core/meshes';
import { gCone, gCyl, torusGeometry } from '../../engine/core/shapes';
import { worldToLocal } from '../../farm/building/geometry';
import { damageHaunt } from '../../farm/haunts/defeat';
import { addStake, trapMaterials } from './parts';
import { addTrap, isBoss, showTrapText, type TrapKind, wearDown } from './trap';

/** Which stakes are snapped, by index in their row, for each level of wear: new, half used, nearly used up. */
const SNAPPED_STAKES = [
  { front: [], back: [] },
  { front: [2, 5], back: [0, 3] },
  { front: [0, 2, 3, 5], back: [0, 1, 3, 4, 6] },
] as const;

const buildModel: TrapKind['buildModel'] = (group, wearLevel) => {
  const { bark, rope, tip, wood } = trapMaterials();
  const snappedInFront: readonly number[] = SNAPPED_STAKES[wearLevel].front;
  const snappedInBack: readonly number[] = SNAPPED_STAKES[wearLevel].back;
  add(group, gCyl(0.11, 0.12, 3, 8), bark, 0, 0.12, 0).rotation.z = Math.PI / 2;
  // this bar holds the stakes together: the more worn they are, the lower and more crooked it is
  add(group, gCyl(0.05, 0.05, 3, 6), bark, 0, 0.5 - 0.06 * wearLevel, 0).rotation.z =
    Math.PI / 2 + 0.05 * wearLevel;
  for (let i = 0; i < 7; i++) {
    const x = -1.35 + 0.45 * i;
    addStake(group, x, 0, -0.1, 0.78 + 0.06 * (i % 3), 0.62, 0, snappedInBack.includes(i));
    addStake(
      group,
      x + 0.16,
      0,
      0.1,
      0.72 + 0.07 * ((i + 1) % 3),
      -0.62,
      0,
      snappedInFront.includes(i),
    );
    if (snappedInFront.includes(i)) {
      const fallenTip = addGroup(group, [x + 0.2, 0.07, 0.42], [Math.PI / 2, 0, 0.7 * i]);
      add(fallenTip, gCyl(0.07, 0.07, 0.2, 7), wood, 0, 0, 0);
      add(fallenTip, gCone(0.075, 0.24, 7), tip, 0, 0.21, 0);
    }
    add(group, torusGeometry(0.09, 0.03, 10), rope, x + 0.08, 0.5, 0, false).rotation.y =
      Math.PI / 2;
  }
};

const affectHaunt: TrapKind['affectHaunt'] = (trap, haunt, _distance, dt) => {
  if (haunt.def.isGhost) return false;
  const { x, z } = worldToLocal(trap, haunt.pos.x, haunt.pos.z);
  const distance = Math.hypot(Math.max(Math.abs(x) - 1.6, 0), Math.max(Math.abs(z) - 0.45, 0));
  if (distance > 0.55 * haunt.def.scale + 0.2) return false;
  const damage = (isBoss(haunt) ? 5 : 9) * dt;
  showTrapText(haunt, 'Furou!', 1.3 * haunt.def.scale, 0xa9773f, 0.9);
  damageHaunt(haunt, damage, 0.06);
  return wearDown(trap, damage);
};

addTrap('arm_estacas', {
  name: 'Estacas afiadas',
  width: 3.2,
  depth: 0.9,
  cost: { madeira: 40 },
  coins: 60,
  requiredLevel: 4,
  maxPerLand: { onFirstLand: 12, perFurtherLand: 4 },
  buildTime: 8,
  description:
    'Fileira de estacas pontudas: quem encosta se fura. Barreira sólida; vai se gastando',
  ready: ['Estacas prontas', 'Quem encostar vai se furar'],
  trap: {
    fullDurability: 220,
    buildModel,
    affectHaunt,
    collider: { x0: -1.6, x1: 1.6, z0: -0.4, z1: 0.4 },
    iconDirection: [0.7, 0.8, 1.3],
  },
});
