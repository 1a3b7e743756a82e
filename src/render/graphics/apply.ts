import { DirectionalLight, type Scene } from 'three';
import { set } from '../../engine/core/set';
import { curScene, pictureLost, sharpest, stage, sun, suns } from '../../engine/core/stage';
import { fineCrowns } from '../../engine/world/trees';
import { rainNow } from '../../farm/weather';
import { GFX_SOMBRAS, gfx } from './options';

// Nothing here changes a shader program: the device would halt while it makes them anew.

/** Draws as sharply as is wanted. The picture is lost with the change, so the next thing is to draw it. */
function sharpen() {
  const ratio = Math.max(0.5, (sharpest() * gfx.res) / 100);
  if (stage.renderer?.getPixelRatio() !== ratio) stage.renderer?.setPixelRatio(ratio);
}

/** What throws shadows in each scene: in the house that is the day behind its windows. */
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

const drawn = { pictures: 0, scene: null as Scene | null, sombra: '' };

// shadows that the device has taken away can't change their size any more, and are drawn anew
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
  // under a cloud nothing throws a hard shadow
  const dark = every ? 1 - 0.85 * rainNow() : 0;
  for (const list of [castersOf(scene), suns]) {
    for (const { shadow: own } of list) {
      own.autoUpdate = every === 1;
      own.intensity = dark;
      own.needsUpdate = isNew || (every > 1 && drawn.pictures % every === 0);
    }
  }
}

/** Puts the options in force, just before each picture. */
export function gfxAplica(): void {
  sharpen();
  shade();
  fineCrowns.value = gfx.preset === 'economico' ? 0 : 1;
  document.body.classList.toggle('gfx-sem-vidro', !gfx.vidro);
}
