import { clamp, lerp, smoothstep } from '../../engine/core/maths';
import { runLater } from '../../engine/core/timers';
import { banner } from '../../engine/effects/banner';
import { noise, tone } from '../../engine/sound/audio';
import { player } from '../../farm/player';
import { AREA, AREAS, exitRoom, originOf, rr } from '../inner/areas';
import { currentAreaIndex, enterArea } from '../inner/walk';
import { placeCamera } from '../scenery/view';
import { enterBosque } from '../story/old-door';
import { pointBeforeDoor } from './door';

/** Distance in metres west or east of the forest's middle beyond which the camera hardly follows the player. */
const CAMERA_RANGE = 7;
/** How far south of the forest's centre the arch stands, in metres. */
const ARCH_Z = 8.4;

AREAS[AREA.bosque] = {
  name: 'Bosque escondido',
  tip: 'Um lugar diferente: colete os cogumelos azuis que brilham',
  oreHardness: 1,
  open: true,
  skyColour: 0x0d2a2a,
  floor: 0x3d7a45,
  walls: [0x4a7a4a],
  mapBackgroundColour: 0x1d4a34,
  fog: [34, 90],
  hemi: [0xcfe8ff, 0x2a5a4a, 1.05],
  lightColour: 0xbfe0ff,
  lamp: 0.25,
  rooms: [rr(-14, 14, -24, 8), exitRoom()],
  // While the player is under the arch, the camera is low and looks through it. Beyond the arch, the camera first
  // rises. As the player walks on, it sinks again, so that the trees look tall.
  placeCamera: (position, target, zoom) => {
    const { x, z } = originOf(AREA.bosque);
    const { pos } = player;
    const distanceToArch = Math.hypot(pos.x - x, pos.z - z - ARCH_Z);
    const cameraLownessBeyondArch = lerp(0.55, 1, smoothstep(clamp((z + 5 - pos.z) / 5, 0, 1)));
    placeCamera(
      position,
      target,
      zoom,
      lerp(1.5, cameraLownessBeyondArch, smoothstep(clamp((distanceToArch - 3.8) / 1.6, 0, 1))),
    );
    // keeps the camera out of the leaves at the sides
    const offset = position.x - x;
    position.x =
      x +
      clamp(offset, -CAMERA_RANGE, CAMERA_RANGE) +
      0.2 * (offset - clamp(offset, -CAMERA_RANGE, CAMERA_RANGE));
  },
  nothingNearbyText: () => 'Os cogumelos azuis se colhem só de passar por eles.',
  loadBuilder: async () => (await import('./clearing')).buildBosqueScene,
};

enterBosque.answer(() => enterArea(AREA.bosque, pointBeforeDoor(2.2), announceArrival));

function announceArrival() {
  noise(0.4, 0.1, 700, 1, 300);
  tone(520, 0.5, 'sine', 0.04, 780);
  tone(780, 0.6, 'sine', 0.03, 1040, 0.12);
  runLater(0.5, () => {
    if (currentAreaIndex() !== AREA.bosque) return;
    banner('Bosque escondido', 'Um lugar só seu: colete os cogumelos azuis que brilham');
  });
}
