import { Vector2, type WebGLProgramParametersWithUniforms } from 'three';
import { patchShader } from '../core/shaders';

// Plants sway in the vertex shader, because a field has too many of them to be moved one by one.

/** Shader uniform of the wind: the time in seconds (x), and how far plants bend, in radians (y). */
export const breeze = { value: new Vector2() };

/**
 * Values of a model's `userData.motion`: plants sway, and ripe ones also hop, so that they are noticed. The value is
 * subtracted from the metalness of the plant's vertices (see merge-geometry.ts).
 */
export const MOTION_CODES = { sways: 4, hops: 8 };

/** Height in metres to which ripe plants hop. */
const HOP_HEIGHT = 0.04;

/**
 * Shader code that bends plants. It leaves out plants that are drawn alone: those are in an icon or a hand, not in a
 * field. `blMat` contains roughness and metalness. `life` is how the plant moves: 0 not at all, 1 sways, 2 also hops.
 */
const BEND_SHADER = `
float life = floor((1.5 - blMat.y) / ${MOTION_CODES.sways.toFixed(1)});
vBlMat = blMat + vec2(0.0, ${MOTION_CODES.sways.toFixed(1)} * life);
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
  if (life > 1.0) transformed.y += ${HOP_HEIGHT} * abs(sin(3.0 * breeze.x + 0.6 * bed[3].x));
}
#endif`;

/**
 * Adds the code that bends plants to the vertex shader of merged models. It also passes roughness and metalness on to
 * the fragment shader.
 */
export function bendPlants(shader: WebGLProgramParametersWithUniforms): void {
  shader.uniforms.breeze = breeze;
  const vertexShader = patchShader(
    shader.vertexShader,
    '#include <begin_vertex>',
    `#include <begin_vertex>${BEND_SHADER}`,
  );
  shader.vertexShader = `uniform vec2 breeze;\n${vertexShader}`;
}
