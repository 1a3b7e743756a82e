// A pit with stakes. Haunts that fall in are hurt and held for a while.

import { add } from '../../engine/core/meshes';
import { pointAbove } from '../../engine/core/points';
import { discGeo, gCyl, gIco, gTorus } from '../../engine/core/shapes';
import { burst } from '../../engine/effects/particles';
import { sfx } from '../../engine/sound/sfx';
import { addStake, M } from './parts';
import { addTrap, catchAndHold, isBoss, type Trap, trapHurt } from './trap';

const shape: Trap['shape'] = (g, worn) => {
  const { earth, clod, hole, stone, bark } = M();
  add(g, discGeo(), hole, 0, 0.03, 0, false).scale.setScalar(0.74);
  add(g, gTorus(0.78, 0.13, 22), earth, 0, 0.05, 0).rotation.x = Math.PI / 2;
  for (let k = 0; k < 12; k++) {
    const a = (k / 12) * Math.PI * 2;
    const lump = add(
      g,
      gIco(0.13 + 0.03 * (k % 3), 0),
      clod,
      0.8 * Math.cos(a),
      0.08,
      0.8 * Math.sin(a),
    );
    lump.scale.y = 0.7;
    lump.rotation.y = k;
  }
  for (let k = 0; k < 7; k++) {
    const a = (k / 6) * Math.PI * 2;
    const r = k === 6 ? 0 : 0.42;
    addStake(
      g,
      r * Math.cos(a),
      -0.35,
      r * Math.sin(a),
      0.42,
      0.12 * Math.sin(a),
      -0.12 * Math.cos(a),
      k % 3 < worn,
    );
  }
  for (const [x, z, turn] of [
    [0.1, 0.3, 0.5],
    [-0.2, -0.35, -0.4],
    [0.35, -0.1, 1.3],
  ].slice(worn && worn + 1) as [number, number, number][]) {
    const twig = add(g, gCyl(0.025, 0.03, 1.5, 5), bark, x, 0.14, z, false);
    twig.rotation.set(0, turn, Math.PI / 2);
  }
  for (const [x, z] of [
    [0.88, 0.25],
    [-0.7, 0.62],
  ] as const)
    add(g, gIco(0.14, 0), stone, x, 0.12, z);
};

const act: Trap['act'] = catchAndHold(0.8, 3.5, (trap, haunt) => {
  const dmg = isBoss(haunt) ? 14 : 30;
  sfx.fall();
  burst(pointAbove(trap, 0.3), 0x7a5232, 12, 2.5, 3, 0.5);
  trapHurt(haunt, dmg, `-${dmg} · caiu no buraco!`);
});

addTrap('arm_buraco', {
  name: 'Buraco com estacas',
  w: 1.8,
  d: 1.8,
  cost: { madeira: 60, pedra: 10 },
  coins: 120,
  lvl: 6,
  perLand: [8, 2],
  work: 12,
  desc: 'Quem cair leva 30 de dano e fica preso (3 usos). Não pega o que flutua',
  ready: ['Buraco pronto', 'Quem cair fica preso e se fura'],
  trap: {
    dur: 3,
    shape,
    act,
    view: [0.4, 1.4, 1],
  },
});
