import {
  BoxGeometry,
  HemisphereLight,
  Mesh,
  MeshStandardMaterial,
  PerspectiveCamera,
  Scene,
  WebGLRenderer,
  WebGLRenderTarget,
} from 'three';
import { expect, test } from 'vitest';
import { leafHoles, revealPlayersBehindLeaves } from './leaves';

test('a branch that touches the player never covers them, and stays whole behind them', () => {
  const camera = new PerspectiveCamera(1, 1, 0.1, 30);
  camera.position.set(0, 12, 9.5);
  camera.lookAt(0, 1.25, 0);
  const branch = new Mesh(new BoxGeometry(0.3, 0.1, 0.1), new MeshStandardMaterial());
  branch.material.onBeforeCompile = revealPlayersBehindLeaves;
  const scene = new Scene().add(branch, new HemisphereLight());
  const renderer = new WebGLRenderer();
  const target = new WebGLRenderTarget(1, 1);
  renderer.setRenderTarget(target);
  leafHoles.value[0]?.set(0, 1.25, 0, 1.6);
  const isDrawn = (share: number) => {
    branch.position.set(0, 1.25, 0).lerp(camera.position, share);
    renderer.render(scene, camera);
    const pixel = new Uint8Array(4);
    renderer.readRenderTargetPixels(target, 0, 0, 1, 1, pixel);
    return (pixel[0] ?? 0) > 0;
  };
  expect([0.3, 0.02, -0.1].map(isDrawn)).toEqual([false, false, true]);
  leafHoles.value[0]?.setW(0);
  target.dispose();
  renderer.dispose();
});
