import { BoxGeometry, Mesh, MeshBasicMaterial, PerspectiveCamera, WebGLRenderer } from 'three';
import { expect, test } from 'vitest';
import { gBox } from '../core/shapes';
import { scene } from '../core/stage';
import { freeUnusedGeometries } from './sweep';

test('a shape that no scene holds at two looks is freed, and comes back when it is drawn again', () => {
  const renderer = new WebGLRenderer();
  const held = () => renderer.info.memory.geometries;
  const eye = new PerspectiveCamera();
  eye.position.z = 9;
  const mesh = (shape = new BoxGeometry()) => new Mesh(shape, new MeshBasicMaterial());
  const gone = mesh();
  const away = mesh();
  const ended = mesh();
  const stays = mesh();
  const common = mesh(gBox(1, 1, 1));
  scene.add(gone, away, ended, stays, common);
  renderer.render(scene, eye);
  const all = held();

  stays.visible = false; // a hidden one is there all the same
  for (const one of [gone, away, ended, common]) one.removeFromParent();
  expect(freeUnusedGeometries()).toBe(0);
  scene.add(away);
  ended.geometry.dispose();
  expect([freeUnusedGeometries(), held()]).toEqual([1, all - 2]);
  away.removeFromParent();
  expect([freeUnusedGeometries(), freeUnusedGeometries(), held()]).toEqual([0, 1, all - 3]);

  scene.add(gone);
  renderer.render(scene, eye);
  expect([freeUnusedGeometries(), held()]).toEqual([0, all - 2]);
  scene.remove(gone, stays);
  renderer.dispose();
});
