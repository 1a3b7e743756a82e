import './colours';
import {
  type BufferGeometry,
  type ColorRepresentation,
  Group,
  type Material,
  Mesh,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Object3D,
  ReplaceStencilOp,
} from 'three';

/** A position, rotation or size. */
export type Vec3 = readonly [x: number, y: number, z: number];

/** Creates a flat-shaded material. The caller has to dispose of it. */
export const stdMat = (color: ColorRepresentation, options?: MeshStandardMaterialParameters) =>
  new MeshStandardMaterial({ color, flatShading: true, roughness: 0.85, metalness: 0, ...options });

/** Adds a new mesh to `parent`, at the given position. */
export function add<M extends Material>(
  parent: Object3D,
  geometry: BufferGeometry,
  material: M,
  x = 0,
  y = 0,
  z = 0,
  castsShadow = true,
): Mesh<BufferGeometry, M> {
  const mesh = new Mesh(geometry, material);
  mesh.position.set(x, y, z);
  mesh.castShadow = castsShadow;
  parent.add(mesh);
  return mesh;
}

/** Adds a new group to `parent`, with its position, rotation and scale. */
export function addGroup(parent: Object3D, position?: Vec3, rotation?: Vec3, scale = 1): Group {
  const group = new Group();
  if (position) group.position.set(...position);
  if (rotation) group.rotation.set(...rotation);
  group.scale.setScalar(scale);
  parent.add(group);
  return group;
}

/** Material settings of the ground. They mark its pixels in the stencil buffer, so that lamps can light only these. */
export const GROUND_STENCIL = {
  stencilWrite: true,
  stencilRef: 1,
  stencilZPass: ReplaceStencilOp,
};

/** True for things that lie on the ground, such as soil and paths: they receive shadows, but cast none. */
export const liesOnGround = ({ castShadow, receiveShadow }: Object3D) =>
  receiveShadow && !castShadow;
