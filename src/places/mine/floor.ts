import { Color, Mesh, MeshLambertMaterial, PlaneGeometry } from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { setSurfaceShader } from '../../engine/world/surface-shader';
import type { AreaDef } from '../inner/areas';

/** Shader code that colours the mine's floor: uneven, cracked rock with puddles. `rock` is the rock's colour. */
const FLOOR_SHADER = `
uniform sampler2D grain;
uniform vec3 rock;

vec3 cavePaint() {
  vec3 near = texture2D(grain, vSpot / 4.0).rgb - 0.5; // small details
  float cloud = texture2D(grain, vSpot / 15.0).b - 0.5; // large light and dark patches
  // looks as if the rock rose and fell a little: one side of each rise is brighter
  float lee = texture2D(grain, (vSpot + vec2(0.5, -0.5)) / 15.0).b - 0.5 - cloud;
  float other = texture2D(grain, vSpot / 10.0 + 0.37).b - 0.5; // a second pattern of patches, for cracks and puddles
  // the colour of the bare rock, to which the next lines add cracks and puddles
  vec3 c = rock * (1.15 + 1.3 * lee + 0.5 * cloud + 0.5 * near.g + 0.35 * near.b);
  float crack = 1.0 - smoothstep(0.002, 0.012, abs(other - cloud * 0.8 + 0.08 * near.b));
  c *= 1.0 - 0.35 * crack * smoothstep(0.02, 0.2, near.b + cloud);
  float low = other + cloud + 0.12 * near.b; // how high the floor seems to be; puddles lie in the lowest parts
  float pool = smoothstep(-0.4, -0.43, low);
  c *= 1.0 - 0.35 * smoothstep(-0.3, -0.4, low);
  return mix(c, rock * 0.5 + vec3(0.02, 0.05, 0.08) + 0.25 * rock * smoothstep(0.02, 0.12, lee), pool);
}`;

/** How far the floor continues under the walls, in metres. */
const WALL_OVERLAP = 0.7;

/** Creates the floor of all rooms. Overlaps don't show, since the colour depends only on the position. */
export function createCaveFloor({ rooms, floor = 0x3d342c }: AreaDef): Mesh {
  const geometries = rooms.map(({ x0, x1, z0, z1 }) =>
    new PlaneGeometry(x1 - x0 + 2 * WALL_OVERLAP, z1 - z0 + 2 * WALL_OVERLAP)
      .rotateX(-Math.PI / 2)
      .translate((x0 + x1) / 2, 0, (z0 + z1) / 2),
  );
  const material = new MeshLambertMaterial();
  setSurfaceShader(material, {
    uniforms: { rock: { value: new Color(floor) } },
    attributes: '',
    varyings: 'varying vec2 vSpot;',
    vertexCode: 'vSpot = position.xz;',
    fragmentFunctions: FLOOR_SHADER,
    colorCode: 'diffuseColor.rgb = cavePaint();',
  });
  return new Mesh(mergeGeometries(geometries), material);
}
