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
 * The material of merged shapes, which carry colour, roughness, metalness and own light in their
 * corners. Who draws with it needs a program of his own, and one object used by two of them would
 * make the renderer change programs all the time.
 */
export interface BlKind {
  alone: Material;
  instanced: Material;
  batched: Material;
}

const kinds = new Map<string, BlKind>();
const kindOf = new WeakMap<Material, BlKind>();

/** What corners can't carry: each difference needs a material. */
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

/** Nothing but what `apart` names sets it off from any other. */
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

/** The shared material for pieces made of this one; none when there is more to it than corners can say. */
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

const CORNER = 'varying vec2 vBlMat;\nvarying vec3 vBlEmi;\n';

/** A copy that takes colour, roughness, metalness and own light from the corners of its shapes. */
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
    // a house, a roof, a mast mustn't hide the farmer; haunts keep their heads however tall they are
    if (whole) edgeWithMoon(shader);
    else {
      openFor(shader, 'vBlMat.x >= 0.0 && isTall(vViewPosition)');
      frostOnLeaves(shader);
    }
  };
  material.customProgramCacheKey = () => (whole ? 'bl whole' : 'bl');
  return material;
}

/** Hedges and flower beds are white in winter, like the trees. */
function frostOnLeaves(shader: WebGLProgramParametersWithUniforms) {
  shader.uniforms.frosted = frosted;
  const pixels = patched(
    shader.fragmentShader,
    '#include <emissivemap_fragment>',
    `#include <emissivemap_fragment>\nif (vBlMat.y < 0.0) {${FROST}}`,
  );
  shader.fragmentShader = `uniform float frosted;\n${pixels}`;
}

/** What is turned away from the eye, and up to the moon, has a pale edge. */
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

/** A material that pieces kept, and what it was like when their corners were painted after it. */
interface Own {
  born: MeshStandardMaterial;
  kind: BlKind;
}
const owns = new WeakMap<Material, Own>();

/** Remembers what a material is like that may change later; `from` is the one that it was copied from. */
export function blOwn(material: Material, from?: Material): void {
  const known = from && owns.get(from);
  const shared = known ? null : blMaterial(material);
  const kind = shared && kindOf.get(shared);
  if (known) owns.set(material, known);
  else if (kind) owns.set(material, { born: (material as MeshStandardMaterial).clone(), kind });
}

/** What a merged mesh can be drawn with now: like all others, as long as its own material is as it was. */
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

/** A merged mesh with this material may need another one later. */
export const blChanges = (material: Material): boolean => owns.has(material);

const isAsThen = (now: MeshStandardMaterial, born: MeshStandardMaterial) =>
  now.color.equals(born.color) &&
  now.emissive.equals(born.emissive) &&
  now.emissiveIntensity === born.emissiveIntensity &&
  now.opacity === born.opacity &&
  now.transparent === born.transparent;

/** A merged shape with its corners in one shade, and a material that looks the same. */
interface Shade {
  shape: BufferGeometry;
  born: MeshStandardMaterial;
}
/** All shades of a shape, under each of them, by colour and own light. */
const shades = new WeakMap<BufferGeometry, Map<string, Shade>>();

/**
 * Paints what a model has of a changed material in its new colour and own light, so that it is drawn with
 * all others again. Every shade is a shape of its own: only for materials that have few.
 */
export function repaint(root: Object3D, material: MeshStandardMaterial): void {
  const own = owns.get(material);
  // corners say nothing about opacity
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
