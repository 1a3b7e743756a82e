import {
  AdditiveBlending,
  Color,
  InstancedMesh,
  MeshBasicMaterial,
  Object3D,
  PointLight,
} from 'three';
import { lit } from '../../engine/core/colours';
import { game } from '../../engine/core/game';
import { damp } from '../../engine/core/maths';
import { once } from '../../engine/core/once';
import { discGeo } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { houseGlow } from '../../engine/models/glow';
import { glowTexture } from '../../engine/models/lamp';
import { frontPt, HOUSE, houseSize, MARKET } from '../../engine/world/places';
import { buildings } from '../../farm/buildings';
import { toPlayer } from '../../farm/player';

/** Most pools of light on the ground at once. */
const MOST = 40;

const pools = once(() => {
  const warm = new MeshBasicMaterial({
    ...{ color: 0xff9a48, map: glowTexture(), fog: false, toneMapped: false },
    ...{ transparent: true, opacity: 0, blending: AdditiveBlending, depthWrite: false },
  });
  const mesh = new InstancedMesh(discGeo(), warm, MOST);
  mesh.frustumCulled = false;
  mesh.raycast = () => {};
  scene.add(mesh);
  return mesh;
});

/** One true light for the door or the stall, whichever the farmer is nearer to. */
const porch = once(() => {
  const light = new PointLight(0xffb35c, 0, 9, 1.7);
  scene.add(light);
  return light;
});

const disc = new Object3D();

function pool(x: number, z: number, size: number) {
  const mesh = pools();
  if (mesh.count === MOST) return;
  disc.position.set(x, 0.075, z);
  disc.scale.setScalar(size);
  disc.updateMatrix();
  mesh.setMatrixAt(mesh.count++, disc.matrix);
}

/** Glass by day shows the sky, at night the room behind it. */
const GLASS = { day: new Color(0xbfe3f2), night: new Color(0x4a2a10) };

/** By night warm light falls out of doors and windows, and from the stall. */
export function nightGlow(night: number, dt: number): void {
  houseGlow.color.copy(GLASS.day).lerp(GLASS.night, night);
  const on = night > 0.01;
  const light = porch();
  const mesh = pools();
  light.visible = mesh.visible = on;
  if (!on) return;

  mesh.count = 0;
  const { x, z, rot } = HOUSE;
  const door = frontPt(x, z, rot, houseSize.d / 2 + 1.1);
  pool(door.x, door.z, 3.4);
  pool(MARKET.x, MARKET.z + 1.2, 4.2);
  for (const b of buildings) {
    if (b.door) pool(b.door.x, b.door.z, 2.8);
    if (b.lamp) pool(b.x, b.z, 4.6);
  }
  mesh.instanceMatrix.needsUpdate = true;
  mesh.material.opacity = 0.4 * night;

  const atStall = toPlayer(MARKET) < toPlayer(HOUSE);
  const goal = atStall ? MARKET : frontPt(x, z, rot, houseSize.d / 2 + 0.9);
  const there = Math.hypot(light.position.x - goal.x, light.position.z - goal.z) < 0.1;
  const flicker = 1 + 0.03 * Math.sin(2.7 * game.time) + 0.02 * Math.sin(7.9 * game.time);
  // it goes out before it is moved
  const wanted = there ? lit(1.1 * night * flicker) : 0;
  light.intensity += (wanted - light.intensity) * damp(6, dt);
  if (!there && light.intensity < 0.05) light.position.set(goal.x, 2.1, goal.z);
}
