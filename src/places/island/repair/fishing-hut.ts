import { gBox, gCone, gCyl, gIco, gTorus } from '../../../engine/core/shapes';
import { ilhaHalo } from '../../scenery/halos';
import { ilhaMat, ilhaPut, type ScenePiece } from '../../scenery/pieces';
import { ILHA_PX, ILHA_RANCHO, obra } from '../island';
import { ilhaMeshUV, ilhaNetHangGeo, ilhaNetMat, type NetPiece } from '../nets';
import { sleepingCat } from './cat';
import {
  addObstacleFrom,
  beam,
  box,
  fresh,
  pole,
  RANCHO,
  type Stage,
  stage,
  straw,
  type Works,
} from './stage';

// The fishing hut in its own coordinates: open towards +z, the floor 0.3 m above the ground.

const BUOY_COLOUR = 0xf07a2a;

export const buildFishingHut = (works: Works) =>
  stage(works, 5, 99, (made) => {
    const { P, G, group, a, r } = made;
    const nets: NetPiece[] = [];
    buildShed(made);
    inside(made);
    for (const [at, angle] of [
      [[0.62, 0.76, 0.38], 0.1],
      [[0.82, 1.07, 0.42], -0.5],
      [[0.74, 0.17, 2], 0.5],
    ] as const) {
      covo(P, nets, at, angle);
    }
    sign(made);

    // one net hangs up to dry, another over the half-height wall
    const hang = (x: number, y: number, z: number, angle: number, lean = 0, size = 1) =>
      nets.push({
        shape: ilhaNetHangGeo(),
        place: ilhaMat(x, y, z, size, size, size, lean, angle).premultiply(RANCHO),
        repeat: 1,
      });
    hang(1.62, 1.4, 0.2, Math.PI / 2);
    hang(-1.55, 1.05, 0.25, Math.PI / 2, 0.25, 0.8);
    for (let k = 0; k < 6; k++) addBuoy(P, 1.64, 2.1, -0.5 + 0.28 * k, 0.07);
    for (const [x, z] of [
      [1.9, 1.7],
      [-1.6, 1.8],
      [2.2, 0.9],
    ] as const) {
      addBuoy(P, x, 0.12, z, 0.14);
    }
    const net = ilhaMeshUV(nets, ilhaNetMat());
    net.renderOrder = 2;
    group.add(net);

    // bucket and basket on the pier, where the net is cast
    const px = ILHA_PX + 0.6;
    const pz = 12.2;
    ilhaPut(P, gCyl(0.17, 0.13, 0.26, 10), 0x7f98a8, ilhaMat(px, 0.23, pz));
    ilhaPut(P, gCyl(0.15, 0.15, 0.02, 10), 0x6cc0e0, ilhaMat(px, 0.33, pz));
    ilhaPut(P, gCyl(0.24, 0.18, 0.26, 10), 0xc9a050, ilhaMat(px + 0.1, 0.23, pz + 0.6));
    ilhaPut(P, gTorus(0.23, 0.03, 12), 0xa8823a, ilhaMat(px + 0.1, 0.36, pz + 0.6, 1, 1, 1, 1.57));
    for (const x of [-0.07, 0.09]) {
      ilhaPut(P, gIco(0.09, 0), 0xe0552f, ilhaMat(px + 0.1 + x, 0.36, pz + 0.6 + x, 1.2, 0.6, 1));
    }

    ilhaPut(P, gCone(0.11, 0.09, 8), 0x2b2724, ilhaMat(-1.2, 1.98, 1.2), RANCHO);
    ilhaPut(G, gCyl(0.08, 0.07, 0.18, 8), 0xffe2a0, ilhaMat(-1.2, 1.85, 1.2), RANCHO);
    const lamp = ilhaMat(-1.2, 1.85, 1.2).premultiply(RANCHO).elements;
    ilhaHalo(group, a, lamp[12], lamp[13], lamp[14], 2.4, undefined, 5);

    const cat = sleepingCat();
    const bed = ilhaMat(-0.05, 0.16, 1.48).premultiply(RANCHO).elements;
    cat.position.set(bed[12], bed[13], bed[14]);
    cat.rotation.y = ILHA_RANCHO.turn + 0.3;
    group.add(cat);
    obra.cat = cat;
    addObstacleFrom(works, 5, ILHA_RANCHO.x, ILHA_RANCHO.z, 1.5);
    for (const x of [1.25, 1.42]) {
      pole(P, RANCHO, 0x9a7a3a, [x, 0.1, 1.75], [x - 0.06, 2.9, 1.25], 0.02);
      pole(P, RANCHO, fresh(r), [x, 0.1, 1.75], [x - 0.01, 0.5, 1.68], 0.035);
    }
  });

function buildShed({ P, leaves, r }: Stage) {
  for (const z of [-0.7, 0.7]) beam(P, RANCHO, fresh(r), [-1.5, 0.14, z], [1.5, 0.14, z], 0.16);
  for (let k = 0; k < 8; k++) {
    box(P, RANCHO, fresh(r), [-1.33 + 0.38 * k, 0.26, 0.05], [0.36, 0.07, 2.4]);
  }
  box(P, RANCHO, fresh(r), [0.2, 0.12, 1.48], [1.3, 0.08, 0.5]);
  for (const x of [-1.4, 1.4]) {
    beam(P, RANCHO, fresh(r), [x, 0, -1.05], [x, 2, -1.05], 0.13);
    beam(P, RANCHO, fresh(r), [x, 0, 1.15], [x, 2.42, 1.15], 0.13);
    beam(P, RANCHO, fresh(r), [x, 1.94, -1.35], [x, 2.5, 1.55], 0.1);
  }
  for (const [y, z] of [
    [2.02, -1.05],
    [2.42, 1.15],
  ] as const) {
    beam(P, RANCHO, fresh(r), [-1.65, y, z], [1.65, y, z], 0.1);
  }
  const PITCH = -0.2;
  box(P, RANCHO, 0xa9823a, [0, 2.34, 0.1], [3.4, 0.08, 3.05], [PITCH, 0, 0]);
  for (let k = 0; k < 6; k++) {
    const z = -1.25 + 0.54 * k;
    const tone = k % 2 ? 0xe6c676 : 0xcfa44c;
    box(P, RANCHO, tone, [0, 2.44 + 0.2 * (z - 0.1), z], [3.5, 0.1, 0.66], [PITCH + 0.09, 0, 0]);
  }
  for (let k = 0; k < 18; k++) {
    const at = [-1.7 + 0.2 * k, 2.66, 1.74] as const;
    box(leaves, RANCHO, straw(r), at, [0.15, 0.05, 0.3 + 0.1 * r()], [0.7, 0, 0]);
  }
  for (let k = 0; k < 6; k++) {
    box(P, RANCHO, fresh(r), [0, 0.48 + 0.27 * k, -1.1], [2.85, 0.25, 0.07]);
    if (k < 3) box(P, RANCHO, fresh(r), [-1.45, 0.48 + 0.27 * k, 0], [0.07, 0.25, 2.1]);
  }
}

function inside({ P, r }: Stage) {
  ilhaPut(P, gCyl(0.3, 0.27, 0.7, 12), 0x8a5c34, ilhaMat(-0.95, 0.64, -0.6), RANCHO);
  for (const y of [0.45, 0.83]) {
    ilhaPut(P, gCyl(0.315, 0.315, 0.05, 12), 0x3a3633, ilhaMat(-0.95, y, -0.6), RANCHO);
  }
  for (let k = 0; k < 3; k++) addBuoy(P, -0.35 + 0.3 * k, 1.35 + 0.16 * (k % 2), -1, 0.12);
  ilhaPut(P, gCyl(0.2, 0.2, 0.06, 10), fresh(r), ilhaMat(-0.35, 0.68, 0.3), RANCHO);
  for (let k = 0; k < 3; k++) {
    const a = 2.1 * k;
    const foot = [-0.35 + 0.2 * Math.cos(a), 0.3, 0.3 + 0.2 * Math.sin(a)] as const;
    pole(
      P,
      RANCHO,
      fresh(r),
      foot,
      [-0.35 + 0.1 * Math.cos(a), 0.66, 0.3 + 0.1 * Math.sin(a)],
      0.03,
    );
  }
  for (const side of [-1, 1]) {
    beam(P, RANCHO, 0xc9a46a, [0.7 * side, 0.6, -1.02], [-0.7 * side, 1.75, -1.02], 0.045);
    box(P, RANCHO, 0xc9a46a, [-0.78 * side, 1.85, -1.02], [0.16, 0.34, 0.03], [0, 0, 0.88 * side]);
  }
  box(P, RANCHO, 0xa87444, [0.72, 0.45, 0.42], [0.8, 0.32, 0.6]);
  for (const y of [0.37, 0.53]) box(P, RANCHO, 0x8a5a34, [0.72, y, 0.73], [0.82, 0.05, 0.03]);
}

/** Adds a buoy: orange, with a white band. */
function addBuoy(P: ScenePiece[], x: number, y: number, z: number, s: number) {
  ilhaPut(P, gIco(1, 1), BUOY_COLOUR, ilhaMat(x, y, z, s), RANCHO);
  ilhaPut(P, gCyl(1.03, 1.03, 0.35, 10), 0xffffff, ilhaMat(x, y, z, s), RANCHO);
}

/** Adds a crab trap (`covo`): netting in a frame of thin bars. */
function covo(
  P: ScenePiece[],
  nets: NetPiece[],
  [x, y, z]: readonly [number, number, number],
  angle: number,
) {
  const base = ilhaMat(x, y, z, 1, 1, 1, 0, angle).premultiply(RANCHO);
  nets.push({ shape: gBox(0.5, 0.3, 0.36), place: base, repeat: 1.6 });
  for (const dy of [-0.15, 0.15]) {
    for (const dz of [-0.18, 0.18]) box(P, base, 0x7a5a3a, [0, dy, dz], [0.52, 0.03, 0.03]);
    for (const dx of [-0.25, 0.25]) box(P, base, 0x7a5a3a, [dx, dy, 0], [0.03, 0.03, 0.38]);
  }
}

function sign({ P, r }: Stage) {
  for (const x of [-0.3, 0.3]) beam(P, RANCHO, 0x8a6a3a, [x, 2.62, 1.62], [x, 2.42, 1.66], 0.02);
  box(P, RANCHO, fresh(r), [0, 2.24, 1.68], [0.95, 0.42, 0.05]);
  ilhaPut(P, gIco(0.13, 1), 0x2f86c0, ilhaMat(0.05, 2.24, 1.72, 1.7, 0.8, 0.25), RANCHO);
  ilhaPut(
    P,
    gCone(0.1, 0.16, 3),
    0x2f86c0,
    ilhaMat(-0.22, 2.24, 1.72, 1, 1, 0.25, 0, 0, -1.57),
    RANCHO,
  );
  for (const [k, x] of [0.75, 1].entries()) {
    pole(P, RANCHO, 0xb8a070, [x, 2.4, 1.3], [x, 2.08, 1.3], 0.012);
    const silver = k ? 0xd0a060 : 0xb8c4cc;
    ilhaPut(P, gIco(0.08, 1), silver, ilhaMat(x, 1.92, 1.3, 0.8, 2, 0.4), RANCHO);
    ilhaPut(P, gCone(0.07, 0.1, 3), silver, ilhaMat(x, 1.74, 1.3, 1, 1, 0.4), RANCHO);
  }
}
