import { Group, Mesh, MeshLambertMaterial } from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { add } from '../../engine/core/meshes';
import {
  gBox,
  gCyl,
  gIco,
  type LatheProfile,
  latheGeometry,
  sharedGeometry,
} from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { sharedMaterials, smooth } from '../../engine/models/palette';
import { setSurfaceShader } from '../../engine/world/surface-shader';

const fountainMaterials = sharedMaterials(
  {
    stone: [0xd8ccb2],
    footStone: [0xb0a48c],
    blueTile: [0x2f6f9c],
    whiteTile: [0xf4efe2],
    bronze: [0x8a6a3a],
  },
  smooth,
);

const BASIN_PROFILE: LatheProfile = [
  [1.72, 0],
  [1.72, 0.12],
  [1.6, 0.14],
  [1.6, 0.42],
  [1.74, 0.46],
  [1.74, 0.56],
  [1.42, 0.56],
  [1.4, 0.2],
];
const BOWL_PROFILE: LatheProfile = [
  [0.16, 0],
  [0.5, 0.08],
  [0.84, 0.24],
  [0.86, 0.3],
  [0.74, 0.3],
  [0.3, 0.2],
];

/** Radius and height of the still water in the basin and the two bowls. */
const STILL_WATER = [
  [1.42, 0.44],
  [0.78, 1.41],
  [0.38, 2.05],
] as const;
/** Outlines of the water that falls from one level to the next. */
const FALLING_WATER: readonly LatheProfile[] = [
  [
    [0.99, 0.44],
    [0.97, 0.8],
    [0.93, 1.15],
    [0.86, 1.42],
  ],
  [
    [0.52, 1.42],
    [0.5, 1.7],
    [0.44, 1.95],
    [0.4, 2.06],
  ],
];

/**
 * Shader code of the fountain: rings spread on still water, and streaks run down falling water. `vSpot` is the point on
 * the water, from the fountain's middle; `vUp` is 1 where the surface is level.
 */
const WATER_SHADER = `
uniform sampler2D grain;
uniform float clock;

vec4 fountainPaint() {
  float far = length(vSpot.xz); // distance from the fountain's middle
  float ring = sin(15.0 * far - 5.0 * clock) * smoothstep(1.5, 0.9, far);
  vec4 pool = vec4(vec3(0.3, 0.68, 0.8) + 0.09 * ring, 0.92);
  float around = atan(vSpot.x, vSpot.z) * 0.6; // direction from the fountain's middle
  float thread = texture2D(grain, vec2(around, vSpot.y * 0.22 + 0.5 * clock)).b; // brightness of the streaks
  thread += 0.6 * texture2D(grain, vec2(3.0 * around, vSpot.y * 0.3 + 0.8 * clock)).r;
  vec4 fall = vec4(0.84, 0.96, 1.0, smoothstep(0.55, 1.05, thread));
  return mix(fall, pool, step(0.9, vUp));
}`;

/** Builds a fountain with two bowls. */
export function buildFountain(x: number, z: number) {
  const { stone, footStone, blueTile, whiteTile, bronze } = fountainMaterials();
  const stonework = new Group();
  add(
    stonework,
    sharedGeometry('fountain-basin', () => latheGeometry(BASIN_PROFILE, 28)),
    stone,
  ).receiveShadow = true;
  for (let i = 0; i < 16; i++) {
    const angle = (i * Math.PI) / 8;
    const position = [1.6 * Math.sin(angle), 0.28, 1.6 * Math.cos(angle)] as const;
    const tilePanel = add(
      stonework,
      gBox(0.42, 0.2, 0.03),
      i % 2 ? blueTile : whiteTile,
      ...position,
      false,
    );
    tilePanel.rotation.y = angle;
  }
  add(stonework, gCyl(0.2, 0.34, 1, 12), footStone, 0, 0.62, 0);
  const bowl = sharedGeometry('fountain-bowl', () => latheGeometry(BOWL_PROFILE, 20));
  add(stonework, bowl, stone, 0, 1.12, 0);
  add(stonework, gCyl(0.1, 0.16, 0.6, 10), footStone, 0, 1.6, 0);
  add(stonework, bowl, stone, 0, 1.9, 0).scale.set(0.48, 0.55, 0.48);
  add(stonework, gIco(0.13, 1), bronze, 0, 2.16, 0);
  stonework.position.set(x, 0, z);

  const waterGeometries = [
    ...STILL_WATER.map(([radius, y]) => gCyl(radius, radius, 0.01, 24).clone().translate(0, y, 0)),
    ...FALLING_WATER.map((profile) => latheGeometry(profile, 24)),
  ];
  const waterMaterial = new MeshLambertMaterial({ transparent: true, depthWrite: false });
  setSurfaceShader(waterMaterial, {
    attributes: '',
    varyings: 'varying vec3 vSpot; varying float vUp;',
    vertexCode: 'vSpot = position; vUp = normal.y;',
    fragmentFunctions: WATER_SHADER,
    colorCode: 'diffuseColor = fountainPaint();',
  });
  const waterMesh = new Mesh(mergeGeometries(waterGeometries), waterMaterial);
  waterMesh.position.set(x, 0, z);
  waterMesh.renderOrder = 2;
  return [mergeModel(stonework), waterMesh];
}
