import type { IUniform, Material } from 'three';
import { set } from '../core/set';
import { patched } from '../core/shaders';

/** How a surface paints each of its pixels, in the language of the graphics card. */
interface Paint {
  uniforms: Record<string, IUniform>;
  /** what the shape's corners bring */
  attributes: string;
  /** what they hand on to the pixels between them, and how they set it */
  varyings: string;
  corner: string;
  /** functions for the pixels, and the line that sets `diffuseColor` */
  code: string;
  pixel: string;
}

/** Lets a material paint its surface itself; light, shadow and fog stay the library's. */
export function paintSurface(material: Material, paint: Paint): void {
  const { attributes, varyings, corner, code, pixel } = paint;
  material.onBeforeCompile = (shader) => {
    set(shader.uniforms, paint.uniforms);
    const vertices = patched(
      shader.vertexShader,
      '#include <begin_vertex>',
      `#include <begin_vertex>\n${corner}`,
    );
    shader.vertexShader = [attributes, varyings, vertices].join('\n');
    const pixels = patched(shader.fragmentShader, '#include <color_fragment>', pixel);
    shader.fragmentShader = [varyings, code, pixels].join('\n');
  };
  // materials that give the same key share one program
  material.customProgramCacheKey = () => code;
}
