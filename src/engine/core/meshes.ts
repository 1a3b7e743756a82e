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

/** Three numbers along the axes: a place, a turn or a size. */
export type Trio = readonly [x: number, y: number, z: number];

/** A new flat-shaded material; whoever makes one owns it. */
export const stdMat = (color: ColorRepresentation, extra?: MeshStandardMaterialParameters) =>
  new MeshStandardMaterial({ color, flatShading: true, roughness: 0.85, metalness: 0, ...extra });

/** A new mesh in `parent`, casting shadows unless told not to. */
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

/** A new group in `parent`: a small space of its own, placed, turned and scaled. */
export function addGroup(parent: Object3D, at?: Trio, turn?: Trio, size = 1): Group {
  const group = new Group();
  if (at) group.position.set(...at);
  if (turn) group.rotation.set(...turn);
  group.scale.setScalar(size);
  parent.add(group);
  return group;
}
