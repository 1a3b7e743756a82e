import {
  AdditiveBlending,
  Color,
  DoubleSide,
  type Group,
  InstancedMesh,
  MeshBasicMaterial,
  Object3D,
  PlaneGeometry,
} from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { game } from '../../engine/core/game';
import { lerp } from '../../engine/core/maths';
import { mulberry32 } from '../../engine/core/random';
import { sharedGeometry } from '../../engine/core/shapes';
import { paintTexture } from '../../engine/core/textures';
import { AREAS } from '../inner/areas';
import { innerWorld, ROOM_LIGHTS } from '../inner/world';
import { glowMat } from '../scenery/pieces';
import { CHEST_POSITION } from './chest';
import { type Glow, makeGlows } from './glows';
import { BEAMS, OLD_TREE } from './ground';
import { isPicked, MUSHROOMS, POND } from './mushrooms';

const FIREFLY_COUNT = 70;

/** Length of the light beams in metres. They begin above the visible area. */
const BEAM_LENGTH = 16;

const beamTexture = () =>
  paintTexture(64, 128, (pen) => {
    const rows = pen.createLinearGradient(0, 0, 0, 128);
    rows.addColorStop(0, 'rgba(255,255,255,0)');
    rows.addColorStop(0.3, 'rgba(255,255,255,1)');
    rows.addColorStop(0.85, 'rgba(255,255,255,0.55)');
    rows.addColorStop(1, 'rgba(255,255,255,0)');
    pen.fillStyle = rows;
    pen.fillRect(0, 0, 64, 128);
    const sides = pen.createLinearGradient(0, 0, 64, 0);
    sides.addColorStop(0, 'rgba(0,0,0,0)');
    sides.addColorStop(0.5, 'rgba(0,0,0,1)');
    sides.addColorStop(1, 'rgba(0,0,0,0)');
    pen.globalCompositeOperation = 'destination-in';
    pen.fillStyle = sides;
    pen.fillRect(0, 0, 64, 128);
  });

function addBeams(group: Group) {
  const plane = sharedGeometry('light-beam', () => new PlaneGeometry(1, 1).translate(0, 0.5, 0));
  const paint = new MeshBasicMaterial({
    map: beamTexture(),
    transparent: true,
    blending: AdditiveBlending,
    depthWrite: false,
    side: DoubleSide,
    fog: false,
    color: 0xbff0e0,
  });
  const mesh = new InstancedMesh(plane, paint, BEAMS.length);
  const instance = new Object3D();
  BEAMS.forEach(([x, z, width, lean], i) => {
    instance.position.set(x, -0.2, z);
    instance.rotation.set(-0.35, 0, -lean);
    instance.scale.set(width, BEAM_LENGTH, 1);
    instance.updateMatrix();
    mesh.setMatrixAt(i, instance.matrix);
  });
  mesh.frustumCulled = false;
  mesh.raycast = () => {};
  group.add(mesh);
  return paint;
}

/** Colours of sky and fog. */
const SKY_COLOURS = { day: new Color(0x0d2a2a), night: new Color(0x050f1f) };
/** Colours of the light from above. */
const SKY_LIGHT_COLOURS = {
  day: new Color(0xcfe8ff),
  eve: new Color(0xffd2a8),
  night: new Color(0x7f9fe8),
};
/** Colours of the light beams. */
const BEAM_COLOURS = {
  day: new Color(0xcff4dc),
  eve: new Color(0xffc890),
  night: new Color(0x86a8ff),
};

/** Creates everything that glows in the forest. Returns the functions that update it. */
export function createForestLight(group: Group, a: number) {
  const r = mulberry32(77);
  const mushrooms = MUSHROOMS.map(
    ({ x, z, s }): Glow => ({ x, y: 0.42 * s, z, color: 0x3f96ee, size: 1.9 * s, pool: 1.7 * s }),
  );
  const still: Glow[] = [
    { ...OLD_TREE, y: 7.5, color: 0x245fb8, size: 13, pool: 7 },
    { x: POND.x, y: 0.3, z: POND.z, color: 0x0a2a40, size: 4, pool: 4.4 },
    { x: 0, y: 1, z: 9.8, color: 0xb08a4a, size: 5, pool: 3.4 },
  ];
  const chest: Glow = { ...CHEST_POSITION, y: 0.8, color: 0xffc45a, size: 4, pool: 3.2 };
  const flies = Array.from({ length: FIREFLY_COUNT }, () => ({
    x: 36 * r() - 18,
    y: 0.5 + 1.9 * r(),
    z: 38 * r() - 29,
    ph: 6.28 * r(),
    sp: 0.25 + 0.4 * r(),
    far: 0.6 + 1.6 * r(),
  }));
  const sparks = flies.map((fly): Glow => ({ ...fly, color: 0xdcff7a, size: 0.5 }));
  const list = [...mushrooms, ...still, chest, ...sparks];
  const glows = makeGlows(group, list);
  const firstStill = mushrooms.length;
  const chestAt = mushrooms.length + still.length;
  const rays = addBeams(group);
  const current = { night: 0 };

  return {
    /** Adapts the colours to night and evening, both 0 to 1. */
    hour: (night: number, eve: number) => {
      current.night = night;
      const world = innerWorld();
      world.bg.copy(SKY_COLOURS.day).lerp(SKY_COLOURS.night, night);
      world.fog.color.copy(world.bg);
      world.hemi.color
        .copy(SKY_LIGHT_COLOURS.day)
        .lerp(SKY_LIGHT_COLOURS.eve, 0.6 * eve)
        .lerp(SKY_LIGHT_COLOURS.night, night);
      world.hemi.intensity = lightIntensity(lerp(AREAS[a]?.hemi?.[2] ?? 1, 0.62, night));
      world.rooms.forEach((light, i) => {
        light.intensity = lightIntensity(ROOM_LIGHTS[i] ?? 0) * lerp(0.3, 0.22, night);
      });
      rays.color.copy(BEAM_COLOURS.day).lerp(BEAM_COLOURS.eve, eve).lerp(BEAM_COLOURS.night, night);
      glowMat().color.setScalar(0.85 + 0.15 * night);
    },
    frame: (hasChest: boolean) => {
      const { time } = game;
      const k = lerp(0.75, 1.15, current.night);
      for (let i = 0; i < firstStill; i++) {
        glows.shine(i, isPicked(i) ? 0 : k * (0.82 + 0.27 * Math.sin(2.2 * time + 1.7 * i)));
      }
      for (let i = firstStill; i < chestAt; i++) {
        glows.shine(i, k * (0.9 + 0.1 * Math.sin(0.8 * time + i)));
      }
      glows.shine(chestAt, hasChest ? 0.8 + 0.2 * Math.sin(3 * time) : 0);
      flies.forEach(({ x, y, z, ph, sp, far }, n) => {
        const u = sp * time + ph;
        const i = chestAt + 1 + n;
        glows.move(
          i,
          x + far * Math.sin(u),
          y + 0.4 * Math.sin(2.3 * u),
          z + far * Math.cos(1.4 * u),
        );
        glows.shine(i, Math.max(0, Math.sin(1.9 * time * sp + 5 * ph)) ** 0.6);
      });
      glows.show();
      rays.opacity = lerp(0.42, 0.24, current.night) * (1 + 0.15 * Math.sin(0.5 * time));
    },
  };
}
