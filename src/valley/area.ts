import { now } from '../engine/core/later';
import type { Pos } from '../engine/core/points';
import { set } from '../engine/core/set';
import { banner } from '../engine/effects/banner';
import { noise, tone } from '../engine/sound/audio';
import { fetched } from '../farm/fetched';
import { AREA, AREAS, type AreaDef, originOf, rr } from '../places/inner/areas';
import { cool, enterArea, exitMine, keepOffThings } from '../places/inner/walk';
import { hear, heard } from '../places/story/heard';
import {
  along,
  type Ellipse,
  onWay,
  VALE_LAGOA,
  VALE_POCO,
  VALE_PONTES,
  VALE_RIO_W,
  VALE_RIOS,
  VALE_RX,
  VALE_RZ,
  VALE_SERRA,
  VALE_T,
  valeDistLinha,
  valeE,
  valeEll,
  valeNoTunel,
  valePonteDir,
} from './shape';
import { valleyGrowth } from './trees';
import { valeView } from './view';

/** Palms, trees and round colliders of the valley. The trees' colliders are among them. */
export const VALE = valleyGrowth();

/** Position of the tunnel's entrance on the farm. */
export const VALE_TUNEL = { x: 46, z: -52 };
/** Where the player stands on the farm after leaving the tunnel. */
const OUTSIDE = { x: VALE_TUNEL.x, z: VALE_TUNEL.z + 3.6 };

/** Radius of the player's collider, in metres. */
const R = 0.42;
/** How far from the valley's middle the player can walk, as a share of the distance to its outline. */
const SHORE = 0.965;

/** Pushes a point out of an ellipse that is enlarged by `margin` metres. */
export function valePushEll(p: Pos, e: Ellipse, m: number): void {
  const wide = { ...e, rx: e.rx + m, rz: e.rz + m };
  const in_ = valeEll(p.x, p.z, wide);
  if (in_ >= 1 || in_ === 0) return;
  p.x = e.x + (p.x - e.x) / in_;
  p.z = e.z + (p.z - e.z) / in_;
}

function pushOff(p: Pos, o: Pos, r: number) {
  const dx = p.x - o.x;
  const dz = p.z - o.z;
  const d = Math.hypot(dx, dz);
  if (d >= r || d === 0) return;
  p.x = o.x + (dx / d) * r;
  p.z = o.z + (dz / d) * r;
}

/** Keeps a point between the rails on a bridge, and out of the stream elsewhere. */
function crossStreams(p: Pos) {
  const off = VALE_RIO_W + R;
  for (const way of VALE_RIOS) {
    const { d, i, t } = valeDistLinha(p.x, p.z, way);
    if (d >= off || onBridge(p)) continue;
    const [ux, uz] = along(way, i);
    const [mx, mz] = onWay(way, i, t);
    const [nx, nz] = d > 0.001 ? [(p.x - mx) / d, (p.z - mz) / d] : [-uz, ux];
    p.x = mx + nx * off;
    p.z = mz + nz * off;
  }
}

function onBridge(p: Pos): boolean {
  for (const bridge of VALE_PONTES) {
    const [ux, uz] = valePonteDir(bridge);
    const dx = p.x - bridge.x;
    const dz = p.z - bridge.z;
    const down = dx * ux + dz * uz;
    const across = dz * ux - dx * uz;
    if (Math.abs(down) >= 1.6 || Math.abs(across) >= 3.6) continue;
    const held = Math.min(1.15, Math.max(-1.15, down));
    p.x += (held - down) * ux;
    p.z += (held - down) * uz;
    return true;
  }
  return false;
}

/** Collides a point with everything in the valley, and leads the player back to the farm at the end of the tunnel. */
export function valeCollide(pos: Pos): void {
  const o = originOf(AREA.vale);
  const p = { x: pos.x - o.x, z: pos.z - o.z };
  const put = () => {
    pos.x = o.x + p.x;
    pos.z = o.z + p.z;
  };
  if (valeNoTunel(p.x, p.z)) {
    const half = VALE_T.hw - R;
    p.x = Math.min(VALE_T.x + half, Math.max(VALE_T.x - half, p.x));
    if (p.z > VALE_T.z1 + 0.3 && now() > cool.until) {
      put();
      exitMine();
      return;
    }
    p.z = Math.min(p.z, VALE_T.z1 + 0.4);
  } else {
    const e = valeE(p.x, p.z);
    if (e > SHORE) {
      p.x *= SHORE / e;
      p.z *= SHORE / e;
    }
    for (const water of [VALE_SERRA, VALE_POCO, VALE_LAGOA]) valePushEll(p, water, R);
    crossStreams(p);
  }
  for (const round of VALE.obs) pushOff(p, round, round.r + R);
  put();
  keepOffThings(AREA.vale, pos, R);
  // shows the valley's name when the player leaves the tunnel for the first time
  if (p.z >= VALE_T.z0 - 1 || heard('valeViu')) return;
  hear('valeViu');
  banner('Vale do Outro Lado', 'Do outro lado da montanha: riachos, cachoeira e uma vila');
}

const row: AreaDef = {
  name: 'Vale do Outro Lado',
  tip: 'Riachos, cachoeira e uma vila do outro lado da montanha',
  mul: 1.2,
  depth: 0,
  bg: 0x9fdcf5,
  floor: 0x7cc25a,
  open: true,
  fog: [90, 240],
  hemi: [0xfff3dc, 0x6a8a5a, 1.15],
  lightC: 0xfff1d6,
  lamp: 0.08,
  exitZ: null,
  rooms: [rr(-VALE_RX, VALE_RX, -VALE_RZ, VALE_RZ)],
  arrival: { x: VALE_T.x, z: 34.5, yaw: Math.PI },
  hint: () => 'Chegue perto de alguém, da água, de uma pedra ou de uma árvore.',
  collide: valeCollide,
  camera: (at, look, k) => valeView(VALE.arvores, at, look, k),
  build: async (ground, a) => {
    const { valeMonta } = await fetched(() => import('./scenery/valley'));
    set(row, await valeMonta(ground, a, VALE));
  },
};
AREAS[AREA.vale] = row;

/** Takes the player through the tunnel into the valley. */
export function valeEntra(): void {
  enterArea(AREA.vale, OUTSIDE, () => {
    noise(0.35, 0.1, 400, 1, 200);
    tone(200, 0.3, 'sine', 0.04, 140);
  });
}
