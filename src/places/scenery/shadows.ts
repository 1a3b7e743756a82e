import { Mesh, MeshBasicMaterial, PlaneGeometry } from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { once } from '../../engine/core/once';
import { glowTexture } from '../../engine/models/lamp';

/** Where something stands, half how wide and deep it is in metres, and how high the ground is. */
export type Shadow = readonly [x: number, z: number, rx: number, rz?: number, y?: number];

const dark = once(() => {
  const soft = { map: glowTexture(), transparent: true, depthWrite: false, opacity: 0.5 };
  return new MeshBasicMaterial({ color: 0x0c1a20, ...soft });
});

/** The soft shadows under things that stand still, as one mesh: no light of these places casts any. */
export function softShadows(list: readonly Shadow[]): Mesh {
  const spots = list.map(([x, z, rx, rz = rx, y = 0]) =>
    new PlaneGeometry(2.6 * rx, 2.6 * rz).rotateX(-Math.PI / 2).translate(x, y + 0.006, z),
  );
  const mesh = new Mesh(mergeGeometries(spots), dark());
  mesh.renderOrder = 2;
  return mesh;
}
