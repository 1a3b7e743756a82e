import { Group, Sprite, SpriteMaterial } from 'three';
import { gCone, gCyl, gIco, gTorus } from '../../../engine/core/shapes';
import { glowTexture } from '../../../engine/models/lamp';
import { ilhaHalo } from '../../scenery/halos';
import { ilhaMat, ilhaMesh, ilhaPut, type ScenePiece } from '../../scenery/pieces';
import { ilhaHutXZ, obra } from '../island';
import {
  addObstacleFrom,
  beam,
  box,
  fresh,
  HUT,
  pole,
  type Stage,
  stage,
  stones,
  type Works,
} from './stage';

/** Positions of the stove, left of the hut, and of the cistern at its front right corner, in the hut's coordinates. */
const STOVE_X = -3.2;
const STOVE_Z = 0.9;
const CISTERN_X = 2.55;
const CISTERN_Z = 1.95;

/** Converts a point of the hut to the island's coordinates. */
const hutToIsland = (x: number, y: number, z: number) => {
  const at = ilhaHutXZ(x, z);
  return [at.x, y, at.z] as const;
};

export const buildStoveAndCistern = (works: Works) =>
  stage(works, 4, 99, (made) => {
    stove(made);
    cistern(made);
    for (const [x, z, r] of [
      [STOVE_X, STOVE_Z, 0.8],
      [CISTERN_X, CISTERN_Z, 0.62],
    ] as const) {
      const at = ilhaHutXZ(x, z);
      addObstacleFrom(works, 4, at.x, at.z, r);
    }
  });

function stove({ P, group, a, r }: Stage) {
  const at = (x: number, y: number, z: number) => [STOVE_X + x, y, STOVE_Z + z] as const;
  for (const side of [-1, 1]) box(P, HUT, stones(r), at(0.5 * side, 0.42, 0), [0.32, 0.84, 0.9]);
  box(P, HUT, stones(r), at(0, 0.42, -0.34), [1.1, 0.84, 0.24]);
  box(P, HUT, stones(r), at(0, 0.1, 0), [1.2, 0.2, 0.95]);
  box(P, HUT, 0x1d1714, at(0, 0.45, -0.12), [0.68, 0.6, 0.3]);
  for (let k = 0; k < 16; k++) {
    const side = k % 2 ? 1 : -1;
    const front = k < 8;
    const x = front ? side * (0.42 + 0.16 * r()) : side * 0.66;
    const z = front ? 0.45 : -0.4 + 0.8 * r();
    const lie = ilhaMat(...at(x, 0.12 + 0.68 * r(), z), 0.13, 0.1, 0.1, 0, 6 * r());
    ilhaPut(P, gIco(1, 0), stones(r), lie, HUT);
  }
  box(P, HUT, 0x3a3633, at(0, 0.88, 0), [1.36, 0.07, 0.98]);
  // a pot and a clay kettle
  ilhaPut(P, gCyl(0.2, 0.17, 0.24, 12), 0x4a4643, ilhaMat(...at(-0.28, 1.03, 0.08)), HUT);
  ilhaPut(
    P,
    gTorus(0.2, 0.02, 12),
    0x6a6663,
    ilhaMat(...at(-0.28, 1.15, 0.08), 1, 1, 1, Math.PI / 2),
    HUT,
  );
  ilhaPut(P, gIco(0.17, 1), 0xb8643c, ilhaMat(...at(0.3, 1.05, 0.1)), HUT);
  pole(P, HUT, 0xb8643c, at(0.4, 1.06, 0.14), at(0.56, 1.2, 0.2), 0.03);
  ilhaPut(P, gCyl(0.06, 0.09, 0.07, 8), 0x8a4a2c, ilhaMat(...at(0.3, 1.22, 0.1)), HUT);

  const top = at(0, 2.32, -0.42);
  box(P, HUT, stones(r), at(0, 1.55, -0.42), [0.42, 1.4, 0.36]);
  box(P, HUT, stones(r), top, [0.56, 0.12, 0.5]);
  for (let k = 0; k < 6; k++) {
    const [x, y] =
      k < 3 ? [-0.26 + 0.26 * k, 0.1] : k < 5 ? [-0.13 + 0.26 * (k - 3), 0.31] : [0, 0.52];
    pole(P, HUT, fresh(r), at(1.15 + x, y, -0.45), at(1.15 + x, y, 0.35), 0.115);
  }

  // the fire is a separate mesh, because it is animated
  const glow: ScenePiece[] = [];
  ilhaPut(glow, gCone(0.2, 0.42, 7), 0xff8a24, ilhaMat(0, 0.2, 0));
  ilhaPut(glow, gCone(0.11, 0.26, 6), 0xfff0a0, ilhaMat(0, 0.13, 0.06));
  for (const x of [-0.2, 0.2]) ilhaPut(glow, gIco(0.07, 0), 0xff5a20, ilhaMat(x, 0.04, 0.04));
  const fire = ilhaMesh(glow, 'glow');
  fire.position.set(...hutToIsland(...at(0, 0.21, 0.14)));
  group.add(fire);
  obra.fire = fire;
  ilhaHalo(group, a, ...hutToIsland(...at(0, 0.5, 0.5)), 2.8, 0xffa850, 4);

  const puffs = new Group();
  const [x, y, z] = hutToIsland(...top);
  for (const ph of [0, 1 / 3, 2 / 3]) {
    const smoke = { map: glowTexture(), color: 0xd8d4cc, transparent: true, depthWrite: false };
    const h = new Sprite(new SpriteMaterial({ ...smoke, opacity: 0 }));
    h.position.set(x, y, z);
    puffs.add(h);
    obra.smoke.push({ h, x, y, z, ph });
  }
  group.add(puffs);
}

function cistern({ P, r }: Stage) {
  const at = (x: number, y: number, z: number) => [CISTERN_X + x, y, CISTERN_Z + z] as const;
  ilhaPut(P, gCyl(0.5, 0.46, 1.05, 14), 0x9a6a3c, ilhaMat(...at(0, 0.62, 0)), HUT);
  for (const y of [0.25, 0.62, 1]) {
    ilhaPut(P, gCyl(0.52, 0.52, 0.06, 14), 0x3a3633, ilhaMat(...at(0, y, 0)), HUT);
  }
  ilhaPut(P, gCyl(0.45, 0.45, 0.03, 14), 0x6cc0e0, ilhaMat(...at(0, 1.14, 0)), HUT);
  box(P, HUT, fresh(r), at(-0.2, 1.18, 0.05), [0.5, 0.05, 0.92], [0, 0.15, 0]);
  box(P, HUT, 0x8a8580, at(0, 0.34, 0.54), [0.06, 0.06, 0.16]);
  ilhaPut(P, gCyl(0.17, 0.13, 0.24, 10), 0x8a8d92, ilhaMat(...at(0.02, 0.12, 0.75)), HUT);
  // half a bamboo pipe leads rainwater from the roof into the cistern
  pole(P, HUT, 0xb8b060, [-2.2, 2.5, 2.08], [2.35, 2.3, 2.08], 0.06);
  beam(P, HUT, 0xa09850, [2.35, 2.3, 2.08], at(0.05, 1.2, 0.05), 0.08);
}
