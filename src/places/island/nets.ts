import {
  type BufferGeometry,
  DoubleSide,
  type Material,
  type Matrix4,
  Mesh,
  PlaneGeometry,
  RepeatWrapping,
} from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { stdMat } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { moveVertices, sharedGeometry } from '../../engine/core/shapes';
import { paintTexture } from '../../engine/core/textures';

/** Size of the texture, in pixels. */
const TEXTURE_SIZE = 64;
/** Distance between two parallel threads in the texture, in pixels. */
const THREAD_DISTANCE = 16;

/** Creates the material of nets: a texture of diamond-shaped meshes with transparent gaps. */
export const ilhaNetMat = once(() => {
  const map = paintTexture(TEXTURE_SIZE, TEXTURE_SIZE, (c) => {
    c.strokeStyle = '#fff';
    c.lineWidth = 3.2;
    c.beginPath();
    for (let k = -TEXTURE_SIZE; k <= 2 * TEXTURE_SIZE; k += THREAD_DISTANCE) {
      c.moveTo(k, 0);
      c.lineTo(k + TEXTURE_SIZE, TEXTURE_SIZE);
      c.moveTo(k, 0);
      c.lineTo(k - TEXTURE_SIZE, TEXTURE_SIZE);
    }
    c.stroke();
  });
  map.wrapS = map.wrapT = RepeatWrapping;
  const look = { map, transparent: true, depthWrite: false, side: DoubleSide, roughness: 1 };
  return stdMat(0xb8b48a, look);
});

/** A piece of a net. `repeat`: how often the texture repeats along it. */
export interface NetPiece {
  shape: BufferGeometry;
  place: Matrix4;
  repeat: number;
}

/** Merges pieces of nets into one mesh. */
export function ilhaMeshUV(list: readonly NetPiece[], material: Material): Mesh {
  const shapes = list.map(({ shape, place, repeat }) => {
    const own = shape.toNonIndexed().applyMatrix4(place);
    const uv = own.getAttribute('uv');
    for (let i = 0; i < uv.count; i++) uv.setXY(i, uv.getX(i) * repeat, uv.getY(i) * repeat);
    return own;
  });
  const whole = mergeGeometries(shapes);
  whole.computeVertexNormals();
  return new Mesh(whole, material);
}

/** Returns the shape of a hanging net, 1.7 m wide. */
export const ilhaNetHangGeo = (): BufferGeometry =>
  sharedGeometry('net-hang', () => {
    const height = 1.45;
    const net = moveVertices(new PlaneGeometry(1.7, height, 10, 6), (p) => {
      const low = (height / 2 - p.y) / height;
      const { x } = p;
      p.x *= 1 - 0.12 * low;
      p.y -= Math.cos(2 * x) * low * 0.08;
      p.z += Math.sin(9 * x) * 0.06 * (0.3 + low);
    });
    const uv = net.getAttribute('uv');
    for (let i = 0; i < uv.count; i++) uv.setXY(i, 4 * uv.getX(i), 3.4 * uv.getY(i));
    net.computeVertexNormals();
    return net;
  });
