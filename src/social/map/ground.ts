/*
 * Builds the map's ground as one flat mesh whose shader mixes the colours, and a small wooden
 * bridge. `createGround` turns the ground image into a texture, and the shader decodes its
 * channels into metres from the border of a trail, brook or yard, and into the shade of trees.
 * Noise frays those borders. The layers are painted in order, meadow, wood, yard, trail, then
 * brook, so a brook covers a trail that it crosses. `bridgeGeometry` shares nothing with the
 * ground.
 */
import {
  type BufferGeometry,
  Color,
  type DataTexture,
  Group,
  Mesh,
  MeshLambertMaterial,
  PlaneGeometry,
  Vector4,
} from 'three';
import { add } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { gBox } from '../../engine/core/shapes';
import { mats } from '../../engine/models/palette';
import { grainTexture } from '../../engine/world/noise-texture';
import { setSurfaceShader } from '../../engine/world/surface-shader';
import {
  COLOUR_TO_METRES,
  createTexture,
  type GroundImage,
  textureTransform,
} from './ground-texture';
import { mergeGeometry } from './shape';

/** Metres of ground beyond the woods, so that its edge is never visible. */
const GROUND_MARGIN = 450;

/** Shader code that paints meadow, yards, trails and brooks on a single plane. */
const GROUND_SHADER = `
uniform sampler2D grain, groundTexture;
uniform vec4 groundTransform;
uniform vec3 grass, dry, mown, wood, dirt, bank, water, deep; // colours; 'wood' is the ground under trees

// vSpot is the position on the map, in metres
vec3 mapPaint() {
  // noise, from fine to broad: fineGrain, cloud, patches; 'frayed' makes the edges of yards, trails and brooks uneven
  vec3 fineGrain = texture2D(grain, vSpot / 9.0).rgb - 0.5;
  float cloud = texture2D(grain, vSpot / 37.0).b - 0.5;
  float patches = texture2D(grain, vSpot / 83.0 + 0.3).b - 0.5 + cloud * 0.35;
  float frayed = fineGrain.b * 0.5 + cloud * 0.4 + fineGrain.r * 0.25;
  // shifts the texture a little, so that trails and brooks aren't quite straight
  vec2 shiftedSpot = vSpot + vec2(2.6 * patches, 2.0 * patches + 1.5 * cloud);
  // red: trails, green: brooks, blue: yards, alpha: the shade of trees
  vec4 groundPixel = texture2D(groundTexture, shiftedSpot * groundTransform.xy + groundTransform.zw);
  // distance from the border of a trail, a brook and a yard, in metres; positive inside
  vec3 borderDepth = (groundPixel.rgb - 0.5) * ${COLOUR_TO_METRES};

  vec3 colour = mix(grass, dry, smoothstep(-0.12, 0.25, patches));
  colour = mix(colour, wood, groundPixel.a * 0.8);
  colour = mix(colour, mown, 0.75 * smoothstep(-0.5, 0.9, borderDepth.b + frayed * 1.6));
  colour *= 1.0 + fineGrain.r * 0.45 + cloud * 0.16;

  // trails have two ruts with a little grass between them
  float worn = smoothstep(-0.15, 0.2, borderDepth.r + frayed * 0.8);
  float rut = smoothstep(0.34, 0.1, abs(borderDepth.r - 0.62));
  float tuft = smoothstep(0.1, 0.3, fineGrain.r + frayed * 0.5) * smoothstep(0.95, 1.25, borderDepth.r);
  vec3 earth = mix(dirt * (0.97 + fineGrain.g * 0.4 + 0.1 * rut), grass, 0.55 * tuft);
  colour = mix(colour, earth, worn * 0.94);

  float wet = borderDepth.g + frayed * 0.35;
  colour = mix(colour, bank * (1.0 + fineGrain.g * 0.8), smoothstep(-0.65, -0.3, wet));
  float ripple = texture2D(grain, shiftedSpot * vec2(0.16, 0.05)).b - 0.5;
  vec3 brook = mix(water, deep, smoothstep(0.1, 1.5, wet + ripple));
  brook += 0.12 * smoothstep(0.17, 0.2, ripple) + 0.2 * smoothstep(0.2, 0.0, wet - 0.05);
  return mix(colour, brook, smoothstep(-0.08, 0.02, wet));
}`;

/**
 * Each key must match a `vec3` uniform in `GROUND_SHADER`, because `createGround` makes one
 * uniform per entry under that same name.
 */
const GROUND_COLOURS = {
  grass: 0x648f3f,
  dry: 0x7f9c49,
  mown: 0x7fa84a,
  wood: 0x43692f,
  dirt: 0xbd9d68,
  bank: 0x9c8a63,
  water: 0x6aaec6,
  deep: 0x3b84aa,
};

export interface MapGround {
  mesh: Mesh;
  /**
   * textures that only this map uses, so that they can be disposed with it; one is a copy of the game's noise texture
   */
  textures: DataTexture[];
}

/**
 * `x` and `z` are the middle of the ground, whereas `x0` and `z0` of the image are its corner.
 */
export function createGround(
  groundImage: GroundImage,
  x: number,
  z: number,
  width: number,
  depth: number,
): MapGround {
  const textures = [grainTexture().clone(), createTexture(groundImage)] as const;
  const material = new MeshLambertMaterial();
  // `vSpot` includes the mesh's position, so it is in the same map metres as the image's corner.
  // With `x0` = -60 and an image 120 m wide, x = 0 becomes 0 / 120 + 60 / 120 = 0.5, the middle of
  // the texture.
  setSurfaceShader(material, {
    uniforms: {
      grain: { value: textures[0] },
      groundTexture: { value: textures[1] },
      groundTransform: { value: new Vector4(...textureTransform(groundImage)) },
      ...Object.fromEntries(
        Object.entries(GROUND_COLOURS).map(([name, color]) => [name, { value: new Color(color) }]),
      ),
    },
    attributes: '',
    varyings: 'varying vec2 vSpot;',
    vertexCode: 'vSpot = (modelMatrix * vec4(position, 1.0)).xz;',
    fragmentFunctions: GROUND_SHADER,
    colorCode: 'diffuseColor.rgb = mapPaint();',
  });
  // A new plane stands upright, so it is turned to lie flat and face up. The margin counts on both
  // sides: a map 100 m wide gets 1000 m of ground. Where the plane reaches past the image, the
  // texture's border pixels repeat, since textures clamp by default.
  const plane = new PlaneGeometry(width + 2 * GROUND_MARGIN, depth + 2 * GROUND_MARGIN).rotateX(
    -Math.PI / 2,
  );
  const mesh = new Mesh(plane, material);
  mesh.position.set(x, 0, z);
  mesh.receiveShadow = true;
  mesh.renderOrder = 1; // drawn last, because other things cover most of it
  // Spreading the readonly tuple gives the mutable array that `MapGround` declares.
  return { mesh, textures: [...textures] };
}

/** Builds a wooden bridge along x, 4.6 m long, with a rail on both sides. */
export const bridgeGeometry = once((): BufferGeometry => {
  const group = new Group();
  const { plank, wood } = mats();
  for (let i = 0; i < 9; i++) {
    const x = (i - 4) * 0.56;
    // The boards follow a parabola: 0.42 m high in the middle (i = 4), falling by 0.0225 * 16 =
    // 0.36 to 0.06 m at both ends.
    const height = 0.42 - 0.045 * (i - 4) ** 2 * 0.5;
    const board = add(group, gBox(0.5, 0.12, 3.2), i % 2 ? plank : wood, x, height);
    // Tilts each board along the arch, from 0.18 radians at the first through 0 in the middle to
    // -0.18 at the last.
    board.rotation.z = -0.045 * (i - 4);
  }
  for (const side of [-1, 1]) {
    for (const x of [-2.1, -0.7, 0.7, 2.1]) add(group, gBox(0.2, 1, 0.2), wood, x, 0.6, 1.5 * side);
    add(group, gBox(4.7, 0.14, 0.16), plank, 0, 1.05, 1.5 * side);
  }
  return mergeGeometry(group);
});
