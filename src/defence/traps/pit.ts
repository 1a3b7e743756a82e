// A trap: a pit with stakes. Haunts (creatures that attack at night) that fall in are hurt and held for a while.

import { add } from '../../engine/core/meshes';
import { pointAbove } from '../../engine/core/points';
import { discGeo, gCyl, gIco, torusGeometry } from '../../engine/core/shapes';
import { burst } from '../../engine/effects/particles';
import { sfx } from '../../engine/sound/sfx';
import { addStake, trapMaterials } from './parts';
import { addTrap, catchingBehaviour, isBoss, type TrapKind, trapHurt } from './trap';

const buildModel: TrapKind['buildModel'] = (group, wearLevel) => {
  const { earth, clod, hole, stone, bark } = trapMaterials();
  add(group, discGeo(), hole, 0, 0.03, 0, false).scale.setScalar(0.74);
  add(group, torusGeometry(0.78, 0.13, 22), earth, 0, 0.05, 0).rotation.x = Math.PI / 2;
  for (let i = 0; i < 12; i++) {
    const angle = (i / 12) * Math.PI * 2;
    const lump = add(
      group,
      gIco(0.13 + 0.03 * (i % 3), 0),
      clod,
      0.8 * Math.cos(angle),
      0.08,
      0.8 * Math.sin(angle),
    );
    lump.scale.y = 0.7;
    lump.rotation.y = i;
  }
  for (let i = 0; i < 7; i++) {
    const angle = (i / 6) * Math.PI * 2;
    const radius = i === 6 ? 0 : 0.42;
    addStake(
      group,
      radius * Math.cos(angle),
      -0.35,
      radius * Math.sin(angle),
      0.42,
      0.12 * Math.sin(angle),
      -0.12 * Math.cos(angle),
      i % 3 < wearLevel,
    );
  }
  for (const [x, z, twigAngle] of [
    [0.1, 0.3, 0.5],
    [-0.2, -0.35, -0.4],
    [0.35, -0.1, 1.3],
  ].slice(wearLevel && wearLevel + 1) as [number, number, number][]) {
    const twig = add(group, gCyl(0.025, 0.03, 1.5, 5), bark, x, 0.14, z, false);
    twig.rotation.set(0, twigAngle, Math.PI / 2);
  }
  for (const [x, z] of [
    [0.88, 0.25],
    [-0.7, 0.62],
  ] as const)
    add(group, gIco(0.14, 0), stone, x, 0.12, z);
};

const affectHaunt: TrapKind['affectHaunt'] = catchingBehaviour(0.8, 3.5, (trap, haunt) => {
  const damage = isBoss(haunt) ? 14 : 30;
  sfx.fall();
  burst(pointAbove(trap, 0.3), 0x7a5232, 12, 2.5, 3, 0.5);
  trapHurt(haunt, damage, `-${damage} · caiu no buraco!`);
});

addTrap('arm_buraco', {
  name: 'Buraco com estacas',
  width: 1.8,
  depth: 1.8,
  cost: { madeira: 60, pedra: 10 },
  coins: 120,
  requiredLevel: 6,
  maxPerLand: { onFirstLand: 8, perFurtherLand: 2 },
  buildTime: 12,
  description: 'Quem cair leva 30 de dano e fica preso (3 usos). Não pega o que flutua',
  ready: ['Buraco pronto', 'Quem cair fica preso e se fura'],
  trap: {
    fullDurability: 3,
    buildModel,
    affectHaunt,
    iconDirection: [0.4, 1.4, 1],
  },
});
