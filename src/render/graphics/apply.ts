import { DirectionalLight, type Scene } from 'three';
import { set } from '../../engine/core/set';
import { curScene, pictureLost, sharpest, stage, sun, suns } from '../../engine/core/stage';
import { fineCrowns } from '../../engine/world/trees';
import { rainNow } from '../../farm/weather';
import { GFX_SOMBRAS, gfx } from './options';

// Nothing here may change a shader program: the game would freeze while the device compiles it again.

/** Sets the resolution. A change clears the canvas, so a frame must be drawn right afterwards. */
function sharpen() {
  const ratio = Math.max(0.5, (sharpest() * gfx.res) / 100);
  if (stage.renderer?.getPixelRatio() !== ratio) stage.renderer?.setPixelRatio(ratio);
}

/** Lights that cast shadows in each scene. In the house, that is the daylight from the windows. */
const casters = new WeakMap<Scene, DirectionalLight[]>();

function castersOf(scene: Scene): DirectionalLight[] {
  let list = casters.get(scene);
  if (!list) {
    list = scene.children.filter(
      (one): one is DirectionalLight => one instanceof DirectionalLight && one.castShadow,
    );
    casters.set(scene, list);
  }
  return list;
}

/** Number of frames so far, and the scene and the shadow option of the last one. */
const drawn = { pictures: 0, scene: null as Scene | null, sombra: '' };

// after a lost WebGL context the shadow map can't be resized, so a new one is created
pictureLost.after(() => {
  sun.shadow.map = null;
  drawn.scene = null;
});

function shade() {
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
  const isNew = drawn.scene !== scene || drawn.sombra !== gfx.sombra;
  set(drawn, { scene, sombra: gfx.sombra });
  drawn.pictures++;
  // shadows are fainter in the rain
  const dark = every ? 1 - 0.85 * rainNow() : 0;
  for (const list of [castersOf(scene), suns]) {
    for (const { shadow: own } of list) {
      own.autoUpdate = every === 1;
      own.intensity = dark;
      own.needsUpdate = isNew || (every > 1 && drawn.pictures % every === 0);
    }
  }
}

/** Applies the options. Runs just before each frame is drawn. */
export function gfxAplica(): void {
  sharpen();
  shade();
  fineCrowns.value = gfx.preset === 'economico' ? 0 : 1;
  document.body.classList.toggle('gfx-sem-vidro', !gfx.vidro);
}
