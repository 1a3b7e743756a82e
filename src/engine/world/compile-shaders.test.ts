import { DirectionalLight, PointLight } from 'three';
import { expect, test, vi } from 'vitest';
import { camera, createRenderer, scene, stage } from '../core/stage';
import { buildHauntedScarecrow } from '../models/haunts/scarecrow';
import { buildLostSoul } from '../models/haunts/soul';
import { buildChicken } from '../models/hen';
import { compileShadersFor } from './compile-shaders';
import { drawInGroups } from './groups';

test('lights go on without compiling a shader, if `compileShadersFor` ran before', async () => {
  vi.useFakeTimers();
  createRenderer();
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

  const countPrograms = () => renderer?.info.programs?.length ?? 0;
  const before = countPrograms();
  compileShadersFor([lamp]);
  expect(lamp.visible).toBe(false);
  vi.runAllTimers();
  const compiledCount = countPrograms();
  expect(compiledCount).toBeGreaterThan(before);
  lamp.visible = true;
  renderer?.render(scene, camera);
  expect(countPrograms()).toBe(compiledCount);
  vi.useRealTimers();
});

test.each(['nothing', 'WEBGL_multi_draw'])(
  'haunts appear without compiling a shader, if `compileShadersFor` ran before; missing extension: %s',
  (missingExtension) => {
    const { getExtension } = WebGL2RenderingContext.prototype;
    vi.spyOn(WebGL2RenderingContext.prototype, 'getExtension').mockImplementation(function (
      this: WebGL2RenderingContext,
      name: string,
    ) {
      return name === missingExtension ? null : getExtension.call(this, name as never);
    });
    document.getElementById('game')?.remove(); // the next renderer creates its own canvas
    createRenderer();
    const { renderer } = stage;
    if (renderer) renderer.shadowMap.enabled = false; // its shaders were already compiled for the farm's trees
    const countPrograms = () => renderer?.info.programs?.length;
    renderer?.render(scene, camera);
    const builders = [buildHauntedScarecrow, buildLostSoul];
    compileShadersFor(builders.map((build) => build().root));
    const compiledCount = countPrograms();
    const haunts = [...builders, ...builders].map((build) => build().root);
    for (const haunt of haunts) {
      scene.add(haunt);
      renderer?.render(scene, camera);
    }
    expect(countPrograms()).toBe(compiledCount);
    scene.remove(...haunts);
    vi.restoreAllMocks();
  },
);
