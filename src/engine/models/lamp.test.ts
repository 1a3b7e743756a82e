/*
 * Renders one small scene twice, with the lamp's ground glow off and on, and compares single
 * pixels read back from the canvas. The renderer has to exist before its context is fetched, and
 * the camera's matrices must be current before points are projected.
 */
import { Group, PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { add } from '../core/meshes';
import { gBox } from '../core/shapes';
import { createRenderer, scene, stage } from '../core/stage';
import { buildGround } from '../world/ground';
import { drawInGroups, renderScene } from '../world/groups';
import { buildLamp } from './lamp';
import { mergeModel } from './merge';
import { mats } from './palette';
import { buildPathTile } from './stone-path';

test('a lamp lights the meadow and a path, but not the foot of what stands there', () => {
  createRenderer();
  buildGround();
  drawInGroups(scene);
  const { group: lamp, groundGlow } = buildLamp();
  const post = new Group();
  // The post is 0.4 deep around z 1.5, so its front face is at z 1.7, where `postFoot` is
  // measured.
  add(post, gBox(0.4, 1, 0.4), mats().wood, 1.5, 0.5, 1.5);
  const path = buildPathTile(1);
  path.position.set(1.5, 0, 1.5);
  scene.add(path, lamp, mergeModel(post));
  const eye = new PerspectiveCamera(40, 1, 0.1, 50);
  eye.position.set(1, 5, 7);
  eye.lookAt(1, 0, 1.5);
  eye.updateMatrixWorld();
  const gl = stage.renderer?.getContext() as WebGL2RenderingContext;

  /** Renders the scene with the given brightness of the lamp's light, and returns the brightness of some points. */
  const render = (lightOpacity: number) => {
    groundGlow.material.opacity = lightOpacity;
    renderScene(scene, eye);
    const brightnessAt = (x: number, y: number, z: number) => {
      const point = new Vector3(x, y, z).project(eye);
      // Projection yields -1 to 1, which is mapped to pixels. WebGL counts rows from the bottom,
      // so y needs no flip.
      const column = ((point.x + 1) / 2) * gl.drawingBufferWidth;
      const row = ((point.y + 1) / 2) * gl.drawingBufferHeight;
      const pixel = new Uint8Array(4);
      gl.readPixels(column, row, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
      return (pixel[0] ?? 0) + (pixel[1] ?? 0) + (pixel[2] ?? 0);
    };
    return {
      meadow: brightnessAt(0, 0, 2),
      path: brightnessAt(1.1, 0.09, 1.9),
      postFoot: brightnessAt(1.5, 0.12, 1.7),
    };
  };
  const dark = render(0);
  const lit = render(0.5);
  expect(lit.meadow).toBeGreaterThan(dark.meadow + 20);
  expect(lit.path).toBeGreaterThan(dark.path + 20);
  // The point at height 0.12 is below the glow disc at 0.17, which therefore covers it from this
  // camera; exact equality shows that the stencil test kept it out.
  expect(lit.postFoot).toBe(dark.postFoot);
});
