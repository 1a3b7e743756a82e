import { Group, Mesh } from 'three';
import { add, stdMat } from '../engine/core/meshes';
import { view } from '../engine/core/page';
import { discGeo, gBox, gCone, gCyl } from '../engine/core/shapes';
import { camera, openStage, scene, stage } from '../engine/core/stage';
import { updateFloaters } from '../engine/effects/floaters';
import { updateParticles } from '../engine/effects/particles';
import { updateFx } from '../engine/effects/rings';

function standIn() {
  const tree = new Group();
  add(tree, gCyl(0.2, 0.28, 1.8, 6), stdMat(0x6b4a2f), 0, 0.9, 0);
  for (const k of [0, 1, 2]) {
    add(tree, gCone(1.3 - 0.33 * k, 1.5, 7), stdMat(0x2f6b3a), 0, 1.6 + 0.78 * k, 0);
  }
  add(tree, gBox(1, 0.5, 0.6), stdMat(0xa06a3c), 1.8, 0.25, 0.8);
  return tree;
}

export function boot(): void {
  if (!openStage()) return;
  const ground = new Mesh(discGeo(), stdMat(0x77a847));
  ground.scale.setScalar(120);
  ground.receiveShadow = true;
  scene.add(ground, standIn());
  resize();
  window.addEventListener('resize', resize);
  requestAnimationFrame(frame);
}

function resize() {
  view.W = window.innerWidth;
  view.H = window.innerHeight;
  stage.renderer?.setSize(view.W, view.H, false);
  camera.aspect = view.W / Math.max(1, view.H);
  camera.updateProjectionMatrix();
}

let last = 0;
function frame(now: number) {
  requestAnimationFrame(frame);
  const dt = Math.min(0.05, (now - last) / 1000);
  last = now;
  camera.position.set(Math.sin(now * 6e-5) * 12, 6, Math.cos(now * 6e-5) * 12);
  camera.lookAt(0, 1, 0);
  updateParticles(dt);
  updateFx(dt);
  stage.renderer?.render(scene, camera);
  updateFloaters(dt);
}
