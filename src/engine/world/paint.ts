import type { IUniform, Material } from 'three';
import { set } from '../core/set';
import { patchShader } from '../core/shaders';

/** GLSL code with which a material computes the colour of each pixel. */
interface Paint {
  uniforms: Record<string, IUniform>;
  /** declares the geometry's attributes */
  attributes: string;
  /** declares what the vertex shader hands to the fragment shader, and sets it */
  varyings: string;
  corner: string;
  /** functions for the fragment shader, and the line with which it sets `diffuseColor` */
  code: string;
  pixel: string;
}

/** Makes a material compute its colours with shader code. Lighting, shadows and fog stay as they are in three.js. */
export function paintSurface(material: Material, paint: Paint): void {
  const { attributes, varyings, corner, code, pixel } = paint;
  material.onBeforeCompile = (shader) => {
    set(shader.uniforms, paint.uniforms);
    const vertices = patchShader(
      shader.vertexShader,
      '#include <begin_vertex>',
      `#include <begin_vertex>\n${corner}`,
    );
    shader.vertexShader = [attributes, varyings, vertices].join('\n');
    const pixels = patchShader(shader.fragmentShader, '#include <color_fragment>', pixel);
    shader.fragmentShader = [varyings, code, pixels].join('\n');
  };
  // materials with the same key share one shader program
  material.customProgramCacheKey = () => code;
}
