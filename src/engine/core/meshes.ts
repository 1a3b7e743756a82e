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
} from 'three';

/** A position, rotation or size. */
export type Vec3 = readonly [x: number, y: number, z: number];

/** Creates a flat-shaded material. The caller has to dispose of it. */
export const stdMat = (color: ColorRepresentation, extra?: MeshStandardMaterialParameters) =>
  new MeshStandardMaterial({ color, flatShading: true, roughness: 0.85, metalness: 0, ...extra });

/** Adds a new mesh to `parent`. `shadow`: it casts one. */
export function add<M extends Material>(
  parent: Object3D,
  geo: BufferGeometry,
  mat: M,
  x = 0,
  y = 0,
  z = 0,
  shadow = true,
): Mesh<BufferGeometry, M> {
  const mesh = new Mesh(geo, mat);
  mesh.position.set(x, y, z);
  mesh.castShadow = shadow;
  parent.add(mesh);
  return mesh;
}

/** Adds a new group to `parent`, with its position, rotation and scale. */
export function addGroup(parent: Object3D, at?: Vec3, turn?: Vec3, size = 1): Group {
  const group = new Group();
  if (at) group.position.set(...at);
  if (turn) group.rotation.set(...turn);
  group.scale.setScalar(size);
  parent.add(group);
  return group;
}
