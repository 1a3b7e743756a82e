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
import { distanceBetween } from '../../engine/core/points';
import { discGeo } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { everySeconds } from '../../engine/core/steps';
import { DAY_GLASS_COLOUR, houseGlow } from '../../engine/models/glow';
import {
  GROUND_GLOW_SETTINGS,
  GROUND_GLOW_Y,
  glowMaterialSettings,
} from '../../engine/models/lamp';
import { compileShadersFor } from '../../engine/world/compile-shaders';
import { frontPt, HOUSE, houseSize, MARKET } from '../../engine/world/landmarks';
import { buildings } from '../../farm/buildings';
import { hourNow } from '../../farm/clock';
import { FADE_TIME, slimes } from '../../farm/haunts/haunt';
import { buildBeast } from '../../farm/haunts/kinds';
import { MINE } from '../../places/mine/entrance';
import { GATE_LANTERN_POSITION } from '../../places/neighbours/garden';
import { vizL2W, vizWorld } from '../../places/neighbours/neighbours';
import { makeFireflies } from './fliers';

// Draws the light around doors, lamps and the market stall as glowing discs on the ground. Real lights would cost
// drawing time on every surface, so there are few of them (`graphics/lamp-light.ts`).

/** Maximum number of places and haunts with a glow. */
const MAX_GLOWS = 80;
/** Maximum number of places with a glow. */
const MAX_PLACE_GLOWS = 40;

/** Colours of the glow on the ground. */
const GLOW_COLOURS = { lamp: new Color(0xff9236), haunt: new Color(0x64189c) };

const glowMeshes = once(() => {
  const glowSettings = { ...glowMaterialSettings(), opacity: 0, fog: false, toneMapped: false };
  const lightDiscs = new InstancedMesh(
    discGeo(),
    new MeshBasicMaterial({ ...glowSettings, ...GROUND_GLOW_SETTINGS }),
    MAX_GLOWS,
  );
  lightDiscs.setColorAt(0, GLOW_COLOURS.lamp); // prepares the colours, which the shader needs from the start
  lightDiscs.renderOrder = -1; // below ghosts, water and the marks on the ground
  const haloGeometry = new BufferGeometry();
  const halos = new Points(
    haloGeometry,
    new PointsMaterial({ ...glowSettings, color: GLOW_COLOURS.lamp, size: 4.2 }),
  );
  haloGeometry.setAttribute(
    'position',
    new BufferAttribute(new Float32Array(MAX_PLACE_GLOWS * 3), 3),
  );
  for (const mesh of [lightDiscs, halos] as (Mesh | Points)[]) {
    mesh.frustumCulled = false;
    mesh.raycast = () => {};
    scene.add(mesh);
  }
  return { lightDiscs, halos, placeCount: 0, haloCount: 0, isPrepared: false };
});

const discTransform = new Object3D();

/** Adds a disc of light on the ground, if there is room for one more. */
function addDisc(x: number, z: number, size: number, colour: Color) {
  const { lightDiscs } = glowMeshes();
  if (lightDiscs.count === MAX_GLOWS) return;
  discTransform.position.set(x, GROUND_GLOW_Y, z);
  discTransform.scale.setScalar(size);
  discTransform.updateMatrix();
  lightDiscs.setColorAt(lightDiscs.count, colour);
  lightDiscs.setMatrixAt(lightDiscs.count++, discTransform.matrix);
}

/** Adds a lamp's light on the ground. With `haloHeight`, also adds a halo, a glow in the air, that many metres up. */
function addGlow(x: number, z: number, size: number, haloHeight = 0) {
  const glows = glowMeshes();
  const { lightDiscs, halos } = glows;
  if (lightDiscs.count === MAX_PLACE_GLOWS) return;
  addDisc(x, z, size, GLOW_COLOURS.lamp);
  if (haloHeight)
    halos.geometry.getAttribute('position').setXYZ(glows.haloCount++, x, haloHeight, z);
}

/** Colour of window glass at night, when it shows the room behind. */
const NIGHT_GLASS_COLOUR = new Color(0x4a2a10);

/** Hour at which the device begins to prepare the shaders that are needed only at night. */
const SHADER_PREPARATION_HOUR = 17;
/** One opaque and one transparent night creature. All others use the same shaders, so preparing these two is enough. */
const SAMPLE_HAUNTS = ['comum', 'rapida'];

/** Updates the warm light of doors, windows, lamps and the market stall. */
export function updateNightGlow(night: number, dt: number): void {
  houseGlow.color.copy(DAY_GLASS_COLOUR).lerp(NIGHT_GLASS_COLOUR, night);
  const glows = glowMeshes();
  if (!glows.isPrepared && hourNow() > SHADER_PREPARATION_HOUR) {
    glows.isPrepared = true;
    compileShadersFor([
      makeFireflies().points,
      ...SAMPLE_HAUNTS.map((kind) => buildBeast(kind).root),
    ]);
  }
  const { lightDiscs, halos } = glows;
  lightDiscs.visible = halos.visible = night > 0.01;
  if (!lightDiscs.visible) return;
  placeGlows(dt);
  placeHauntGlows();
  const flicker = 1 + 0.03 * Math.sin(2.7 * game.time) + 0.02 * Math.sin(7.9 * game.time);
  lightDiscs.material.opacity = 0.55 * night * flicker;
  halos.material.opacity = 0.38 * night * flicker;
}

/** Updates the positions of the discs and halos, because houses and lamps can be built, moved and switched on. */
const placeGlows = everySeconds(0.2, () => {
  const glows = glowMeshes();
  const { lightDiscs, halos } = glows;
  lightDiscs.count = glows.haloCount = 0;
  const { x, z, quarterTurns } = HOUSE;
  const door = frontPt(x, z, quarterTurns, houseSize.depth / 2 + 0.7);
  addGlow(door.x, door.z, 3.6, 1.5);
  // one light on the buyers' side, and one behind the stall, where the camera sees it
  addGlow(MARKET.x, MARKET.z - 1.5, 4.8, 1.7);
  addGlow(MARKET.x, MARKET.z + 1.2, 3.8);
  for (const { x, z, door, lamp } of buildings) {
    if (door) addGlow(door.x, door.z, 2.8, 1.5);
    if (lamp) addGlow(x, z, 4.6);
  }
  addGlow(MINE.x, MINE.z + 0.8, 4.2, 1.9);
  for (const { neighbour } of vizWorld) {
    const { x, z } = vizL2W(neighbour, 0, -0.7);
    addGlow(x, z, 4.4, 1.7);
    if (neighbour.build) continue;
    const gate = vizL2W(neighbour, GATE_LANTERN_POSITION.x + 0.4, GATE_LANTERN_POSITION.z);
    addGlow(gate.x, gate.z, 3.6, 1.6);
  }
  glows.placeCount = lightDiscs.count;
  halos.geometry.setDrawRange(0, glows.haloCount);
  halos.geometry.getAttribute('position').needsUpdate = true;
});

/** Distance in metres up to which haunts share their glow: a crowd on one spot would be dazzling. */
const SHARED_GLOW_DISTANCE = 2;

const hauntGlowColour = new Color();

/** Adds an eerie glow under each haunt, so that the player sees it at once. */
function placeHauntGlows() {
  const { lightDiscs, placeCount } = glowMeshes();
  lightDiscs.count = placeCount;
  for (const { pos, def, spawnProgress, fadeTime } of slimes) {
    const size = 3.2 * def.scale * spawnProgress * (1 - fadeTime / FADE_TIME);
    let crowd = 0; // 1 for a haunt that is alone, more for one with others around it
    for (const other of slimes)
      crowd += Math.max(0, 1 - distanceBetween(pos, other.pos) / SHARED_GLOW_DISTANCE);
    hauntGlowColour.copy(GLOW_COLOURS.haunt).multiplyScalar(1 / crowd);
    addDisc(pos.x, pos.z, size, hauntGlowColour);
  }
  lightDiscs.instanceMatrix.needsUpdate = true;
  if (lightDiscs.instanceColor) lightDiscs.instanceColor.needsUpdate = true;
}
