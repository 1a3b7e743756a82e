import { DirectionalLight, type Scene } from 'three';
import { set } from '../../engine/core/set';
import {
  contextChanged,
  curScene,
  placeSuns,
  renderPixelRatio,
  stage,
  sun,
} from '../../engine/core/stage';
import { fineCrowns } from '../../engine/world/trees';
import { rainStrength } from '../../farm/weather';
import { GFX_SOMBRAS, gfx } from './options';

// Nothing here may change a shader program: the game would freeze while the device compiles it again.

/** Sets the resolution. A change clears the canvas, so a frame must be drawn right afterwards. */
function setResolution() {
  const ratio = Math.max(0.5, (renderPixelRatio() * gfx.res) / 100);
  if (stage.renderer?.getPixelRatio() !== ratio) stage.renderer?.setPixelRatio(ratio);
}

/** Lights that cast shadows in each scene. In the house, that is the daylight from the windows. */
const shadowLights = new WeakMap<Scene, DirectionalLight[]>();

function findShadowLights(scene: Scene): DirectionalLight[] {
  let list = shadowLights.get(scene);
  if (!list) {
    list = scene.children.filter(
      (one): one is DirectionalLight => one instanceof DirectionalLight && one.castShadow,
    );
    shadowLights.set(scene, list);
  }
  return list;
}

/** Number of frames so far, and the scene and the shadow option of the last one. */
const lastFrame = { pictures: 0, scene: null as Scene | null, sombra: '' };

// after a lost WebGL context the shadow map can't be resized, so a new one is created
contextChanged.after(() => {
  sun.shadow.map = null;
  lastFrame.scene = null;
});

function updateShadows() {
  const { size, reach, every, radius } = GFX_SOMBRAS[gfx.sombra];
  const { shadow } = sun;
  const edge = shadow.camera;
  if (edge.right !== reach) {
    set(edge, { left: -reach, right: reach, top: reach, bottom: -reach });
    edge.updateProjectionMatrix();
  }
  shadow.mapSize.setScalar(size);
  shadow.radius = radius;

  const scene = curScene();
  const isNew = lastFrame.scene !== scene || lastFrame.sombra !== gfx.sombra;
  set(lastFrame, { scene, sombra: gfx.sombra });
  lastFrame.pictures++;
  // shadows are fainter in the rain
  const dark = every ? 1 - 0.85 * rainStrength() : 0;
  for (const list of [findShadowLights(scene), placeSuns]) {
    for (const { shadow: own } of list) {
      own.autoUpdate = every === 1;
      own.intensity = dark;
      own.needsUpdate = isNew || (every > 1 && lastFrame.pictures % every === 0);
    }
  }
}

/** Applies the options. Runs just before each frame is drawn. */
export function gfxAplica(): void {
  setResolution();
  updateShadows();
  fineCrowns.value = gfx.preset === 'economico' ? 0 : 1;
  document.body.classList.toggle('gfx-sem-vidro', !gfx.vidro);
}
