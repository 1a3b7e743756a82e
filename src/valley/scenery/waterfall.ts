import {
  BufferAttribute,
  Color,
  DoubleSide,
  type Group,
  Mesh,
  PlaneGeometry,
  Sprite,
  SpriteMaterial,
} from 'three';
import { game } from '../../engine/core/game';
import { stdMat } from '../../engine/core/meshes';
import { bent } from '../../engine/core/shapes';
import { glowTexture } from '../../engine/models/lamp';
import { audio, noise } from '../../engine/sound/audio';
import { grain } from '../../engine/world/grain';
import { paintSurface } from '../../engine/world/paint';
import { player } from '../../farm/player';
import { nowAndThen } from '../../places/scenery/water';

const [WIDE, HIGH, FOOT] = [4.6, 13, { x: 0, z: -39.6 }] as const;
const MIST = { day: new Color(0xf2fbff), night: new Color(0x7686a8) };
/** Metres from the foot within which one hears it. */
const HEARD = 30;

const PAINT = `
uniform sampler2D grain;
uniform float clock, night;

vec4 fallPaint() {
  float down = vFall.y + 0.35 * clock;
  float wide = texture2D(grain, vec2(vFall.x * 0.45, down * 0.16)).b;
  float thin = texture2D(grain, vec2(vFall.x * 1.7, down * 0.24 + 0.1 * clock)).b;
  float streak = smoothstep(0.42, 0.62, 0.45 * wide + 0.55 * thin);
  vec3 c = mix(vec3(0.45, 0.78, 0.92), vec3(0.97, 1.0, 1.0), streak);
  float foot = smoothstep(0.3, 0.0, 1.0 - vFall.y);
  c = mix(c, vec3(1.0), 0.75 * foot + 0.5 * smoothstep(0.1, 0.0, vFall.y));
  c *= mix(vec3(1.0), vec3(0.5, 0.56, 0.66), night);
  float rim = abs(vFall.x - 0.5) * 2.0 + (thin - 0.5) * 0.55;
  return vec4(c, smoothstep(1.0, 0.82, rim));
}`;

/** The waterfall: it shoots over the ridge's edge, falls into the pool and hangs in the air as mist. */
export function waterfall(place: Group) {
  const shape = bent(new PlaneGeometry(WIDE, HIGH, 8, 16), (p) => {
    const up = p.y / HIGH + 0.5;
    // flat over the edge, then steep; broader at its foot
    const lip = Math.max(0, up - 0.86) / 0.14;
    p.x *= 1.1 - 0.28 * up;
    p.z = -0.12 * p.y - 2.2 * lip ** 2 + 0.25 * Math.cos((3 * p.x) / WIDE);
    p.y = HIGH * (up - 0.09 * lip ** 2) - 0.3;
  });
  const uv = shape.getAttribute('uv');
  const fall = new Float32Array(2 * uv.count);
  for (let i = 0; i < uv.count; i++) fall.set([uv.getX(i), 1 - uv.getY(i)], 2 * i);
  shape.setAttribute('fall', new BufferAttribute(fall, 2));
  shape.computeVertexNormals();
  const clock = { value: 0 };
  const dark = { value: 0 };
  const water = stdMat(0xffffff, {
    transparent: true,
    side: DoubleSide,
    flatShading: false,
    emissive: 0x9fd0ea,
    emissiveIntensity: 0.22,
  });
  paintSurface(water, {
    uniforms: { grain: { value: grain() }, clock, night: dark },
    attributes: 'attribute vec2 fall;',
    varyings: 'varying vec2 vFall;',
    corner: 'vFall = fall;',
    // the texture runs downwards
    code: PAINT.replace('vFall.y + 0.35', 'vFall.y - 0.35').replace(
      '+ 0.1 * clock',
      '- 0.1 * clock',
    ),
    pixel: 'diffuseColor = fallPaint();',
  });
  const mesh = new Mesh(shape, water);
  mesh.position.set(FOOT.x, 0, FOOT.z);
  mesh.renderOrder = 2;
  place.add(mesh);

  const mist = Array.from({ length: 7 }, (_, k) => {
    const look = { map: glowTexture(), transparent: true, opacity: 0, depthWrite: false };
    const puff = new Sprite(new SpriteMaterial(look));
    const home = -2 + (4 * k) / 6;
    puff.position.set(home, 0.4, -37.6 + ((k * 3) % 7) / 7);
    puff.scale.setScalar(1.9 + 0.28 * ((k * 4) % 5));
    puff.renderOrder = 3;
    place.add(puff);
    return { puff, home, ph: 0.37 * k };
  });

  const roar = nowAndThen(0.9, 0.9, () => {
    const dx = player.pos.x - place.position.x;
    const dz = player.pos.z - place.position.z + 37;
    const far = Math.hypot(dx, dz);
    if (far < HEARD) noise(1.2, 0.05 * (1 - far / HEARD), 900, 0.4, 900, audio.amb);
  });
  return {
    fall: (dt: number) => {
      const { time } = game;
      clock.value = time;
      for (const { puff, home, ph } of mist) {
        const p = (0.5 * time + ph) % 1;
        puff.position.x = home + 0.3 * Math.sin(time + 6 * ph);
        puff.position.y = 0.3 + 1.6 * p;
        puff.material.opacity = (0.5 - 0.3 * dark.value) * Math.sin(Math.PI * p);
      }
      roar(dt);
    },
    shine: (night: number) => {
      water.emissiveIntensity = 0.22 - 0.16 * night;
      dark.value = night;
      for (const { puff } of mist) puff.material.color.copy(MIST.day).lerp(MIST.night, night);
    },
  };
}
