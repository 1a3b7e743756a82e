/*
 * Builds the waterfall as one bent sheet whose foam, colour and transparency are painted by a
 * shader. createWaterfall shapes the sheet, gives each vertex a side-to-side and top-to-bottom
 * coordinate for that shader, adds the mist, and returns two functions for its caller: playRoar
 * for the sound and setNight for the light. The sheet, the mist and the point from which sound is
 * measured are all placed relative to the parent group. The rocks at the foot are added separately
 * by addSplashRocks, which needs a Site instead of that group.
 */
import { BufferAttribute, DoubleSide, type Group, Mesh, PlaneGeometry } from 'three';
import { stdMat } from '../../engine/core/meshes';
import { moveVertices } from '../../engine/core/shapes';
import { audio, noise } from '../../engine/sound/audio';
import { setSurfaceShader } from '../../engine/world/surface-shader';
import { rockGeometry } from '../../engine/world/wild-shapes';
import { player } from '../../farm/player';
import type { Site } from '../../places/scenery/site';
import { atRandomIntervals } from '../../places/scenery/water';
import { createPuffs, MIST_STYLE } from './clouds';

/** Width of the waterfall, in metres. */
const WATERFALL_WIDTH = 4.6;
/** Height of the waterfall, in metres. */
const WATERFALL_HEIGHT = 13;
/** Position of the waterfall's foot in the valley. */
const WATERFALL_FOOT = { x: 0, z: -39.6 };
/** Sources of mist at the foot of the waterfall. */
const MIST_SOURCES = Array.from({ length: 7 }, (_, i) => ({
  x: -2.4 + 0.8 * i,
  y: -0.2,
  z: -38.3 + 0.5 * (i % 3),
  puffWidth: 3 + 0.5 * (i % 2),
  riseHeight: 2.6,
  density: 0.5,
}));
/** Position (x, z) and size of the rocks that the water falls on. */
const SPLASH_ROCKS = [
  [-3, -38.7, 0.95],
  [-1.7, -38, 0.5],
  [1.5, -37.9, 0.42],
  [2.5, -38.3, 0.7],
  [3.5, -39, 1.05],
] as const;
/** Distance in metres at which the waterfall can be heard. */
const HEARING_DISTANCE = 30;

/**
 * Returns the colour in rgb and the opacity in a. Two samples of the grain texture make the
 * streaks; the thin ones run over three times as fast as the wide ones (0.184 against 0.056
 * texture units per unit of clock), so the pattern keeps changing instead of sliding down as one
 * picture.
 */
const FALL_SHADER = `
uniform sampler2D grain;
uniform float clock, night;

// vFall is the position on the waterfall: x from side to side, y from top to bottom, 0 to 1
vec4 fallPaint() {
  float down = vFall.y - 0.35 * clock; // the texture runs downwards
  // broad and narrow streaks of foam
  float wide = texture2D(grain, vec2(vFall.x * 0.45, down * 0.16)).b;
  float thin = texture2D(grain, vec2(vFall.x * 1.7, down * 0.24 - 0.1 * clock)).b;
  float streak = smoothstep(0.42, 0.62, 0.45 * wide + 0.55 * thin);
  vec3 c = mix(vec3(0.45, 0.78, 0.92), vec3(0.97, 1.0, 1.0), streak);
  float foot = smoothstep(0.3, 0.0, 1.0 - vFall.y);
  c = mix(c, vec3(1.0), 0.75 * foot + 0.5 * smoothstep(0.1, 0.0, vFall.y));
  // moonlight makes the water greyer
  c = mix(c, vec3(0.34, 0.4, 0.4) + vec3(0.62, 0.66, 0.56) * streak, night);
  // near the sides, the rock shows between the streaks; the lower end fades into the spray. 'rim' is 0 in the middle
  // and about 1 at the sides. 'thread' is the water's opacity, which is low between the streaks near the sides.
  float ledge = texture2D(grain, vec2(0.3, vFall.y * 0.9)).b + 0.6 * texture2D(grain, vec2(0.7, vFall.y * 2.3)).b - 0.8;
  float rim = abs(vFall.x - 0.5) * 2.0 + (thin - 0.5) * 0.8 + 0.5 * ledge;
  float thread = mix(1.0, smoothstep(0.2, 0.7, streak), smoothstep(0.45, 0.8, rim));
  float end = smoothstep(0.0, 0.05, 1.0 - vFall.y + (thin - 0.5) * 0.07);
  return vec4(c, smoothstep(1.0, 0.8, rim) * thread * end);
}`;

/**
 * Larger rocks sit a little higher: size 0.95 gives y = -0.005 and size 0.42 gives -0.058. Turning
 * each by another 1.7 radians hides that they share one shape.
 */
export function addSplashRocks({ addPiece }: Site): void {
  SPLASH_ROCKS.forEach(([x, z, size], i) => {
    addPiece(
      rockGeometry(),
      i % 2 ? 0x8d877c : 0x7d786f,
      x,
      0.1 * size - 0.1,
      z,
      size,
      0.8 * size,
      0.8 * size,
      0,
      1.7 * i,
    );
  });
}

/** Creates the waterfall, from the ridge's edge into the pool, with its mist and sound. */
export function createWaterfall(parent: Group) {
  const geometry = moveVertices(
    new PlaneGeometry(WATERFALL_WIDTH, WATERFALL_HEIGHT, 8, 16),
    (vertex) => {
      // The plane is centred on 0, so y runs from -6.5 to 6.5 and this share from 0 at the foot to
      // 1 at the top.
      const heightShare = vertex.y / WATERFALL_HEIGHT + 0.5;
      // the water flows over the rock's edge in a curve, then falls steeply; it is wider at the foot
      const edgeNearness = Math.max(0, heightShare - 0.86) / 0.14;
      // The width factor is 1.1 at the foot and 0.82 at the top, so the sheet narrows from 5.06 m
      // to about 3.77 m.
      vertex.x *= 1.1 - 0.28 * heightShare;
      // Reads the narrowed x but the original y, so y may only be replaced after this step.
      vertex.z =
        -0.12 * vertex.y -
        2.2 * edgeNearness ** 2 +
        0.25 * Math.cos((3 * vertex.x) / WATERFALL_WIDTH);
      // The top is pulled down to 13 × 0.91 - 0.3 = 11.53, and the foot ends 0.3 below zero.
      vertex.y = WATERFALL_HEIGHT * (heightShare - 0.09 * edgeNearness ** 2) - 0.3;
    },
  );
  const uv = geometry.getAttribute('uv');
  const fallCoordinates = new Float32Array(2 * uv.count);
  // A plane's uv has y = 1 at the top. The shader counts from the top down, hence the flip.
  for (let i = 0; i < uv.count; i++) fallCoordinates.set([uv.getX(i), 1 - uv.getY(i)], 2 * i);
  geometry.setAttribute('fall', new BufferAttribute(fallCoordinates, 2));
  // With flat shading off, light follows the vertex normals, which have to match the sheet after
  // bending.
  geometry.computeVertexNormals();
  // setNight changes the value inside this object, so the material must keep being given this same
  // object.
  const nightUniform = { value: 0 };
  const material = stdMat(0xffffff, {
    transparent: true,
    side: DoubleSide,
    flatShading: false,
    emissive: 0x9fd0ea,
    emissiveIntensity: 0.22,
  });
  // The attribute name has to match the one set on the geometry, and the varying has to match the
  // one FALL_SHADER reads.
  setSurfaceShader(material, {
    uniforms: { night: nightUniform },
    attributes: 'attribute vec2 fall;',
    varyings: 'varying vec2 vFall;',
    vertexCode: 'vFall = fall;',
    fragmentFunctions: FALL_SHADER,
    colorCode: 'diffuseColor = fallPaint();',
  });
  const mesh = new Mesh(geometry, material);
  mesh.position.set(WATERFALL_FOOT.x, 0, WATERFALL_FOOT.z);
  // Transparent objects are sorted by this number first, so the water is drawn after those with a
  // lower one.
  mesh.renderOrder = 2;
  parent.add(mesh);

  const mist = createPuffs(parent, MIST_SOURCES, MIST_STYLE);

  const playRoar = atRandomIntervals(0.9, 0.9, () => {
    // The sound's centre lies at z = -37 in the parent, 2.6 m in front of the foot. Only the
    // parent's position is counted, so this holds while the parent isn't rotated. Height is
    // ignored.
    const dx = player.pos.x - parent.position.x;
    const dz = player.pos.z - parent.position.z + 37;
    const distance = Math.hypot(dx, dz);
    // Loudness falls in a straight line: 0.05 at the centre, 0.025 at 15 m and nothing from 30 m
    // on.
    if (distance < HEARING_DISTANCE)
      noise(1.2, 0.05 * (1 - distance / HEARING_DISTANCE), 900, 0.4, 900, audio.amb);
  });
  return {
    playRoar,
    // Takes 0 for day to 1 for full night. The sheet's own glow drops from 0.22 to 0.06, while
    // shader and mist get the same value, so the three darken together.
    setNight: (night: number) => {
      material.emissiveIntensity = 0.22 - 0.16 * night;
      nightUniform.value = night;
      mist.setDarkness(night);
    },
  };
}
