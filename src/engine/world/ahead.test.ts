import { DirectionalLight, PointLight } from 'three';
import { expect, test, vi } from 'vitest';
import { camera, openStage, scene, stage } from '../core/stage';
import { buildChicken } from '../models/hen';
import { readyFor } from './ahead';
import { drawInGroups } from './groups';

test('lights that were readied go on without a new program', async () => {
  vi.useFakeTimers();
  openStage();
  const { renderer } = stage;
  for (const x of [-1, 0, 1]) {
    const { root } = buildChicken();
    root.position.x = x;
    scene.add(root);
  }
  const lamp = new PointLight();
  lamp.visible = false;
  scene.add(lamp, new DirectionalLight());
  camera.position.set(0, 2, 4);
  camera.lookAt(0, 0, 0);
  camera.updateMatrixWorld();
  drawInGroups(scene);
  renderer?.render(scene, camera);

  const programs = () => renderer?.info.programs?.length ?? 0;
  const before = programs();
  readyFor([lamp]);
  expect(lamp.visible).toBe(false);
  vi.runAllTimers();
  const ready = programs();
  expect(ready).toBeGreaterThan(before);
  lamp.visible = true;
  renderer?.render(scene, camera);
  expect(programs()).toBe(ready);
  vi.useRealTimers();
});
