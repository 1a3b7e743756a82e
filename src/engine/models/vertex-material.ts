import '../core/colours';
import { Material, MeshStandardMaterial } from 'three';
import { once } from '../core/once';

/** Who draws with a material: single meshes, or groups, each of which needs a program of its own. */
type Use = 'alone' | 'instanced' | 'batched';

const kinds = new Map<string, MeshStandardMaterial>();

/** What a merged shape cannot carry in its corners, so that each difference needs a material. */
const kindOf = (m: MeshStandardMaterial) =>
  [
    m.side,
    m.map?.uuid,
    m.emissiveMap?.uuid,
    m.transparent && m.opacity,
    m.depthWrite,
    m.toneMapped,
    m.fog,
  ].join();

const plain = once(() => new MeshStandardMaterial());

/** Every property that a shared material copies from its first user is either in `kindOf` or plain. */
function isPlain(m: Material): m is MeshStandardMaterial {
  const usual = plain();
  return (
    m instanceof MeshStandardMaterial &&
    m.type === usual.type &&
    m.onBeforeCompile === Material.prototype.onBeforeCompile &&
    !(m.vertexColors || m.wireframe || m.alphaTest || m.clippingPlanes) &&
    !(m.normalMap || m.bumpMap || m.roughnessMap || m.metalnessMap || m.alphaMap) &&
    !(m.aoMap || m.lightMap || m.envMap || m.displacementMap) &&
    m.depthTest === usual.depthTest &&
    m.colorWrite === usual.colorWrite &&
    m.blending === usual.blending
  );
}

/**
 * The one material for all shapes that carry colour, roughness, metalness and own light in their
 * corners; none when this material has more to it than that.
 */
export function blMaterial(like: Material, use: Use = 'alone'): MeshStandardMaterial | null {
  if (!isPlain(like)) return null;
  const key = `${use} ${kindOf(like)}`;
  let shared = kinds.get(key);
  if (!shared) {
    shared = like.clone();
    shared.setValues({
      name: 'bl',
      color: 0xffffff,
      emissive: 0,
      vertexColors: true,
      flatShading: false,
      polygonOffset: false,
      userData: {},
    });
    readCorners(shared);
    kinds.set(key, shared);
  }
  return shared;
}

const CORNER = 'varying vec2 vBlMat;\nvarying vec3 vBlEmi;\n';

/** Lets a material take roughness, metalness and own light from the corners of its shapes. */
function readCorners(material: MeshStandardMaterial): void {
  material.onBeforeCompile = (shader) => {
    shader.vertexShader = `attribute vec2 blMat;\nattribute vec3 blEmi;\n${CORNER}${shader.vertexShader.replace(
      '#include <begin_vertex>',
      '#include <begin_vertex>\nvBlMat = blMat;\nvBlEmi = blEmi;',
    )}`;
    shader.fragmentShader =
      CORNER +
      shader.fragmentShader
        .replace('#include <roughnessmap_fragment>', 'float roughnessFactor = vBlMat.x;')
        .replace('#include <metalnessmap_fragment>', 'float metalnessFactor = vBlMat.y;')
        .replace('totalEmissiveRadiance = emissive', 'totalEmissiveRadiance = vBlEmi');
  };
  // the same code for all of them: one program for each set of the library's own options
  material.customProgramCacheKey = () => 'bl';
}
