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
  const map = paintTexture(TEXTURE_SIZE, TEXTURE_SIZE, (ctx) => {
    ctx.strokeStyle = '#fff';
    ctx.lineWidth = 3.2;
    ctx.beginPath();
    for (let x = -TEXTURE_SIZE; x <= 2 * TEXTURE_SIZE; x += THREAD_DISTANCE) {
      ctx.moveTo(x, 0);
      ctx.lineTo(x + TEXTURE_SIZE, TEXTURE_SIZE);
      ctx.moveTo(x, 0);
      ctx.lineTo(x - TEXTURE_SIZE, TEXTURE_SIZE);
    }
    ctx.stroke();
  });
  map.wrapS = map.wrapT = RepeatWrapping;
  const settings = { map, transparent: true, depthWrite: false, side: DoubleSide, roughness: 1 };
  return stdMat(0xb8b48a, settings);
});

/** A piece of a net. `textureRepeat`: how often the texture repeats along the piece. */
export interface NetPiece {
  geometry: BufferGeometry;
  transform: Matrix4;
  textureRepeat: number;
}

/** Merges pieces of nets into one mesh. */
export function ilhaMeshUV(pieces: readonly NetPiece[], material: Material): Mesh {
  const geometries = pieces.map(({ geometry, transform, textureRepeat }) => {
    const pieceGeometry = geometry.toNonIndexed().applyMatrix4(transform);
    const textureCoords = pieceGeometry.getAttribute('uv');
    for (let i = 0; i < textureCoords.count; i++)
      textureCoords.setXY(
        i,
        textureCoords.getX(i) * textureRepeat,
        textureCoords.getY(i) * textureRepeat,
      );
    return pieceGeometry;
  });
  const merged = mergeGeometries(geometries);
  merged.computeVertexNormals();
  return new Mesh(merged, material);
}

/** Returns the geometry of a hanging net, 1.7 m wide. */
export const ilhaNetHangGeo = (): BufferGeometry =>
  sharedGeometry('net-hang', () => {
    const height = 1.45;
    const netGeometry = moveVertices(new PlaneGeometry(1.7, height, 10, 6), (vertex) => {
      const progressDown = (height / 2 - vertex.y) / height;
      const { x } = vertex;
      vertex.x *= 1 - 0.12 * progressDown;
      vertex.y -= Math.cos(2 * x) * progressDown * 0.08;
      vertex.z += Math.sin(9 * x) * 0.06 * (0.3 + progressDown);
    });
    const textureCoords = netGeometry.getAttribute('uv');
    for (let i = 0; i < textureCoords.count; i++)
      textureCoords.setXY(i, 4 * textureCoords.getX(i), 3.4 * textureCoords.getY(i));
    netGeometry.computeVertexNormals();
    return netGeometry;
  });
