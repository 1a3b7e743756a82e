/*
 * Checks that `compileShadersFor` creates every shader program that lights or models need before
 * they are shown. Both tests count the renderer's programs after readying, then show the objects,
 * render, and expect the same count. The stage and scene are shared, so the second test opens a
 * new stage and takes its haunts out again.
 */
import { DirectionalLight, PointLight } from 'three';
import { expect, test, vi } from 'vitest';
import { camera, openStage, scene, stage } from '../core/stage';
import { buildHauntedScarecrow } from '../models/haunts/scarecrow';
import { buildSoul } from '../models/haunts/soul';
import { buildChicken } from '../models/hen';
import { compileShadersFor } from './ahead';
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
  compileShadersFor([lamp]);
  expect(lamp.visible).toBe(false);
  // Programs are completed one by one with pauses between them; this runs through the pauses at
  // once.
  vi.runAllTimers();
  const ready = programs();
  // Without new programs here, the equal count after switching the lamp on would prove nothing.
  expect(ready).toBeGreaterThan(before);
  lamp.visible = true;
  renderer?.render(scene, camera);
  expect(programs()).toBe(ready);
  vi.useRealTimers();
});

test.each(['nothing', 'WEBGL_multi_draw'])(
  'haunts that were readied come without a new program, where the device lacks %s',
  (lacks) => {
    const { getExtension } = WebGL2RenderingContext.prototype;
    vi.spyOn(WebGL2RenderingContext.prototype, 'getExtension').mockImplementation(function (
      this: WebGL2RenderingContext,
      name: string,
    ) {
      // A browser also returns null for an extension it lacks. No extension is called "nothing",
      // so that case changes nothing.
      return name === lacks ? null : getExtension.call(this, name as never);
    });
    document.getElementById('game')?.remove(); // the next renderer has a picture of its own
    openStage();
    const { renderer } = stage;
    if (renderer) renderer.shadowMap.enabled = false; // the farm's trees have asked for its programs
    const programs = () => renderer?.info.programs?.length;
    renderer?.render(scene, camera);
    const builders = [buildHauntedScarecrow, buildSoul];
    compileShadersFor(builders.map((build) => build().root));
    const ready = programs();
    // Two of each kind, added and drawn one at a time, so that a program needed only from the
    // second one on is noticed too.
    const haunts = [...builders, ...builders].map((build) => build().root);
    for (const haunt of haunts) {
      scene.add(haunt);
      renderer?.render(scene, camera);
    }
    expect(programs()).toBe(ready);
    scene.remove(...haunts);
    vi.restoreAllMocks();
  },
);
