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
import { everySeconds } from '../../engine/core/steps';
import { houseGlow } from '../../engine/models/glow';
import { glowSettings } from '../../engine/models/lamp';
import { compileShadersFor } from '../../engine/world/ahead';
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
const MAX_GLOWS = 40;

const glowMeshes = once(() => {
  const look = { color: 0xff9a48, opacity: 0, fog: false, toneMapped: false };
  const warm = { ...glowSettings(), ...look };
  const pools = new InstancedMesh(discGeo(), new MeshBasicMaterial(warm), MAX_GLOWS);
  const shape = new BufferGeometry();
  const halos = new Points(shape, new PointsMaterial({ ...warm, size: 4.2 }));
  shape.setAttribute('position', new BufferAttribute(new Float32Array(MAX_GLOWS * 3), 3));
  for (const one of [pools, halos] as (Mesh | Points)[]) {
    one.frustumCulled = false;
    one.raycast = () => {};
    scene.add(one);
  }
  return { pools, halos, high: 0, ready: false };
});

const disc = new Object3D();

/** Adds a pool of light on the ground. With `high`, also adds a halo at that height, in metres. */
function addGlow(x: number, z: number, size: number, high = 0) {
  const all = glowMeshes();
  const { pools, halos } = all;
  if (pools.count === MAX_GLOWS) return;
  disc.position.set(x, 0.075, z);
  disc.scale.setScalar(size);
  disc.updateMatrix();
  pools.setMatrixAt(pools.count++, disc.matrix);
  if (high) halos.geometry.getAttribute('position').setXYZ(all.high++, x, high, z);
}

/** Colours of the window panes: by day they reflect the sky, at night they show the room behind. */
const PANE_COLOURS = { day: new Color(0xbfe3f2), night: new Color(0x4a2a10) };

/** Hour at which the device begins to prepare the shaders that are needed only at night. */
const PREPARATION_HOUR = 17;
/** One opaque and one transparent kind of haunt: the other kinds need the same shaders. */
const SAMPLE_HAUNTS = ['comum', 'rapida'];

/** Updates the warm light of doors, windows, lamps and the market stall. */
export function updateNightGlow(night: number, dt: number): void {
  houseGlow.color.copy(PANE_COLOURS.day).lerp(PANE_COLOURS.night, night);
  const all = glowMeshes();
  if (!all.ready && hourNow() > PREPARATION_HOUR) {
    all.ready = true;
    compileShadersFor([
      makeFireflies().cloud,
      ...SAMPLE_HAUNTS.map((kind) => buildBeast(kind).root),
    ]);
  }
  const { pools, halos } = all;
  pools.visible = halos.visible = night > 0.01;
  if (!pools.visible) return;
  placeGlows(dt);
  const flicker = 1 + 0.03 * Math.sin(2.7 * game.time) + 0.02 * Math.sin(7.9 * game.time);
  pools.material.opacity = 0.55 * night * flicker;
  halos.material.opacity = 0.38 * night * flicker;
}

/** Places the light again, since houses and lamps are built, moved and switched on now and then. */
const placeGlows = everySeconds(0.2, () => {
  const all = glowMeshes();
  const { pools, halos } = all;
  pools.count = all.high = 0;
  const { x, z, rot } = HOUSE;
  const door = frontPt(x, z, rot, houseSize.d / 2 + 0.7);
  addGlow(door.x, door.z, 3.6, 1.5);
  // one light on the buyers' side, and one behind the stall, where the camera sees it
  addGlow(MARKET.x, MARKET.z - 1.5, 4.8, 1.7);
  addGlow(MARKET.x, MARKET.z + 1.2, 3.8);
  for (const { x, z, door, lamp } of buildings) {
    if (door) addGlow(door.x, door.z, 2.8, 1.5);
    if (lamp) addGlow(x, z, 4.6);
  }
  addGlow(MINE.x, MINE.z + 0.8, 4.2, 1.9);
  for (const { v } of vizWorld) {
    const { x, z } = vizL2W(v, 0, -0.7);
    addGlow(x, z, 4.4, 1.7);
    if (v.build) continue;
    const gate = vizL2W(v, LANTERN.x + 0.4, LANTERN.z);
    addGlow(gate.x, gate.z, 3.6, 1.6);
  }
  pools.instanceMatrix.needsUpdate = true;
  halos.geometry.setDrawRange(0, all.high);
  halos.geometry.getAttribute('position').needsUpdate = true;
});
