import type { IUniform, Material } from 'three';
import { game } from '../core/game';
import { view } from '../core/page';
import { setFields } from '../core/set';
import { patchShader } from '../core/shaders';
import { grainTexture } from './noise-texture';

/** Shader uniform with the game's time in seconds. */
export const clockUniform = {
  get value() {
    return game.time;
  },
};

/** Like `clockUniform`, but stands still if the player has asked the system for less motion. */
export const motionClockUniform = {
  get value() {
    return view.prefersReducedMotion ? 0 : game.time;
  },
};

/** Shader code (GLSL) that computes the colour of each pixel of a material. */
interface SurfaceCode {
  /** uniforms of this surface; all surfaces also have `clock` (`clockUniform`) and `grain` (`grainTexture`) */
  uniforms?: Record<string, IUniform>;
  /** declarations of the geometry's attributes */
  attributes: string;
  /** declarations of the varyings */
  varyings: string;
  /** code of the vertex shader that sets the varyings */
  vertexCode: string;
  /** functions for the fragment shader */
  fragmentFunctions: string;
  /** code of the fragment shader that sets `diffuseColor` */
  colorCode: string;
}

/** Makes a material compute its colours with shader code. Lighting, shadows and fog stay as they are in three.js. */
export function setSurfaceShader(material: Material, surfaceCode: SurfaceCode): void {
  const { attributes, varyings, vertexCode, fragmentFunctions, colorCode } = surfaceCode;
  material.onBeforeCompile = (shader) => {
    const grain = { value: grainTexture() };
    setFields(shader.uniforms, { clock: clockUniform, grain, ...surfaceCode.uniforms });
    const vertexShader = patchShader(
      shader.vertexShader,
      '#include <begin_vertex>',
      `#include <begin_vertex>\n${vertexCode}`,
    );
    shader.vertexShader = [attributes, varyings, vertexShader].join('\n');
    const fragmentShader = patchShader(
      shader.fragmentShader,
      '#include <color_fragment>',
      colorCode,
    );
    shader.fragmentShader = [varyings, fragmentFunctions, fragmentShader].join('\n');
  };
  // three.js shares one shader program between materials with the same key, and each surface has its own functions
  material.customProgramCacheKey = () => fragmentFunctions;
}
