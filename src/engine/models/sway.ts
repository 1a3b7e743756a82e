import { Vector2, type WebGLProgramParametersWithUniforms } from 'three';
import { patched } from '../core/shaders';

// A field has hundreds of plants, so the device bends them, not the game.

/** Seconds, and how far plants bend, in radians; who makes the weather sets it. */
export const breeze = { value: new Vector2() };

/** What a plant's corners have less as their metalness: it bends, and a ripe one hops to be seen, too. */
export const LIFE = { sways: 4, hops: 8 };

/** Metres that a ripe plant hops. */
const HOP = 0.04;

/** Only what is drawn together stands in a field: a plant by itself is on a picture or in a hand. */
const BEND = `
float life = floor((1.5 - blMat.y) / ${LIFE.sways.toFixed(1)});
vBlMat = blMat + vec2(0.0, ${LIFE.sways.toFixed(1)} * life);
#if defined(USE_BATCHING) || defined(USE_INSTANCING)
if (life > 0.0) {
  #ifdef USE_BATCHING
  mat4 bed = batchingMatrix;
  #else
  mat4 bed = instanceMatrix;
  #endif
  float phase = 0.9 * bed[3].x + 1.3 * bed[3].z;
  vec3 east = vec3(bed[0].x, bed[1].x, bed[2].x);
  float north = 0.6 * breeze.y * cos(1.3 * breeze.x + 0.7 * phase);
  float side = breeze.y * sin(1.7 * breeze.x + phase);
  transformed += north * cross(east, transformed) + side * vec3(-transformed.y, transformed.x, 0.0);
  if (life > 1.0) transformed.y += ${HOP} * abs(sin(3.0 * breeze.x + 0.6 * bed[3].x));
}
#endif`;

/** Lets a shader of merged shapes bend what lives, and tells it what the corners are made of. */
export function bendPlants(shader: WebGLProgramParametersWithUniforms): void {
  shader.uniforms.breeze = breeze;
  const corners = patched(
    shader.vertexShader,
    '#include <begin_vertex>',
    `#include <begin_vertex>${BEND}`,
  );
  shader.vertexShader = `uniform vec2 breeze;\n${corners}`;
}
