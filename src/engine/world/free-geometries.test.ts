import { BoxGeometry, Mesh, MeshBasicMaterial, PerspectiveCamera, WebGLRenderer } from 'three';
import { expect, test } from 'vitest';
import { gBox } from '../core/shapes';
import { scene } from '../core/stage';
import { freeUnusedGeometries } from './free-geometries';

test('a geometry that two sweeps find in no scene is freed, and uploaded again when it is drawn again', () => {
  const renderer = new WebGLRenderer();
  const countGeometries = () => renderer.info.memory.geometries;
  const camera = new PerspectiveCamera();
  camera.position.z = 9;
  const makeMesh = (geometry = new BoxGeometry()) => new Mesh(geometry, new MeshBasicMaterial());
  const removedMesh = makeMesh();
  const returningMesh = makeMesh();
  const disposedMesh = makeMesh();
  const hiddenMesh = makeMesh();
  const sharedMesh = makeMesh(gBox(1, 1, 1));
  scene.add(removedMesh, returningMesh, disposedMesh, hiddenMesh, sharedMesh);
  renderer.render(scene, camera);
  const initialCount = countGeometries();

  hiddenMesh.visible = false; // hidden meshes count as used
  for (const one of [removedMesh, returningMesh, disposedMesh, sharedMesh]) one.removeFromParent();
  expect(freeUnusedGeometries()).toBe(0);
  scene.add(returningMesh);
  disposedMesh.geometry.dispose();
  expect([freeUnusedGeometries(), countGeometries()]).toEqual([1, initialCount - 2]);
  returningMesh.removeFromParent();
  expect([freeUnusedGeometries(), freeUnusedGeometries(), countGeometries()]).toEqual([
    0,
    1,
    initialCount - 3,
  ]);

  scene.add(removedMesh);
  renderer.render(scene, camera);
  expect([freeUnusedGeometries(), countGeometries()]).toEqual([0, initialCount - 2]);
  scene.remove(removedMesh, hiddenMesh);
  renderer.dispose();
});
