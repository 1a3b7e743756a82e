import '../core/colours';
import {
  type BufferGeometry,
  Material,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  type WebGLProgramParametersWithUniforms,
} from 'three';
import { once } from '../core/once';
import { patched } from '../core/shaders';
import { FROST, frosted, openFor } from '../world/leaves';
import { moonEdge } from './glow';
import { bendPlants } from './sway';

/**
 * The materials for drawing merged geometries, whose vertices store colour, roughness, metalness and emissive light.
 * Single, instanced and batched meshes need different shader programs. If they shared a material, the renderer would
 * switch programs all the time.
 */
export interface BlKind {
  alone: Material;
  instanced: Material;
  batched: Material;
}

/** The shared materials, by the properties that vertices can't store. */
const kinds = new Map<string, BlKind>();
const kindOf = new WeakMap<Material, BlKind>();

/** Returns the properties that vertices can't store: materials that differ in one of them can't be merged. */
const apart = (m: MeshStandardMaterial) => [
  m.side,
  m.map?.uuid,
  m.emissiveMap?.uuid,
  m.transparent && m.opacity,
  m.depthWrite,
  m.toneMapped,
  m.fog,
  m.userData.whole,
];

const usual = once(() => new MeshStandardMaterial());

/** True if a material has no other features than those that vertices store and those listed above. */
const isPlain = (m: Material): m is MeshStandardMaterial =>
  m instanceof MeshStandardMaterial &&
  m.type === usual().type &&
  m.onBeforeCompile === Material.prototype.onBeforeCompile &&
  !(m.wireframe || m.alphaTest || m.clippingPlanes || m.envMap) &&
  !(m.normalMap || m.bumpMap || m.roughnessMap || m.metalnessMap || m.alphaMap) &&
  !(m.aoMap || m.lightMap || m.displacementMap) &&
  m.depthTest === usual().depthTest &&
  m.colorWrite === usual().colorWrite &&
  m.blending === usual().blending;

/** Returns the shared material for merged pieces that had the given one; null if vertices can't store all of it. */
export function blMaterial(like: Material): Material | null {
  if (!isPlain(like)) return null;
  const key = apart(like).join();
  let kind = kinds.get(key);
  if (!kind) {
    kind = {
      alone: readingCorners(like),
      instanced: readingCorners(like),
      batched: readingCorners(like),
    };
    kinds.set(key, kind);
    kindOf.set(kind.alone, kind);
  }
  return kind.alone;
}

/** Declares the values that the vertex shader passes to the fragment shader. */
const CORNER = 'varying vec2 vBlMat;\nvarying vec3 vBlEmi;\n';

/** Returns a copy of a material that reads colour, roughness, metalness and emissive light from the vertices. */
function readingCorners(like: MeshStandardMaterial): Material {
  const { whole } = like.userData;
  const material = like.clone();
  material.setValues({
    name: 'bl',
    color: 0xffffff,
    emissive: 0,
    userData: {},
    vertexColors: true,
    flatShading: false,
    polygonOffset: false,
  });
  material.onBeforeCompile = (shader) => {
    bendPlants(shader);
    const vertices = patched(
      shader.vertexShader,
      '#include <begin_vertex>',
      '#include <begin_vertex>\nvBlEmi = blEmi;',
    );
    shader.vertexShader = `attribute vec2 blMat;\nattribute vec3 blEmi;\n${CORNER}${vertices}`;
    for (const [piece, by] of [
      ['#include <roughnessmap_fragment>', 'float roughnessFactor = abs(vBlMat.x);'],
      ['#include <metalnessmap_fragment>', 'float metalnessFactor = max(vBlMat.y, 0.0);'],
      ['totalEmissiveRadiance = emissive', 'totalEmissiveRadiance = vBlEmi'],
    ] as const) {
      shader.fragmentShader = patched(shader.fragmentShader, piece, by);
    }
    shader.fragmentShader = CORNER + shader.fragmentShader;
    // tall models are cut open where they hide the player; haunts stay whole, however tall they are
    if (whole) edgeWithMoon(shader);
    else {
      openFor(shader, 'vBlMat.x >= 0.0 && isTall(vViewPosition)');
      frostOnLeaves(shader);
    }
  };
  material.customProgramCacheKey = () => (whole ? 'bl whole' : 'bl');
  return material;
}

/** Covers hedges and flower beds with frost in winter, like the trees. */
function frostOnLeaves(shader: WebGLProgramParametersWithUniforms) {
  shader.uniforms.frosted = frosted;
  const pixels = patched(
    shader.fragmentShader,
    '#include <emissivemap_fragment>',
    `#include <emissivemap_fragment>\nif (vBlMat.y < 0.0) {${FROST}}`,
  );
  shader.fragmentShader = `uniform float frosted;\n${pixels}`;
}

/** Adds a pale moonlit edge where the surface turns away from the camera and faces up. */
function edgeWithMoon(shader: WebGLProgramParametersWithUniforms) {
  shader.uniforms.moonEdge = moonEdge;
  const pixels = patched(
    shader.fragmentShader,
    '#include <emissivemap_fragment>',
    `#include <emissivemap_fragment>
float turned = 1.0 - abs(dot(normalize(vViewPosition), normal));
totalEmissiveRadiance += moonEdge * pow(turned, 2.5) * (0.55 + 0.45 * normal.y);`,
  );
  shader.fragmentShader = `uniform vec3 moonEdge;\n${pixels}`;
}

// --- materials that can change ---

/**
 * A material that can change, as it was when its colours were written into the vertices, with the shared materials that
 * draw it as long as it stays so.
 */
interface Own {
  born: MeshStandardMaterial;
  kind: BlKind;
}
const owns = new WeakMap<Material, Own>();

/** Remembers the present state of a material that may change later; `from` is the material that it was copied from. */
export function blOwn(material: Material, from?: Material): void {
  const known = from && owns.get(from);
  const shared = known ? null : blMaterial(material);
  const kind = shared && kindOf.get(shared);
  if (known) owns.set(material, known);
  else if (kind) owns.set(material, { born: (material as MeshStandardMaterial).clone(), kind });
}

/** Returns the materials for drawing a merged mesh: the shared ones, unless its own material has changed since. */
export function blKind(material: Material): BlKind {
  const own = owns.get(material);
  if (own && isAsThen(material as MeshStandardMaterial, own.born)) return own.kind;
  let kind = kindOf.get(material);
  if (!kind) {
    kind = { alone: material, instanced: material, batched: material };
    kindOf.set(material, kind);
  }
  return kind;
}

/** True if a mesh with this material may need other materials later. */
export const blChanges = (material: Material): boolean => owns.has(material);

const isAsThen = (now: MeshStandardMaterial, born: MeshStandardMaterial) =>
  now.color.equals(born.color) &&
  now.emissive.equals(born.emissive) &&
  now.emissiveIntensity === born.emissiveIntensity &&
  now.opacity === born.opacity &&
  now.transparent === born.transparent;

/** A merged geometry whose vertices have the colour of a changed material, and that material's state. */
interface Shade {
  shape: BufferGeometry;
  born: MeshStandardMaterial;
}
/** For each geometry: all its repainted versions, by colour and emissive light. All versions share one map. */
const shades = new WeakMap<BufferGeometry, Map<string, Shade>>();

/**
 * Writes a changed material's colour and emissive light into the model's vertices, so that it can be drawn with the
 * shared materials again. Every colour needs a geometry of its own: use this only for materials with few colours.
 */
export function repaint(root: Object3D, material: MeshStandardMaterial): void {
  const own = owns.get(material);
  // vertices don't store opacity
  if (!own || material.opacity !== own.born.opacity || isAsThen(material, own.born)) return;
  let { born } = own;
  const key = keyOf(material);
  root.traverse((node) => {
    if (!(node instanceof Mesh) || node.material !== material) return;
    const all = shadesOf(node.geometry, own.born);
    const shade = all.get(key) ?? newShade(all, node.geometry, material);
    all.set(key, shade);
    node.geometry = shade.shape;
    born = shade.born;
  });
  owns.set(material, { born, kind: own.kind });
}

const keyOf = ({ color, emissive, emissiveIntensity }: MeshStandardMaterial) =>
  [...color, ...emissive, emissiveIntensity].join();

function shadesOf(shape: BufferGeometry, born: MeshStandardMaterial): Map<string, Shade> {
  let all = shades.get(shape);
  if (!all) {
    all = new Map([[keyOf(born), { shape, born }]]);
    shades.set(shape, all);
  }
  return all;
}

function newShade(
  all: Map<string, Shade>,
  from: BufferGeometry,
  material: MeshStandardMaterial,
): Shade {
  const { color: c, emissive: e, emissiveIntensity: k } = material;
  const shape = from.clone();
  const { color, blEmi } = shape.attributes;
  for (let i = 0; i < (color?.count ?? 0); i++) {
    color?.setXYZ(i, c.r, c.g, c.b);
    blEmi?.setXYZ(i, e.r * k, e.g * k, e.b * k);
  }
  shades.set(shape, all);
  return { shape, born: material.clone() };
}
