import { clamp, lerp, smoothstep } from '../../engine/core/maths';
import { runLater } from '../../engine/core/timers';
import { banner } from '../../engine/effects/banner';
import { noise, tone } from '../../engine/sound/audio';
import { movePlayerTo } from '../../farm/doors';
import { player } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { boatTrip } from '../crossing/crossing';
import { countVisit } from '../crossing/visits';
import { AREA, AREAS, areaToWorld, rr } from '../inner/areas';
import { currentAreaIndex, enterArea } from '../inner/walk';
import { viajarIlha } from '../island/trips';
import { placeCamera } from '../scenery/view';
import { campEvento } from '../story/mission';

AREAS[AREA.cais] = {
  name: 'Cais escondido',
  tip: 'Uma enseada escondida no mato, com o barco antigo do vovô',
  oreHardness: 1,
  skyColour: 0xa6d8e8,
  floor: 0x6fae4f,
  walls: [0x77746c],
  open: true,
  fog: [45, 140],
  hemi: [0xfff3dc, 0x4a6a4a, 1.1],
  lightColour: 0xffe2b0,
  lamp: 0.12,
  exitZ: 9.1,
  // rectangles in which the player can walk: clearing and beach, the trail to the door, the pier
  rooms: [rr(-11, 11, -8.6, 7.2), rr(-1.6, 1.6, 6, 9.6), rr(-1.25, 1.25, -25.2, -7)],
  arrivalPos: { x: 0, z: 4.8, yaw: Math.PI },
  nothingNearbyText: () => 'O barco do vovô está no fim do píer.',
  loadBuilder: async () => (await import('./build')).ilhaBuildCais,
  onExit: ilhaSairCais,
  // At the door the camera stands higher and looks further ahead, so that the lintel doesn't hide the player. As the
  // player walks away, the camera moves down to show the sky.
  placeCamera: (cameraPos, lookTarget, zoom) => {
    const { z } = areaToWorld(AREA.cais, 0, 4.8);
    const doorCloseness = 1 - smoothstep(clamp((z - player.pos.z) / 4, 0, 1));
    placeCamera(cameraPos, lookTarget, zoom, lerp(1, 0.5, doorCloseness));
    // if the camera looked further ahead, the toolbar would cover the player
    lookTarget.z -= (zoom < 1 ? 1 : 3) * doorCloseness;
  },
};

/** Takes the player from the farm to the cove, through the door in the scrub. Does nothing during a trip by boat. */
export function entrarCais(): void {
  if (!boatTrip.travel) enterArea(AREA.cais, player.pos, announceArrival);
}

function announceArrival() {
  noise(0.4, 0.08, 700, 1, 300);
  tone(440, 0.5, 'sine', 0.03, 660);
  tone(660, 0.6, 'sine', 0.025, 880, 0.12);
  countVisit({ k: 'caisVisita' });
  runLater(0.5, () => {
    if (currentAreaIndex() !== AREA.cais) return;
    banner('Cais escondido', 'O barco do vovô está amarrado no fim do píer');
  });
  campEvento('chegou_cais');
}

/** Takes the player from the cove back to the farm, through the door. */
function ilhaSairCais(): void {
  if (boatTrip.travel || currentAreaIndex() !== AREA.cais) return;
  movePlayerTo(null);
}

SPOT_KINDS.ilha_barco = {
  // `campEvento` returns true if a mission doesn't let the player sail yet
  use: () => void (campEvento('barco_cais') || viajarIlha()),
  buttonLabel: 'Navegar',
  ringHeight: 0.15,
};
