// A lucky horseshoe on a post. It slows down haunts (creatures that attack at night), and ghosts can't come close.

import { add } from '../../engine/core/meshes';
import { gBox, gCone, gCyl, gIco, torusGeometry } from '../../engine/core/shapes';
import { trapMaterials } from './parts';
import { addTrap, isBoss, type TrapKind } from './trap';

/** Distance in metres within which the horseshoe slows haunts down. */
const SHOE_R = 5;
/** Distance in metres from the horseshoe that ghosts must keep. */
const MIN_GHOST_DISTANCE = 2.4;

const buildModel: TrapKind['buildModel'] = (group) => {
  const { bark, plank, stone, iron } = trapMaterials();
  add(group, gCyl(0.09, 0.11, 1.7, 8), bark, 0, 0.85, 0);
  for (let i = 0; i < 6; i++) {
    const angle = (i / 6) * Math.PI * 2;
    add(
      group,
      gIco(0.15, 0),
      stone,
      0.22 * Math.cos(angle),
      0.08,
      0.22 * Math.sin(angle),
    ).rotation.y = i;
  }
  add(group, gBox(0.56, 0.6, 0.07), plank, 0, 1.35, 0.1);
  // the opening points up: a lucky horseshoe would lose its luck the other way round
  const arc = 1.55 * Math.PI;
  const shoe = add(group, torusGeometry(0.18, 0.045, 18, arc), iron, 0, 1.35, 0.17);
  shoe.rotation.z = -Math.PI / 2 - arc / 2;
  for (const side of [-1, 1])
    add(group, gBox(0.1, 0.06, 0.08), iron, 0.13 * side, 1.49, 0.17, false);
  add(group, gCone(0.13, 0.18, 8), bark, 0, 1.78, 0);
};

const affectHaunt: TrapKind['affectHaunt'] = (trap, haunt, distance) => {
  if (distance < SHOE_R)
    haunt.trapSpeedFactor = Math.min(haunt.trapSpeedFactor, isBoss(haunt) ? 0.75 : 0.5);
  if (haunt.def.isGhost && distance < MIN_GHOST_DISTANCE && distance > 0) {
    haunt.pos.x = trap.x + ((haunt.pos.x - trap.x) / distance) * MIN_GHOST_DISTANCE;
    haunt.pos.z = trap.z + ((haunt.pos.z - trap.z) / distance) * MIN_GHOST_DISTANCE;
  }
  return false;
};

addTrap('arm_ferradura', {
  name: 'Ferradura da sorte',
  width: 1,
  depth: 1,
  cost: { madeira: 30, ferro: 4 },
  coins: 400,
  requiredLevel: 10,
  maxPerLand: { onFirstLand: 4, perFurtherLand: 1 },
  buildTime: 14,
  description:
    'A 5 m as assombrações ficam lentas e as que flutuam não chegam ao poste. Não se gasta',
  ready: ['Ferradura pendurada', 'As assombrações ficam lentas por perto'],
  trap: {
    fullDurability: 0,
    buildModel,
    affectHaunt,
    collider: { x0: -0.2, x1: 0.2, z0: -0.2, z1: 0.2 },
    iconDirection: [0.6, 0.35, 1.3],
  },
});
