import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  Color,
  Mesh,
  type MeshStandardMaterial,
  PlaneGeometry,
  Sphere,
  Vector3,
  Vector4,
} from 'three';
import { lerp } from '../core/maths';
import { stdMat } from '../core/meshes';
import { noise2 } from '../core/random';
import { scene } from '../core/stage';
import { marks } from './marks';
import { PATHS } from './places';
import { coastAt, heightAt, seaK } from './sea';

/** Side of the ground in metres, and its cells each way. */
const SIZE = 240;
const CELLS = 96;

/** Grid line and its place in metres: they lie close together along the shore, for its bends. */
type Lines = readonly (readonly [line: number, at: number])[];
const EAST: Lines = [
  [0, -120],
  [16, -68],
  [64, -16],
  [96, 120],
];
const SOUTH: Lines = [
  [0, -120],
  [30, 2],
  [82, 66],
  [96, 120],
];

function lineAt(lines: Lines, line: number): number {
  const next = Math.max(
    1,
    lines.findIndex(([n]) => n >= line),
  );
  const [n0, at0] = lines[next - 1] ?? [0, 0];
  const [n1, at1] = lines[next] ?? [1, 0];
  return lerp(at0, at1, (line - n0) / (n1 - n0));
}

const GRASS = new Color(0x77a847);
const DARK_GRASS = new Color(0x4f8636);
const DIRT = new Color(0xa88c5a);
const SAND = new Color(0xe6d3a0);
const WET_SAND = new Color(0xb59f6e);

/** The ground's shape: meadow, hills and the sea's floor. */
function groundShape(): PlaneGeometry {
  const shape = new PlaneGeometry(SIZE, SIZE, CELLS, CELLS).rotateX(-Math.PI / 2);
  const position = shape.getAttribute('position');
  const colors = new Float32Array(position.count * 3);
  const shore = new Float32Array(position.count * 2);
  const c = new Color();
  for (let i = 0; i < position.count; i++) {
    const x = lineAt(EAST, i % (CELLS + 1));
    const z = lineAt(SOUTH, Math.floor(i / (CELLS + 1)));
    position.setXYZ(i, x, heightAt(x, z), z);
    c.copy(GRASS).lerp(DARK_GRASS, noise2(0.09 * x, 0.09 * z) * 0.9);
    c.toArray(colors, i * 3);
    shore.set([Math.hypot(x, z) - coastAt(x, z), seaK(x, z)], i * 2);
  }
  shape.setAttribute('color', new BufferAttribute(colors, 3));
  shape.setAttribute('shore', new BufferAttribute(shore, 2));
  shape.computeVertexNormals();
  return shape;
}

/** The shape in squares that share its points: those out of sight aren't drawn. */
function pieces(shape: PlaneGeometry): BufferGeometry[] {
  const side = 24;
  const faces = shape.getIndex()?.array ?? [];
  const position = shape.getAttribute('position');
  const point = new Vector3();
  const list: BufferGeometry[] = [];
  for (let row = 0; row < CELLS; row += side) {
    for (let column = 0; column < CELLS; column += side) {
      const corners: number[] = [];
      const box = new Box3();
      for (let j = row; j < row + side; j++) {
        const first = (j * CELLS + column) * 6;
        corners.push(...faces.slice(first, first + side * 6));
      }
      for (const i of corners) box.expandByPoint(point.fromBufferAttribute(position, i));
      const piece = new BufferGeometry().setIndex(corners);
      Object.assign(piece.attributes, shape.attributes);
      piece.boundingSphere = box.getBoundingSphere(new Sphere());
      list.push(piece);
    }
  }
  return list;
}

const VARYINGS = `
varying vec2 vSpot;
varying vec2 vShore;`;

/** Dirt road and beach, painted finer than the ground's cells are. */
const PAINT = `
uniform sampler2D marks;
uniform vec4 roads[${PATHS.length}];
uniform vec3 dirt, sand, wetSand;
${VARYINGS}

vec3 groundPaint(vec3 grass) {
  vec3 near = texture2D(marks, vSpot / 5.0).rgb - 0.5;
  float cloud = texture2D(marks, vSpot / 19.0).b - 0.5;
  // borders wander, and blades of grass stand in them
  float frayed = near.b * 0.3 + cloud * 0.6 + near.r * 0.25;
  vec3 c = grass * (1.0 + near.r * 0.5 + cloud * 0.12);

  float road = 99.0;
  for (int i = 0; i < ${PATHS.length}; i++) {
    vec2 a = vSpot - roads[i].xy, b = roads[i].zw - roads[i].xy;
    road = min(road, length(a - b * clamp(dot(a, b) / dot(b, b), 0.0, 1.0)));
  }
  float worn = 1.0 - smoothstep(1.0, 1.25, road + frayed);
  // trodden paler in the middle
  vec3 earth = dirt * (1.0 + near.g * 0.45 + 0.12 * (1.0 - smoothstep(0.0, 0.9, road)));
  c = mix(c, earth, worn * 0.92);

  // the beach narrows to nothing where the sea ends
  float wide = 6.5 * smoothstep(0.0, 0.9, vShore.y);
  float beach = smoothstep(-0.15, 0.15, vShore.x + wide - frayed * 2.0);
  beach *= smoothstep(0.01, 0.1, vShore.y * (1.0 + frayed));
  float wet = smoothstep(-1.5, -0.5, vShore.x + cloud);
  return mix(c, mix(sand, wetSand, wet) * (1.0 + near.g * 0.22 + cloud * 0.08), beach);
}`;

/** Meadow, dirt road and beach. Its material's colour tints the whole. */
export function buildGround(): MeshStandardMaterial {
  const soil = stdMat(0xffffff, { vertexColors: true, roughness: 1, flatShading: false });
  soil.onBeforeCompile = (shader) => {
    Object.assign(shader.uniforms, {
      marks: { value: marks() },
      roads: { value: PATHS.map((path) => new Vector4(...path)) },
      dirt: { value: DIRT },
      sand: { value: SAND },
      wetSand: { value: WET_SAND },
    });
    shader.vertexShader = `attribute vec2 shore;${VARYINGS}\n${shader.vertexShader.replace(
      '#include <begin_vertex>',
      '#include <begin_vertex>\nvSpot = position.xz;\nvShore = shore;',
    )}`;
    shader.fragmentShader = `${PAINT}\n${shader.fragmentShader.replace(
      '#include <color_fragment>',
      'diffuseColor.rgb *= groundPaint(vColor.rgb);',
    )}`;
  };
  for (const piece of pieces(groundShape())) {
    const ground = new Mesh(piece, soil);
    ground.receiveShadow = true;
    scene.add(ground);
  }
  return soil;
}
