import {
  BufferAttribute,
  BufferGeometry,
  Color,
  InstancedMesh,
  type Mesh,
  MeshBasicMaterial,
  Object3D,
  Points,
  PointsMaterial,
} from 'three';
import { game } from '../../engine/core/game';
import { once } from '../../engine/core/once';
import { discGeo } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { every } from '../../engine/core/steps';
import { houseGlow } from '../../engine/models/glow';
import { paintedLight } from '../../engine/models/lamp';
import { readyFor } from '../../engine/world/ahead';
import { frontPt, HOUSE, houseSize, MARKET } from '../../engine/world/landmarks';
import { buildings } from '../../farm/buildings';
import { hourNow } from '../../farm/clock';
import { buildBeast } from '../../farm/haunts/kinds';
import { MINE } from '../../places/mine/mouth';
import { LANTERN } from '../../places/neighbours/garden';
import { vizL2W, vizWorld } from '../../places/neighbours/neighbours';
import { makeFireflies } from './fliers';

// Light that is painted over the ground. Real lights cost drawing time on every surface, and each farm has some
// already.

/** Maximum number of places with a glow. */
const MOST = 40;

const lights = once(() => {
  const look = { color: 0xff9a48, opacity: 0, fog: false, toneMapped: false };
  const warm = { ...paintedLight(), ...look };
  const pools = new InstancedMesh(discGeo(), new MeshBasicMaterial(warm), MOST);
  const shape = new BufferGeometry();
  const halos = new Points(shape, new PointsMaterial({ ...warm, size: 4.2 }));
  shape.setAttribute('position', new BufferAttribute(new Float32Array(MOST * 3), 3));
  for (const one of [pools, halos] as (Mesh | Points)[]) {
    one.frustumCulled = false;
    one.raycast = () => {};
    scene.add(one);
  }
  return { pools, halos, high: 0, ready: false };
});

const disc = new Object3D();

/** Adds a pool of light on the ground. With `high`, also adds a halo at that height, in metres. */
function shine(x: number, z: number, size: number, high = 0) {
  const all = lights();
  const { pools, halos } = all;
  if (pools.count === MOST) return;
  disc.position.set(x, 0.075, z);
  disc.scale.setScalar(size);
  disc.updateMatrix();
  pools.setMatrixAt(pools.count++, disc.matrix);
  if (high) halos.geometry.getAttribute('position').setXYZ(all.high++, x, high, z);
}

/** Colours of the window panes: by day they reflect the sky, at night they show the room behind. */
const GLASS = { day: new Color(0xbfe3f2), night: new Color(0x4a2a10) };

/** Hour at which the device begins to prepare the shaders that are needed only at night. */
const BEFORE_DUSK = 17;
/** One opaque and one transparent kind of haunt: the other kinds need the same shaders. */
const HAUNTS = ['comum', 'rapida'];

/** Updates the warm light of doors, windows, lamps and the market stall. */
export function nightGlow(night: number, dt: number): void {
  houseGlow.color.copy(GLASS.day).lerp(GLASS.night, night);
  const all = lights();
  if (!all.ready && hourNow() > BEFORE_DUSK) {
    all.ready = true;
    readyFor([makeFireflies().cloud, ...HAUNTS.map((kind) => buildBeast(kind).root)]);
  }
  const { pools, halos } = all;
  pools.visible = halos.visible = night > 0.01;
  if (!pools.visible) return;
  lay(dt);
  const flicker = 1 + 0.03 * Math.sin(2.7 * game.time) + 0.02 * Math.sin(7.9 * game.time);
  pools.material.opacity = 0.55 * night * flicker;
  halos.material.opacity = 0.38 * night * flicker;
}

/** Places the light again, since houses and lamps are built, moved and switched on now and then. */
const lay = every(0.2, () => {
  const all = lights();
  const { pools, halos } = all;
  pools.count = all.high = 0;
  const { x, z, rot } = HOUSE;
  const door = frontPt(x, z, rot, houseSize.d / 2 + 0.7);
  shine(door.x, door.z, 3.6, 1.5);
  // one light on the buyers' side, and one behind the stall, where the camera sees it
  shine(MARKET.x, MARKET.z - 1.5, 4.8, 1.7);
  shine(MARKET.x, MARKET.z + 1.2, 3.8);
  for (const { x, z, door, lamp } of buildings) {
    if (door) shine(door.x, door.z, 2.8, 1.5);
    if (lamp) shine(x, z, 4.6);
  }
  shine(MINE.x, MINE.z + 0.8, 4.2, 1.9);
  for (const { v } of vizWorld) {
    const { x, z } = vizL2W(v, 0, -0.7);
    shine(x, z, 4.4, 1.7);
    if (v.build) continue;
    const gate = vizL2W(v, LANTERN.x + 0.4, LANTERN.z);
    shine(gate.x, gate.z, 3.6, 1.6);
  }
  pools.instanceMatrix.needsUpdate = true;
  halos.geometry.setDrawRange(0, all.high);
  halos.geometry.getAttribute('position').needsUpdate = true;
});
