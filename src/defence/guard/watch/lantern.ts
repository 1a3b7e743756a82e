import { Group, Sprite, SpriteMaterial } from 'three';
import { damp, lerp } from '../../../engine/core/maths';
import { add } from '../../../engine/core/meshes';
import { once } from '../../../engine/core/once';
import { gBox, torusGeometry } from '../../../engine/core/shapes';
import { addIcons } from '../../../engine/icons/factory';
import { glowMaterialSettings } from '../../../engine/models/lamp';
import { blRig } from '../../../engine/models/merge';
import { smooth } from '../../../engine/models/palette';
import { isNight } from '../../../farm/clock';
import { poseWorker } from '../../../farm/workers/worker-models';
import type { Worker } from '../../../farm/workers/worker-types';

/** Builds a watchman's lantern. As an icon it is slightly brighter. */
const lampiaoModelo = (isIcon = false) =>
  blRig(`lampião ${isIcon}`, () => {
    const iron = smooth(0x3a3330, { roughness: 0.5, metalness: 0.3 });
    const glass = smooth(0xffe2a0, { emissive: 0xffb84a, emissiveIntensity: isIcon ? 1.2 : 1 });
    const group = new Group();
    add(group, gBox(0.2, 0.04, 0.2), iron, 0, 0.17, 0);
    add(group, gBox(0.13, 0.04, 0.13), iron, 0, 0.21, 0, false);
    add(group, gBox(0.2, 0.04, 0.2), iron, 0, -0.12, 0);
    add(group, gBox(0.15, 0.24, 0.15), glass, 0, 0.025, 0, false);
    for (const x of [-0.09, 0.09]) {
      for (const z of [-0.09, 0.09]) add(group, gBox(0.025, 0.3, 0.025), iron, x, 0.025, z, false);
    }
    add(group, torusGeometry(0.065, 0.012, 14), iron, 0, 0.28, 0, false);
    return group;
  });

addIcons(() => [['lampiao', () => lampiaoModelo(true), [0.5, 0.3, 1]]]);

declare module '../../../farm/workers/worker-types' {
  interface Worker {
    /** a watchman's lantern, in the left hand */
    lantern?: Group;
  }
}

/** Material of the glow around the lantern. The glow is a flat picture, because real lights are too slow on phones. */
const glowMaterial = once(
  () =>
    new SpriteMaterial({ ...glowMaterialSettings(), color: 0xffb45a, opacity: 0.5, fog: false }),
);

/** Updates a watchman's lantern. Returns true if it is lit. */
function vigiaLampiao(worker: Worker): boolean {
  if (!worker.rig) return false;
  const isLit = worker.job === 'vigia' && isNight() && !worker.isHidden && !worker.hasFainted;
  if (!worker.lantern && isLit) {
    worker.lantern = lampiaoModelo();
    worker.lantern.position.set(0, -0.6, 0.08);
    worker.lantern.scale.setScalar(0.9);
    const glow = new Sprite(glowMaterial());
    glow.scale.setScalar(2.6);
    worker.lantern.add(glow);
    worker.rig.armL.add(worker.lantern);
  }
  if (worker.lantern) worker.lantern.visible = isLit;
  return isLit;
}

poseWorker.after((_, worker, dt) => {
  if (
    !vigiaLampiao(worker) ||
    (worker.action && worker.action.elapsed < worker.action.duration) ||
    !worker.rig ||
    !worker.lantern
  )
    return;
  // the arm is held up, and the lantern hangs straight down
  const { armL } = worker.rig;
  armL.rotation.x = lerp(armL.rotation.x, -1.15, damp(30, dt));
  worker.lantern.rotation.x = -armL.rotation.x;
});
